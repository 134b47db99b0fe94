import { readFileSync } from 'node:fs';
import { isFile } from '../../paths/fileTests';

/** The text of a file; empty when there is none that can be read. A project may link to a device, which has no end. */
export function textIfReadable(file: string): string {
  try {
    return isFile(file) ? readFileSync(file, 'utf8') : '';
  } catch {
    return '';
  }
}

/**
 * The text up to the last such bracket. Beyond it no list or call is closed, and every one that begins there would be
 * searched to the end of the text.
 */
export function upToLast(bracket: ')' | ']', text: string): string {
  return text.slice(0, text.lastIndexOf(bracket) + 1);
}
