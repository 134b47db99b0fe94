import { readFile, stat } from 'node:fs/promises';
import { replaceFile } from '../../../node/replaceFile';
import { isFile } from '../../paths/fileTests';

/**
 * Copies a file over another one, if they differ. The copy can be written to, also when the original belongs to an
 * installed application and cannot.
 */
export async function copyOver(
  source: string,
  destination: string,
  beforeReplacing = async (): Promise<void> => {},
): Promise<void> {
  const content = await readFile(source);
  if (isFile(destination)) {
    if (content.equals(await readFile(destination))) return;
    await beforeReplacing();
  }
  const { mode } = await stat(source);
  await replaceFile(destination, content, { mode: mode | 0o200 });
}
