import { runGit } from '../runGit';

const NEW_CHECKOUT_GRACE_SECONDS = 24 * 60 * 60;
const REFLOG_WORK_PATTERN = /^(commit|merge|rebase|cherry-pick|pull|am|revert|fast-forward)\b/i;

/** A branch or worktree made within the last day in which nothing was done yet: somebody is about to use it. */
export async function isNewCheckoutWithoutWork(
  folder: string,
  ref: string,
  nowSeconds = Date.now() / 1000,
): Promise<boolean> {
  const log = await runGit(folder, ['reflog', 'show', '--date=unix', '--format=%gd%x09%gs', ref]);
  const entries = log.ok ? log.stdout.split('\n').filter((line) => line.trim()) : [];
  let newest = 0;
  for (const entry of entries) {
    const [selector = '', subject = ''] = entry.split('\t');
    if (REFLOG_WORK_PATTERN.test(subject.trim())) return false;
    newest = Math.max(newest, Number(/@\{(\d+)\}/.exec(selector)?.[1] ?? 0));
  }
  return newest > 0 && nowSeconds - newest < NEW_CHECKOUT_GRACE_SECONDS;
}
