import { type RefObject, useEffect, useRef } from 'react';

/** Reports a press that lands in none of the given elements, one in an embedded page included. */
export function useOutsidePress(inside: readonly RefObject<Element | null>[], onPress: () => void): void {
  const latest = useRef({ inside, onPress });
  latest.current = { inside, onPress };
  useEffect(() => {
    const press = (event: PointerEvent) => {
      const path = event.composedPath();
      if (!latest.current.inside.some(({ current }) => current && path.includes(current))) {
        latest.current.onPress();
      }
    };
    // A press in a frame reaches this page only as the loss of the focus.
    const blur = () => {
      if (document.activeElement instanceof HTMLIFrameElement) latest.current.onPress();
    };
    window.addEventListener('pointerdown', press, true);
    window.addEventListener('blur', blur);
    return () => {
      window.removeEventListener('pointerdown', press, true);
      window.removeEventListener('blur', blur);
    };
  }, []);
}
