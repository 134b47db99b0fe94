import { existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { diskAnswers } from '../../node/diskAnswers';
import { normalizeFsPath } from '../../shared/git/worktreePaths';

const CACHE_MS = 10_000;
const CACHED_FOLDERS = 200;
const SEARCHED_FOLDERS = 16;

export interface ProjectMember {
  cwd?: string;
  projectId?: string;
  persona?: string;
}

/**
 * Names the project that a terminal belongs to. Worktrees of one repository are one project, whatever their
 * projects are called; `explicitKey` says it for those who know better.
 */
export function resolveProjectGroupKey(member: ProjectMember, explicitKey?: string): string {
  const { cwd = '', projectId = '', persona = '' } = member;
  const prefix = persona.trim() || 'default';
  if (explicitKey) return `${prefix}::${explicitKey}`;
  const gitFolder = resolveGitCommonDirSync(cwd);
  if (gitFolder) return `${prefix}::git:${normalizePathKey(gitFolder)}`;
  if (projectId.trim()) return `${prefix}::project:${projectId.trim()}`;
  return `${prefix}::cwd:${normalizePathKey(cwd)}`;
}

/** The git folder that all worktrees of the folder's repository share. */
export function resolveGitCommonDirSync(folder: string): string | undefined {
  return folder ? gitFolders.get(folder) : undefined;
}

/** As a path key. A folder outside any repository is its own root. */
export function resolveWorktreeRootSync(folder: string): string {
  return folder && worktreeRoots.get(folder);
}

/** Has both answer what holds now, which they otherwise do only a little later. */
export async function lookAgainAt(folder: string): Promise<void> {
  if (!(await diskAnswers(folder))) return;
  gitFolders.look(folder);
  worktreeRoots.look(folder);
}

/**
 * Who asks cannot wait, and a network disk that has gone away would hold everybody. So only a folder that nobody has
 * asked about is looked at in place; of any other it is told what is known, and looked again behind that.
 */
class KnownFolders<T> {
  private readonly known = new Map<string, { value: T; at: number }>();

  constructor(private readonly find: (folder: string) => T) {}

  get(folder: string): T {
    const entry = this.known.get(folder);
    if (!entry) return this.look(folder);
    if (Date.now() - entry.at >= CACHE_MS) {
      entry.at = Date.now();
      void diskAnswers(folder).then((answers) => answers && this.look(folder));
    }
    return entry.value;
  }

  look(folder: string): T {
    const value = this.find(folder);
    if (this.known.size > CACHED_FOLDERS) this.known.delete(this.known.keys().next().value ?? '');
    this.known.set(folder, { value, at: Date.now() });
    return value;
  }
}

const gitFolders = new KnownFolders(findGitFolder);
const worktreeRoots = new KnownFolders((folder) => normalizePathKey(findWorktreeRoot(folder)));

/** Windows knows a path by several spellings. */
export const normalizePathKey = normalizeFsPath;

/** The git folder that the folder's repository shares among its worktrees, as it is now. */
export function findGitFolder(start: string): string | undefined {
  try {
    const entry = existsSync(start) ? findGitEntry(resolve(start)) : undefined;
    if (!entry) return undefined;
    return statSync(entry).isFile()
      ? sharedGitFolder(dirname(entry), readFileSync(entry, 'utf8'))
      : realpathSync(entry);
  } catch {
    // What cannot be read is no repository.
    return undefined;
  }
}

/** An agent's sandbox may leave an empty `.git` in a folder above, such as that for temporary files: git sees none there. */
function findGitEntry(start: string): string | undefined {
  for (let level = 0, folder = start; level < SEARCHED_FOLDERS; level++, folder = dirname(folder)) {
    const entry = join(folder, '.git');
    const status = statSync(entry, { throwIfNoEntry: false });
    if (status?.isFile() || (status?.isDirectory() && (level === 0 || existsSync(join(entry, 'HEAD')))))
      return entry;
  }
  return undefined;
}

/** A linked worktree has a file that leads to its own git folder, and this one to the shared one. */
function sharedGitFolder(worktree: string, link: string): string | undefined {
  const target = /^gitdir:\s*(.+)$/m.exec(link)?.[1]?.trim();
  if (!target) return undefined;
  const own = resolve(worktree, target);
  const common = join(own, 'commondir');
  return realpathSync(existsSync(common) ? resolve(own, readFileSync(common, 'utf8').trim()) : own);
}

function findWorktreeRoot(start: string): string {
  try {
    if (!existsSync(start)) return resolve(start);
    const real = realpathSync(start);
    const entry = findGitEntry(real);
    return entry ? dirname(entry) : real;
  } catch {
    return start;
  }
}
