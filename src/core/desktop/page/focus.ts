import type { LayerMessage } from './layer';

/** A page keeps the focus while one of its frames has it; only `hasFocus` tells that apart from a lost window. */
export function reportFocus(post: (message: LayerMessage) => void): void {
  const report = () => post({ focus: document.hasFocus() });
  report();
  window.addEventListener('focus', report);
  window.addEventListener('blur', () => setTimeout(report));
}
