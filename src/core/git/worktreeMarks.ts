import { readdir, readFile, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { folderAnswers, isDirectory } from './paths';
import { findGitFolder } from './projectGroup';

/** Git writes at least one of them anew when a checkout gets another branch or commit. */
const MOVE_WITH_HEAD = ['HEAD', 'logs/HEAD', 'reftable/tables.list'];
export const NO_REPOSITORY = 'none';

/**
 * A text that becomes another one when a project's worktrees do: one comes or goes, or takes another branch or
 * commit. Reading it starts no program.
 */
export async function readWorktreeMarks(projectPath: string): Promise<string | undefined> {
  if (!(await folderAnswers(projectPath))) return undefined;
  const shared = findGitFolder(projectPath);
  if (!shared) return (await isDirectory(projectPath)) ? NO_REPOSITORY : undefined;
  const names = await readdir(join(shared, 'worktrees')).catch(() => []);
  const linked = names.map((name) => join(shared, 'worktrees', name));
  // One that somebody has simply deleted is still registered here, and one may lie on a disk that does not answer.
  const checkouts = linked.map(async (own) => {
    const path = resolve(own, (await readFile(join(own, 'gitdir'), 'utf8').catch(() => '')).trim());
    return (await folderAnswers(path)) ? markOf(path) : '';
  });
  const heads = [shared, ...linked].flatMap((own) => MOVE_WITH_HEAD.map((name) => join(own, name)));
  return JSON.stringify([shared, ...(await Promise.all([...heads.map(markOf), ...checkouts]))]);
}

const markOf = (path: string): Promise<string> =>
  stat(path).then(
    ({ mtimeMs, ino }) => `${mtimeMs} ${ino}`,
    () => '',
  );
