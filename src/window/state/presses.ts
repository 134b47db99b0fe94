/** What a press opens has the window and the core to itself for so long. */
const PRESS_MS = 2000;

let lastPress = Number.NEGATIVE_INFINITY;

/** From now on, each press in the window counts. */
export function notePresses(): void {
  const note = () => {
    lastPress = performance.now();
  };
  globalThis.addEventListener('click', note, true);
}

/** For how many milliseconds work that nobody waits for still gives way. */
export const restOfPress = (): number => Math.max(0, lastPress + PRESS_MS - performance.now());
