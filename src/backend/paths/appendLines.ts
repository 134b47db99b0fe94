import { readFile } from 'node:fs/promises';
import { replaceFile } from '../../node/replaceFile';
import { isFile } from './fileTests';

/** Puts lines at the end of a file, whose own bytes stay as they are, whatever its encoding. */
export async function appendLines(file: string, lines: string): Promise<void> {
  const old = isFile(file) ? await readFile(file) : Buffer.alloc(0);
  const gap = old.length === 0 || old.at(-1) === 0x0a ? '' : '\n';
  await replaceFile(file, Buffer.concat([old, Buffer.from(gap + lines)]));
}
