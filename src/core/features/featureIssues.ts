/*
 * Reads and creates GitHub issues by running `gh` in the project's folder, and answers with either
 * the issue or an error text. Input is checked before the program runs; one helper then sets the
 * environment, the time limit and the output limit for both operations. Output is tested before it
 * is believed: reading expects JSON, while creating has only the printed address to go by.
 */
import type { CommandResult } from '../../node/process/commandResult';
import { runCommand } from '../../node/process/runCommand';
import { whichSync } from '../../node/process/which';
import { errorText } from '../../shared/errorText';
import type { FeatureIssueResult } from '../../shared/git/featureIssues';
import { say, t } from '../../shared/language';
import { withoutOtherRepository } from '../git/runGit';

/**
 * Neither form can begin with a dash, so the client cannot take the text for an option. `42`
 * passes; `042` and an address with a query do not.
 */
const ISSUE_REFERENCE = /^([1-9]\d*|https:\/\/[^\s/]+\/[^\s/]+\/[^\s/]+\/issues\/[1-9]\d*\/?)$/;
const GH_TIMEOUT_SECONDS = 60;
const GH_OUTPUT_LIMIT = 2 * 1024 * 1024;

/** Reads an issue of the project's repository by its number, or any issue by its address. */
export async function getFeatureIssue(projectPath: string, reference: string): Promise<FeatureIssueResult> {
  const wanted = reference.trim().replace(/^#/, '');
  if (!ISSUE_REFERENCE.test(wanted)) return failure(t('feature.invalidIssue'));
  const run = await gh(projectPath, ['issue', 'view', wanted, '--json', 'number,title,body,url']);
  if (run.rc !== 0) return failure(run.stderr);
  try {
    // Output of `null` is valid JSON but cannot be destructured; the empty object lets it fail the
    // type tests below instead.
    const { number, title, body, url }: Record<string, unknown> = JSON.parse(run.stdout) ?? {};
    if (typeof number !== 'number' || !number || typeof title !== 'string' || typeof url !== 'string') {
      return failure(t('feature.invalidResponse'));
    }
    return { ok: true, issue: { number, title, body: typeof body === 'string' ? body : '', url } };
  } catch (error) {
    return failure(errorText(error));
  }
}

export async function createFeatureIssue(
  projectPath: string,
  typedTitle: string,
  body: string,
): Promise<FeatureIssueResult> {
  const title = typedTitle.trim();
  if (!title) return failure(t('feature.titleRequired'));
  // The dash makes the client read the body from standard input, which keeps long or multi-line
  // text off the command line.
  const run = await gh(projectPath, ['issue', 'create', '--title', title, '--body-file', '-'], body);
  // In both of these cases the issue may exist all the same, and a second try would make another.
  if (run.timedOut) return failure(t('feature.unexpectedCreation', { response: run.stdout || run.stderr }));
  if (run.rc !== 0) return failure(run.stderr);
  // The number is taken from the end of the address: `/issues/42` gives 42. Without a match the
  // issue may still exist, hence the warning instead of a plain failure.
  const number = /\/issues\/(\d+)\/?$/.exec(run.stdout)?.[1];
  if (!number) return failure(t('feature.unexpectedCreation', { response: run.stdout }));
  return { ok: true, issue: { number: Number(number), title, body, url: run.stdout } };
}

/** GitHub's own client finds the repository from the folder and has its own sign-in. A failure always says why. */
async function gh(cwd: string, args: string[], input?: string): Promise<CommandResult> {
  const program = whichSync('gh');
  // A missing program is answered like a failed run, so the callers need no separate case for it.
  if (!program) {
    const stderr = say(
      "GitHub's client gh was not found. Install it, sign in with “gh auth login”, then try again.",
    );
    return { rc: 1, stdout: '', stderr };
  }
  const env = { ...withoutOtherRepository(), GH_PROMPT_DISABLED: '1', GIT_TERMINAL_PROMPT: '0' };
  const run = await runCommand([program, ...args], {
    cwd,
    env,
    input,
    timeout: GH_TIMEOUT_SECONDS,
    most: GH_OUTPUT_LIMIT,
  });
  // Callers show `stderr` as the error, so it must not be empty: a client that exits silently is
  // reported by its command line.
  return { ...run, stderr: run.stderr || `Command failed: gh ${args.join(' ')}` };
}

const failure = (error: string): FeatureIssueResult => ({ ok: false, error });
