import { readFile, stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { MAKEFILES } from '../buildFiles/makefile';

export const SOURCE_AUDIT_EXTS: ReadonlySet<string> = new Set([
  '.rs',
  '.go',
  '.c',
  '.cpp',
  '.cc',
  '.cxx',
  '.h',
  '.hpp',
  '.toml',
  '.txt',
  '.mk',
  '.ts',
  '.tsx',
  '.js',
  '.mjs',
  '.py',
  '.json',
  '.dts',
  '.dtsi',
  '.dtso',
]);

export const AUDIT_BASENAMES: ReadonlySet<string> = new Set([
  ...MAKEFILES,
  'CMakeLists.txt',
  'go.mod',
  'Kbuild',
]);

/** The text of a file that can tell what a program uses; nothing for other, larger and unreadable files. */
export async function auditedText(file: string, maxBytes: number): Promise<string | undefined> {
  if (!SOURCE_AUDIT_EXTS.has(extname(file).toLowerCase()) && !AUDIT_BASENAMES.has(basename(file)))
    return undefined;
  try {
    return (await stat(file)).size <= maxBytes ? await readFile(file, 'utf8') : undefined;
  } catch {
    return undefined;
  }
}

/** Whether a Go source calls C code. */
export function importsC(file: string, text: string): boolean {
  return extname(file) === '.go' && /^[ \t]*import[ \t]+"C"/m.test(text);
}
