import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '../../../node/replaceFile';
import { isFile, isFolder } from '../../paths/fileTests';
import { projectFile } from '../projectFile';

/** Logs and facts about running programs lie here; nobody wants them in a repository. */
const RUNTIME = '.agents/runtime';
const NEW_IGNORE_FILE = `target/\nnode_modules/\n__pycache__/\n.DS_Store\n${RUNTIME}/\n`;

/** Keeps what programs leave behind out of the new project's repository. */
export async function ignoreInNewProject(folder: string): Promise<void> {
  const file = projectFile(folder, '.gitignore');
  if (!file) return;
  if (isFile(file)) await appendEntry(file);
  else await replaceFile(file, NEW_IGNORE_FILE);
}

/** The same for a project of the user, whose own files need not change for it. */
export async function ignoreInExistingProject(folder: string): Promise<void> {
  if (!isFolder(join(folder, '.git', 'info')) || (await textOf(join(folder, '.gitignore'))).includes(RUNTIME))
    return;
  const file = projectFile(folder, '.git/info/exclude');
  if (file) await appendEntry(file);
}

async function appendEntry(file: string): Promise<void> {
  const text = await textOf(file);
  if (text.includes(RUNTIME)) return;
  await replaceFile(file, `${text}${text === '' || text.endsWith('\n') ? '' : '\n'}${RUNTIME}/\n`);
}

const textOf = async (file: string) => (isFile(file) ? readFile(file, 'utf8') : '');
