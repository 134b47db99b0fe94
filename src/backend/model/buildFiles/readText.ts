import { readFileSync } from 'node:fs';

/** The text of a file; empty when there is none that can be read. */
export function textIfReadable(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
