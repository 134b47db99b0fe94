import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { onTestFinished } from 'vitest';

/** Paths and texts of files; a path that ends in "/" is an empty folder. */
export type Tree = Readonly<Record<string, string>>;

/** Makes a project folder with these files, which is gone when the test ends. */
export function projectTree(files: Tree, name = 'project'): string {
  const parent = realpathSync(mkdtempSync(join(tmpdir(), 'tree-')));
  onTestFinished(() => rmSync(parent, { recursive: true, force: true }));
  const folder = join(parent, name);
  mkdirSync(folder);
  addFiles(folder, files);
  return folder;
}

export function addFiles(folder: string, files: Tree): void {
  for (const [path, text] of Object.entries(files)) {
    const file = join(folder, path);
    mkdirSync(path.endsWith('/') ? file : dirname(file), { recursive: true });
    if (!path.endsWith('/')) writeFileSync(file, text);
  }
}
