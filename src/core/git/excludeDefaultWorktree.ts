/*
 * Asks git whether a folder is ignored and, if not, appends a rule for it to the repository's
 * exclude file. Git's second answer is the result, so a rule that something overrides still gives
 * false. A rule already there is not repeated.
 */
import { constants } from 'node:fs';
import { mkdir, open } from 'node:fs/promises';
import { dirname, relative, resolve } from 'node:path';
import { runGit } from './runGit';

/** Keeps a worktree inside the main checkout out of that checkout's changes. False when that cannot be done. */
export async function excludeDefaultWorktree(repoRoot: string, target: string): Promise<boolean> {
  const folder = relative(repoRoot, target).replaceAll('\\', '/');
  const check = () => runGit(repoRoot, ['check-ignore', '--quiet', '--no-index', '--', `${folder}/`]);
  const before = await check();
  if (before.ok) return true;
  // Code 1 is git's plain answer that no rule matches; other codes are failures.
  if (before.code !== 1) return false;
  const named = await runGit(repoRoot, ['rev-parse', '--git-path', 'info/exclude']);
  const file = named.ok && named.stdout.trim();
  if (!file) return false;
  // The leading slash ties the rule to the top folder, and `a[1]` becomes `/a\[1\]/`, which
  // matches literally.
  const rule = `/${folder.replace(/[\\[\]*?]/g, '\\$&')}/`;
  const isWritten = await addLine(resolve(repoRoot, file), rule).then(
    () => true,
    () => false,
  );
  return isWritten && (await check()).ok;
}

async function addLine(path: string, line: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const { O_RDWR, O_APPEND, O_CREAT, O_NOFOLLOW = 0 } = constants;
  const file = await open(path, O_RDWR | O_APPEND | O_CREAT | O_NOFOLLOW, 0o644);
  try {
    const text = await file.readFile('utf8');
    if (text.split(/\r?\n/).includes(line)) return;
    // Without a newline first, the rule would join an unfinished last line.
    await file.appendFile(`${text && !text.endsWith('\n') ? '\n' : ''}${line}\n`);
  } finally {
    await file.close();
  }
}
