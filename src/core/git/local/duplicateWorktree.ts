/*
 * Reads a path and a branch out of the first `git worktree add` in a text and looks for either
 * among the folder's existing worktrees. The path is compared first, so it gives the reason when
 * both are taken. Without such a command the answer is undefined.
 */
import { resolve } from 'node:path';
import { safeRealpath } from '../paths';
import { normalizePathKey } from '../projectGroup';
import { readLocalWorktrees } from './localGit';

const WORKTREE_ADD_RE = /\bgit\s+(?:-\S+\s+)*worktree\s+add\s+([^\n]+)/i;

/** Why a request to add a worktree would make one that is there already. */
export async function detectDuplicateWorktreeCommand(
  request: string,
  folder: string,
): Promise<string | undefined> {
  const { path, branch } = readTarget(WORKTREE_ADD_RE.exec(request)?.[1] ?? '');
  if (!path && !branch) return undefined;
  const worktrees = await readLocalWorktrees(folder);
  // Links are followed on both sides, so a relative path can equal git's absolute one.
  const keyOf = (named: string) => normalizePathKey(safeRealpath(resolve(folder, named)));
  if (path && worktrees.some((worktree) => keyOf(worktree.path) === keyOf(path))) {
    return `Duplicate git worktree path already exists (${path}).`;
  }
  if (worktrees.some((worktree) => worktree.branch === branch)) {
    return `Git branch "${branch}" is already checked out in an existing worktree.`;
  }
  return undefined;
}

function readTarget(args: string): { path?: string; branch?: string } {
  const words = (args.match(/"[^"]*"|'[^']*'|\S+/g) ?? [])
    .map((word) => word.replace(/^["']|["']$/g, ''))
    .values();
  const operands: string[] = [];
  let newBranch: string | undefined;
  for (const word of words) {
    // Taking the name from the same iterator keeps the loop from counting it as an operand.
    if (word === '-b' || word === '-B') newBranch = words.next().value;
    else if (!word.startsWith('-')) operands.push(word);
  }
  // From `-b new ../x main` come `../x` and `new`; `main` is only the starting point.
  return { path: operands[0], branch: newBranch ?? operands[1] };
}
