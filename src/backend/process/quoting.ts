import { quotePosix } from '../../shared/shellQuoting';

/** One word for a POSIX shell. Every value that enters a shell command line, here or on a board, goes through this. */
export function shellSingleQuote(value: unknown): string {
  const text = String(value);
  if (text.includes('\0')) throw new Error('Unsafe NUL byte in shell argument.');
  return quotePosix(text);
}

/** Splits an argument text into words the way a shell reads quotes, without expanding anything. */
export function splitShellWords(value: string | null | undefined): string[] {
  const text = (value ?? '').trim();
  if (text.includes('\0')) throw new Error('Unsafe NUL byte in argument string.');

  const words: string[] = [];
  let word: string | undefined;
  let quote = '';
  for (let at = 0; at < text.length; at += 1) {
    const char = text.charAt(at);
    const next = text.charAt(at + 1);
    if (char === quote) {
      quote = '';
    } else if (quote === '' && /['"]/.test(char)) {
      quote = char;
      word ??= '';
    } else if (char === '\\' && escapes(next, quote)) {
      word = (word ?? '') + next;
      at += 1;
    } else if (quote === '' && /\s/.test(char)) {
      if (word !== undefined) words.push(word);
      word = undefined;
    } else {
      word = (word ?? '') + char;
    }
  }
  return word === undefined ? words : [...words, word];
}

/** Whether a backslash takes the meaning from the next character: of every one outside quotes, of none in single ones. */
function escapes(next: string, quote: string): boolean {
  if (quote === "'" || next === '') return false;
  return quote === '' || '"\\$`\n'.includes(next);
}
