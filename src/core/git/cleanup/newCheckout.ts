import { join } from 'node:path';
import { lookWithGit } from '../look';
import { mtimeMs } from '../paths';
import { THOROUGH } from './ownCommits';

const NEW_CHECKOUT_GRACE_SECONDS = 24 * 60 * 60;
const REFLOG_WORK_PATTERN = /^(commit|merge|rebase|cherry-pick|pull|am|revert|fast-forward)\b/i;

/**
 * A branch or worktree made within the last day in which nothing was done yet: somebody is about to use it. Undefined
 * where git keeps no log: a bare repository has none of what was done outside its worktrees.
 */
export async function isNewCheckoutWithoutWork(
  folder: string,
  ref: string,
  nowSeconds = Date.now() / 1000,
): Promise<boolean | undefined> {
  const [log] = (await readReflogs(folder, [ref])).values();
  return log && isNew(log, nowSeconds);
}

/** The full names of all local branches of which the same is true. */
export async function findNewBranches(repoRoot: string): Promise<Set<string>> {
  const logs = await readReflogs(repoRoot, ['--glob=refs/heads']);
  return new Set([...logs].filter(([, log]) => isNew(log, Date.now() / 1000)).map(([ref]) => ref));
}

/** For a worktree without a log: Git 2.47 begins none for a detached one of a bare repository until work is done there. */
export async function isNewWorktree(folder: string): Promise<boolean> {
  const made = (await mtimeMs(join(folder, '.git'))) ?? 0;
  return (Date.now() - made) / 1000 < NEW_CHECKOUT_GRACE_SECONDS;
}

interface Reflog {
  newest: number;
  hasWork: boolean;
}

const isNew = ({ newest, hasWork }: Reflog, nowSeconds: number) =>
  !hasWork && nowSeconds - newest < NEW_CHECKOUT_GRACE_SECONDS;

async function readReflogs(folder: string, refs: string[]): Promise<Map<string, Reflog>> {
  const show = ['log', '--walk-reflogs', '--ignore-missing', '--date=unix', '--format=%gD%x09%gs'];
  const { ok, stdout } = await lookWithGit(folder, [...show, ...refs, '--'], THOROUGH);
  const logs = new Map<string, Reflog>();
  for (const [, ref = '', time, subject = ''] of ok ? stdout.matchAll(/^(.+)@\{(\d+)\}\t(.*)$/gm) : []) {
    const known = logs.get(ref);
    logs.set(ref, {
      newest: Math.max(known?.newest ?? 0, Number(time)),
      hasWork: known?.hasWork === true || REFLOG_WORK_PATTERN.test(subject.trim()),
    });
  }
  return logs;
}
