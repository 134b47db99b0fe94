/*
 * Runs one of four fixed git commands in a worktree and turns the outcome into a tool result. The
 * root is resolved first, then the optional path is confined to it, then the arguments become a
 * git argument list. A failure at any of these steps returns a refusal before git is started. Git
 * itself gets a time limit, an output limit and a small environment built for the call.
 */
import { realpath } from 'node:fs/promises';
import { sanitizeExecutablePathEnv } from '../../../node/process/childEnvironment';
import { trimmed } from '../../../shared/jsonValues';
import { lookWithGit } from '../../git/look';
import type { ToolCallResult } from '../../models/calls/records';
import { wholeNumber } from '../values';
import { finding, refusal, resolveWorktreeSubpath } from './worktreeFiles';

const PLANNER_TOOL_TIMEOUT_MS = 8000;
const MAX_OUTPUT_BYTES = 256 * 1024;
/**
 * A leading dash is barred, so git cannot take the ref for an option. HEAD~1 and
 * origin/fix/my-branch pass; a space, a colon or more than 120 characters do not.
 */
const SAFE_GIT_REF_RE = /^(?!-)[\w./^~-]{1,120}$/;
const INHERITED = ['SystemRoot', 'SYSTEMROOT', 'WINDIR', 'PATHEXT', 'LANG', 'LC_ALL', 'LC_CTYPE'];

const ONLY_STAT = ['--no-ext-diff', '--no-textconv', '--stat'];

export async function executePlannerGitInspect(
  worktreeRoot: string,
  args: Record<string, unknown>,
): Promise<ToolCallResult> {
  const root = await realpath(worktreeRoot).catch(() => undefined);
  if (!root) return refusal('Delivery worktree is unavailable.');
  const place = await resolveWorktreeSubpath(root, trimmed(args.path));
  if ('error' in place) return refusal(place.error);
  // Behind the double dash git reads the value as a path, not as a revision. The root has an empty
  // relPath and so adds no filter.
  const command = gitCommand(args, place.relPath ? ['--', place.relPath] : []);
  if ('error' in command) return refusal(command.error);

  const { ok, code, stdout, stderr } = await lookWithGit(root, command, {
    timeoutMs: PLANNER_TOOL_TIMEOUT_MS,
    maxBytes: MAX_OUTPUT_BYTES,
    env: buildMinimalPlannerGitEnv(),
  });
  const output = `${stdout}\n${stderr.trim() && `[stderr]\n${stderr}`}`.trim();
  return ok
    ? finding(output || '(no output)')
    : { ...finding(`Exit code: ${code}\n${output}`), isError: true };
}

function gitCommand(args: Record<string, unknown>, filter: string[]): string[] | { error: string } {
  const operation = trimmed(args.operation);
  switch (operation) {
    case 'status':
      return ['status', '--short', '--branch'];
    case 'log': {
      // A limit of 99 becomes 30, 0 becomes 1, and a missing one becomes 10.
      const limit = wholeNumber(args.limit, { least: 1, most: 30, usual: 10 });
      return ['log', '-n', String(limit), '--oneline', '--no-decorate', ...filter];
    }
    case 'diff_stat':
      return ['diff', ...ONLY_STAT, ...filter];
    case 'show_commit': {
      const ref = trimmed(args.ref) || 'HEAD';
      // Dots are in the pattern, so a range such as main..dev would pass it and has to be caught
      // here.
      if (ref.includes('..') || !SAFE_GIT_REF_RE.test(ref)) return { error: `Invalid git ref: ${ref}` };
      return ['show', ...ONLY_STAT, '--no-patch', ref, '--'];
    }
    default:
      return {
        error: `Unsupported git_inspect operation "${operation}". Allowed: status, log, diff_stat, show_commit.`,
      };
  }
}

function buildMinimalPlannerGitEnv(): NodeJS.ProcessEnv {
  const PATH = sanitizeExecutablePathEnv(process.env.PATH);
  return {
    GIT_CONFIG_NOSYSTEM: '1',
    GIT_CONFIG_GLOBAL: process.platform === 'win32' ? 'NUL' : '/dev/null',
    GIT_TERMINAL_PROMPT: '0',
    GIT_PAGER: 'cat',
    GIT_EXTERNAL_DIFF: '',
    ...(PATH && { PATH }),
    ...Object.fromEntries(Object.entries(process.env).filter(([name]) => INHERITED.includes(name))),
  };
}
