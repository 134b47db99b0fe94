import { useEffect, useRef } from 'react';

/** Shows a layer every key before what has the focus sees it. While a dialog is open the keys are the dialog's. */
export function useLayerKeys(onKey: (event: KeyboardEvent) => void): void {
  const latest = useRef(onKey);
  latest.current = onKey;
  useEffect(() => {
    const listener = (event: KeyboardEvent) => {
      if (!event.isComposing && !document.querySelector('dialog[open]')) latest.current(event);
    };
    addEventListener('keydown', listener, true);
    return () => removeEventListener('keydown', listener, true);
  }, []);
}

/**
 * Escape closes a layer and does nothing else, unless the key is somebody's who has not asked for the layer. An open
 * menu is closed first.
 */
export function useEscape(close: () => void, isSomebodys = () => false): void {
  useLayerKeys((event) => {
    if (event.key !== 'Escape' || document.activeElement?.closest('.ui-popover')) return;
    if (!isSomebodys()) takeKey(event);
    close();
  });
}

/** A terminal would send the key on to its agent, whom an Escape interrupts. */
export function takeKey(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

export const isFieldFocused = (): boolean => !!document.activeElement?.matches('input, textarea, select');
