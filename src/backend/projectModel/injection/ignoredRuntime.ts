import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '../../../node/replaceFile';
import { DEBUG_RUNTIME_REL_DIR } from '../../../shared/projects/defaults';
import { resolveContainedPath } from '../../paths/containment';
import { isDir, isFile } from '../../paths/fileTests';
import { addIgnoreEntry, excludeInOuterRepository } from '../../paths/gitExclude';
import { projectFile } from '../projectFile';

// Logs and facts about running programs lie in the runtime folder; nobody wants them in a repository.

const NEW_IGNORE_FILE = `target/\nnode_modules/\n__pycache__/\n.DS_Store\n${DEBUG_RUNTIME_REL_DIR}/\n`;

/** Keeps what programs leave behind out of the new project's repository. */
export async function ignoreInNewProject(folder: string): Promise<void> {
  const file = projectFile(folder, '.gitignore');
  if (!file) return;
  if (isFile(file)) await addIgnoreEntry(file, DEBUG_RUNTIME_REL_DIR);
  else await replaceFile(file, NEW_IGNORE_FILE);
}

/** The same for a project of the user, whose own files need not change for it. */
export async function ignoreInExistingProject(folder: string): Promise<void> {
  const own = join(folder, '.gitignore');
  const isIgnored = isFile(own) && (await readFile(own, 'utf8')).includes(DEBUG_RUNTIME_REL_DIR);
  if (isIgnored) return;
  if (!existsSync(join(folder, '.git'))) await excludeInOuterRepository(folder, DEBUG_RUNTIME_REL_DIR);
  if (!isDir(join(folder, '.git', 'info'))) return;
  const file = resolveContainedPath(folder, '.git/info/exclude');
  if (file) await addIgnoreEntry(file, DEBUG_RUNTIME_REL_DIR);
}
