// The page does not tell which of its modal dialogs lies on top, so the order in which they open is noted here.

/** The one that opened last stands at the end. Closed ones drop out when it is read. */
let openModalStack: HTMLDialogElement[] = [];
let observer: MutationObserver | undefined;
const listeners = new Set<() => void>();

/** A dialog becomes modal only by opening, so `open` is all there is to watch: terminal output costs nothing. */
export function ensureModalStackObserver(): MutationObserver {
  if (observer) return observer;
  observer = new MutationObserver(record);
  observer.observe(document.body, { subtree: true, attributeFilter: ['open'] });
  return observer;
}

export function findTopmostOpenModalDialog(): HTMLDialogElement | null {
  record(ensureModalStackObserver().takeRecords());
  const all = new Set([...openModalStack, ...document.querySelectorAll('dialog[open]')]);
  openModalStack = [...all].filter(isOpenModalDialog);
  return openModalStack.at(-1) ?? null;
}

/** Tells when a dialog has opened or closed. */
export function onDialogChange(listener: () => void, signal: AbortSignal): void {
  ensureModalStackObserver();
  listeners.add(listener);
  signal.addEventListener('abort', () => listeners.delete(listener));
}

export function isOpenModalDialog(element: Node | null): element is HTMLDialogElement {
  if (!(element instanceof HTMLDialogElement) || !element.open || !element.isConnected) return false;
  return element.dataset.topLayerGuide !== 'true' && matchesIfKnown(element, ':modal');
}

/** False also where the browser does not know the selector. */
export function matchesIfKnown(element: Element, selector: string): boolean {
  try {
    return element.matches(selector);
  } catch {
    return false;
  }
}

function record(changes: MutationRecord[]): void {
  const dialogs = changes.map(({ target }) => target).filter((one) => one instanceof HTMLDialogElement);
  for (const dialog of dialogs) {
    openModalStack = [...openModalStack.filter((other) => other !== dialog), dialog].filter(
      isOpenModalDialog,
    );
  }
  if (dialogs.length === 0) return;
  queueMicrotask(() => {
    for (const listener of listeners) listener();
  });
}
