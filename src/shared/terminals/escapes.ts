/** Control sequences, commands to the terminal such as a new title, and escapes of two characters. */
const ANSI_STRIP_REGEX = /\u001B(?:\[[\d;?]*[ -/]*[@-~]|\][^\u0007\u001B]*(?:\u0007|\u001B\\)|[@-Z\\-_])/g;

/** A program's output without what only a terminal understands. */
export function withoutEscapes(text: string): string {
  return text.replace(ANSI_STRIP_REGEX, '');
}
