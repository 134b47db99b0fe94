import { existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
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
  if (!folder) return undefined;
  const cached = gitFolders.get(folder);
  if (cached && Date.now() - cached.at < CACHE_MS) return cached.value;
  const value = findGitFolder(folder);
  if (gitFolders.size > CACHED_FOLDERS) gitFolders.delete(gitFolders.keys().next().value ?? '');
  gitFolders.set(folder, { value, at: Date.now() });
  return value;
}

const gitFolders = new Map<string, { value: string | undefined; at: number }>();

/** Windows knows a path by several spellings. */
export const normalizePathKey = normalizeFsPath;

function findGitFolder(start: string): string | undefined {
  try {
    if (!existsSync(start)) return undefined;
    let folder = resolve(start);
    for (let level = 0; level < SEARCHED_FOLDERS; level++) {
      const entry = join(folder, '.git');
      const status = statSync(entry, { throwIfNoEntry: false });
      if (status?.isDirectory()) return realpathSync(entry);
      if (status?.isFile()) return sharedGitFolder(folder, readFileSync(entry, 'utf8'));
      folder = dirname(folder);
    }
  } catch {
    // What cannot be read is no repository.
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
