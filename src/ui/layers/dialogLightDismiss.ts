const GUIDE_LAYER = '[data-top-layer-guide="true"]';

/** Whether an event happened on a layer of the guide, which may stand over an open dialog. */
export function isEventInsideTopLayerGuide(event: PointerEvent): boolean {
  if (event.target instanceof Element && event.target.closest(GUIDE_LAYER)) return true;
  return event.composedPath().some((part) => part instanceof Element && part.matches(GUIDE_LAYER));
}

/**
 * Closes a modal dialog when the main pointer is pressed and released outside its box. Does nothing where the
 * platform's dialogs understand `closedby`. Returns what takes it off again.
 */
export function installDialogLightDismiss(dialog: HTMLDialogElement): () => void {
  if ('closedBy' in HTMLDialogElement.prototype) return () => {};
  let pressedOutside: number | null = null;

  const isOutside = (event: PointerEvent) => {
    if (isEventInsideTopLayerGuide(event)) return false;
    const { left, right, top, bottom } = dialog.getBoundingClientRect();
    const { clientX: x, clientY: y } = event;
    return x < left || x > right || y < top || y > bottom;
  };
  const forget = () => {
    pressedOutside = null;
  };
  const press = (event: PointerEvent) => {
    if (event.isPrimary && event.button === 0) pressedOutside = isOutside(event) ? event.pointerId : null;
  };
  const release = (event: PointerEvent) => {
    if (event.pointerId !== pressedOutside) return;
    forget();
    const mayClose = (dialog.getAttribute('closedby') ?? 'any') === 'any';
    if (dialog.open && mayClose && isOutside(event)) dialog.close();
  };
  const cancel = (event: PointerEvent) => {
    if (event.pointerId === pressedOutside) forget();
  };

  dialog.addEventListener('pointerdown', press);
  dialog.addEventListener('pointerup', release);
  dialog.addEventListener('pointercancel', cancel);
  dialog.addEventListener('close', forget);
  return () => {
    dialog.removeEventListener('pointerdown', press);
    dialog.removeEventListener('pointerup', release);
    dialog.removeEventListener('pointercancel', cancel);
    dialog.removeEventListener('close', forget);
  };
}
