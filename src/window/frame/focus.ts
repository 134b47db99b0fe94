import { type RefObject, useLayoutEffect, useRef } from 'react';

export const isFocusLost = () => document.activeElement?.matches('body, dialog') ?? true;

/** A control that is disabled for a request loses the focus. It gets it back afterwards, unless `heir` is to have it. */
export function useFocusBack(isBusy: boolean, heir?: RefObject<HTMLElement | null>): void {
  const owner = useRef<Element | null>(null);
  useLayoutEffect(() => {
    if (!isBusy && owner.current instanceof HTMLElement && isFocusLost())
      owner.current.focus({ preventScroll: true });
    owner.current = isBusy ? (heir?.current ?? focusedControl()) : null;
  }, [isBusy, heir]);
}

/** In an open drop-down list the focus is on one of its options. */
const focusedControl = () => document.activeElement?.closest('select') ?? document.activeElement;
