/**
 * Answers whether a press of the user is left that has opened nothing yet, and uses it up. A page may open its
 * address some time after the press, as when it signs somebody in.
 */
export function countPresses(): () => boolean {
  let isUnused = false;
  let isHeld = false;
  const listen = (types: string[], listener: (event: Event) => void) => {
    for (const type of types) {
      window.addEventListener(type, (event) => event.isTrusted && listener(event), true);
    }
  };
  listen(['pointerdown', 'keydown'], (event) => {
    if (event instanceof KeyboardEvent && event.repeat) return;
    isUnused = true;
    isHeld = true;
  });
  // The click that belongs to a press comes right after its end; one from a screen reader comes alone.
  listen(['pointerup', 'pointercancel', 'keyup', 'blur'], () => {
    setTimeout(() => {
      isHeld = false;
    });
  });
  listen(['click'], () => {
    if (!isHeld) isUnused = true;
  });
  return () => {
    const answer = isUnused;
    isUnused = false;
    return answer;
  };
}
