import { randomUUID } from 'node:crypto';
import { mkdir, open, realpath, rename, rm, stat } from 'node:fs/promises';
import { dirname } from 'node:path';

/**
 * Puts a new file in the place of an old one, in one step: after a crash or on a full disk the old text is still
 * there. Missing folders are made. A file keeps its mode; a link stays a link, and what it points to is replaced.
 */
export async function replaceFile(
  path: string,
  content: string | Uint8Array,
  { mode }: { mode?: number } = {},
): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const target = await realpath(path).catch(() => path);
  const present = await stat(target).catch(() => undefined);
  const temporary = `${target}.${randomUUID()}.tmp`;
  try {
    const file = await open(temporary, 'wx', mode ?? present?.mode);
    try {
      await file.writeFile(content);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(temporary, target);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

/** The same for a record that people read too: two blanks of indentation and a final line break. */
export function replaceJsonFile(path: string, record: unknown): Promise<void> {
  return replaceFile(path, `${JSON.stringify(record, null, 2)}\n`);
}
