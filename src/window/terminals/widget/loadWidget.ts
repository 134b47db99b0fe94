let widget: typeof import('./widget') | undefined;

/** Settles once terminals can be made. */
export async function loadWidget(): Promise<void> {
  widget = await import('./widget');
}

export function loadedWidget() {
  if (!widget) throw new Error('The terminal widget has not been loaded');
  return widget;
}
