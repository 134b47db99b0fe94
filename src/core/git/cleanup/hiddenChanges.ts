import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildGitEnv, runGitBytes } from '../runGit';
import { NO_WATCHER } from '../status';
import { THOROUGH } from './ownCommits';

const PAUSED = ['rebase-merge', 'rebase-apply', 'sequencer', 'MERGE_HEAD', 'CHERRY_PICK_HEAD', 'REVERT_HEAD'];

/**
 * Whether a rebase, am, merge, cherry-pick or revert waits in a worktree to be gone on with. Git's folder for the
 * worktree may then hold the only copy of patches or of changes that were put aside.
 */
export function hasPausedOperation(gitFolder: string): boolean {
  return PAUSED.some((name) => existsSync(join(gitFolder, name)));
}

const ORDINARY = 'H'.charCodeAt(0);
const SUBMODULE = '6'.charCodeAt(0);

/**
 * The entries of a worktree's index that bear a mark or are submodules, each as "S 100644 <hash> 0\t<path>". Undefined
 * when it cannot be read.
 */
export async function readIndex(folder: string): Promise<string[] | undefined> {
  const list = await runGitBytes(folder, [...NO_WATCHER, 'ls-files', '-v', '--stage', '-z'], THOROUGH);
  if (!list.ok) return undefined;
  const entries: string[] = [];
  const bytes = list.stdout;
  // There may be a hundred thousand: only these become texts.
  for (let start = 0, end = bytes.indexOf(0); end >= 0; start = end + 1, end = bytes.indexOf(0, start)) {
    const isSubmodule = bytes[start + 3] === SUBMODULE;
    // Names need not be UTF-8: this keeps each byte.
    if (isSubmodule || bytes[start] !== ORDINARY) entries.push(bytes.toString('latin1', start, end));
  }
  return entries;
}

/**
 * How many files have changed although git was told to take them for unchanged or for absent (`--assume-unchanged`,
 * `--skip-worktree`). Undefined when it cannot be told.
 */
export async function countMarkedChanges(folder: string, index: string[]): Promise<number | undefined> {
  const marked = index.filter((entry) => /^[a-zS] /.test(entry)).map((entry) => `${entry.slice(2)}\0`);
  return marked.length > 0 ? countChanged(folder, Buffer.from(marked.join(''), 'latin1')) : 0;
}

/** Compares these index entries with the disk through an index of their own, in which they bear no marks. */
async function countChanged(folder: string, entries: Buffer): Promise<number | undefined> {
  const place = await mkdtemp(join(tmpdir(), 'kest-index-'));
  const options = { ...THOROUGH, env: { ...buildGitEnv(), GIT_INDEX_FILE: join(place, 'index') } };
  try {
    const filled = await runGitBytes(folder, ['update-index', '-z', '--index-info'], {
      ...options,
      input: entries,
    });
    const diff = ['diff', '--no-ext-diff', '--name-only', '-z', '--diff-filter=d'];
    const changed = await runGitBytes(folder, [...NO_WATCHER, ...diff], options);
    return filled.ok && changed.ok ? changed.stdout.toString('latin1').split('\0').length - 1 : undefined;
  } finally {
    await rm(place, { recursive: true, force: true });
  }
}
