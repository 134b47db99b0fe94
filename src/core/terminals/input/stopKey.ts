/** Whether these keys stop an agent's turn. Some tools say nothing of it. */
export function stopsTurn(keys: string): boolean {
  return /^[\x1b\x03]+$/.test(keys);
}
