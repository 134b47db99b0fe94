import { constants } from 'node:fs';
import { copyFile, mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { isDir, isFile } from '../../paths/fileTests';
import { unlessThere, writeIfMissing } from '../../paths/writeIfMissing';
import { projectFile } from '../projectFile';

/** Copies the starter files of a stack into a project, or writes them. What is there already stays as it is. */
export async function scaffold(
  folder: string,
  config: unknown,
  lang: string,
  starterRoot: string,
): Promise<void> {
  if (lang === 'unknown') return;
  if (lang === 'ts-node-cli') {
    const starter = join(starterRoot, 'node-cli');
    const entries = isDir(starter) ? await readdir(starter, { withFileTypes: true }) : [];
    const names = entries.filter((entry) => entry.isFile()).map(({ name }) => name);
    await copyStarters(starter, names, folder);
    return;
  }
  const { surface, frontend } = isPlainObject(config) ? config : {};
  if (surface !== 'web') return;

  const pages = projectFile(folder, 'public');
  if (pages) await mkdir(pages, { recursive: true });
  const starter = join(starterRoot, 'board-web');
  if (lang === 'go') {
    await copyStarters(starter, ['main.go'], folder);
    await writeMissing(folder, 'go.mod', 'module device-console\n\ngo 1.20\n');
  }
  if (frontend === 'react') await copyStarters(starter, ['app.tsx', 'package.json'], folder);
  const body = typeof frontend === 'string' && Object.hasOwn(PAGE_BODIES, frontend) && PAGE_BODIES[frontend];
  if (body) await writeMissing(folder, 'public/index.html', pageWith(body));
}

const PAGE_BODIES: Readonly<Record<string, string>> = {
  react: '<div id="root"></div><script defer src="app.js"></script>',
  static: '<main><h1>Device console</h1><a href="/api/status">Device status</a></main>',
};

const pageWith = (body: string) =>
  '<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Device console</title></head>' +
  `<body>${body}</body></html>\n`;

async function copyStarters(starter: string, names: string[], folder: string): Promise<void> {
  for (const name of names) {
    if (isFile(join(starter, name))) await copyMissing(join(starter, name), join(folder, name));
  }
}

/** Copies a file to a place where nothing is yet, not even a link. */
export async function copyMissing(source: string, destination: string): Promise<void> {
  await unlessThere(() => copyFile(source, destination, constants.COPYFILE_EXCL));
}

/** A folder of the project may be a link to another place, which is not to be written to. */
async function writeMissing(folder: string, path: string, text: string): Promise<void> {
  const file = projectFile(folder, path);
  if (file) await writeIfMissing(file, text);
}
