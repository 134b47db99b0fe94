import source from './main?script';

/** The element picker as it runs in a page. It leaves no variable of its own there. */
export const BRIDGE_SOURCE = `(() => {${source}})();`;

export const INSPECTOR_BRIDGE_SCRIPT = `<script data-kest-inspector="1">${BRIDGE_SOURCE}</script>`;
