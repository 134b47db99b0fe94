export const PASTE_START = '\x1b[200~';
export const PASTE_END = '\x1b[201~';

/** Text as a terminal gets it from a paste: nothing inside can end the paste and press keys. */
export function formatTerminalPaste(text: string, bracketed: boolean): string {
  let clean = text;
  // What stands around a removed marker may form another one.
  while (clean.includes(PASTE_END)) clean = clean.replaceAll(PASTE_END, '');
  return bracketed ? `${PASTE_START}${clean}${PASTE_END}` : clean;
}

export function isWholePaste(chunk: string): boolean {
  return chunk.startsWith(PASTE_START) && chunk.indexOf(PASTE_END) === chunk.length - PASTE_END.length;
}

/** A text for an agent's input box, such that an Enter soon after submits it. */
export function formatAgentPrompt(text: string, acceptsPaste: boolean): string {
  // Directly after an @word, Enter would only pick the file.
  const ended = /(?:^|\s)@\S+$/.test(text) ? `${text} ` : text;
  // Codex takes an Enter after fast keys for a line break, and its menus ignore a pasted "1".
  return formatTerminalPaste(ended, acceptsPaste && [...text].length > 1);
}
