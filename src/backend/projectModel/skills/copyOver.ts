import { readFile, stat } from 'node:fs/promises';
import { replaceFile } from '../../../node/replaceFile';
import { isFile } from '../../paths/fileTests';

/**
 * Copies a file over another one, if they differ. The copy can be written to, also when the original belongs to an
 * installed application and cannot.
 */
export async function copyOver(source: string, destination: string): Promise<void> {
  const content = await readFile(source);
  if (isFile(destination) && content.equals(await readFile(destination))) return;
  const { mode } = await stat(source);
  await replaceFile(destination, content, { mode: mode | 0o200 });
}
