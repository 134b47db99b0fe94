const HIDDEN_MS = 100;

/**
 * Acts when the layout stands; a moment later where nothing is drawn, as in a minimised window. Returns what cancels
 * it.
 */
export function onNextFrame(action: () => void): () => void {
  const cancel = () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
  const act = () => {
    cancel();
    action();
  };
  const frame = requestAnimationFrame(act);
  const timer = setTimeout(act, HIDDEN_MS);
  return cancel;
}
