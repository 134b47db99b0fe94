import { getUiComponentDoc } from '../../../shared/guide/uiCatalog';
import type { Anchor } from '../pointing/geometry';

export const marked = (marker: string) => `[data-tour-target="${marker}"]`;

/** A component of the catalogue, whichever persona it belongs to, with some of its selectors replaced. */
export function compTarget(componentId: string, override: Partial<Anchor> = {}): Anchor {
  const {
    targetSelector = marked('main-stage'),
    iframeSelector,
    fallbackSelector,
  } = getUiComponentDoc(componentId) ?? {};
  return { targetSelector, iframeSelector, fallbackSelector, ...override };
}

/** A part of the hub's project dialog. Where the hub is out of sight, the way to it stands for it. */
export const inHubDialog = (componentId: string) =>
  compTarget(componentId, { fallbackSelector: marked('projects-hub-btn') });
