import { runForBytes } from '../../node/process/runCommand';
import { whichSync } from '../../node/process/which';
import { say } from '../../shared/language';

export interface GitRunResult<Output = string> {
  ok: boolean;
  stdout: Output;
  /** Never empty after a failure: it then says at least that git did not start or how it ended. */
  stderr: string;
  /** Git's own exit status; 1 when it did not come to one. */
  code: number;
  /** Git did not end by itself: it took too long, said too much or was killed. */
  wasCutOff?: true;
}

export interface GitRunOptions {
  timeoutMs?: number;
  /** The most that git may write on each of its outputs; with more the run fails. */
  maxBytes?: number;
  /** The complete environment, in place of that of `buildGitEnv`. */
  env?: NodeJS.ProcessEnv;
  input?: Uint8Array;
  /** As which what git prints is read; `latin1` keeps each byte of what need not be UTF-8. */
  encoding?: 'utf8' | 'latin1';
}

export const GIT_TIMEOUT_MS = 8000;
const OUTPUT_LIMIT = 4 * 1024 * 1024;
/** Asked to end, git takes its lock files away; killed, it leaves them in everybody's way. */
const TIDY_UP_MS = 1000;

/** Runs git without a shell in the given folder. Every failure is an answer with `ok` false. */
export async function runGit(cwd: string, args: string[], options?: GitRunOptions): Promise<GitRunResult> {
  const run = await runGitBytes(cwd, args, options);
  return { ...run, stdout: run.stdout.toString(options?.encoding) };
}

/** The same for output that need not be text, such as the names of files. */
export async function runGitBytes(
  cwd: string,
  args: string[],
  { timeoutMs = GIT_TIMEOUT_MS, maxBytes = OUTPUT_LIMIT, env = buildGitEnv(), input }: GitRunOptions = {},
): Promise<GitRunResult<Buffer>> {
  const git = findGit();
  if (!git) {
    const stderr = say('Git was not found. Install it, then try again.');
    return { ok: false, stdout: Buffer.alloc(0), stderr, code: 1 };
  }
  const longPaths = process.platform === 'win32' ? ['-c', 'core.longpaths=true'] : [];
  const limits = { timeout: timeoutMs / 1000, most: maxBytes, graceMs: TIDY_UP_MS };
  const { rc, stdout, timedOut, saidTooMuch, signal, ...run } = await runForBytes(
    [git, ...longPaths, ...args],
    {
      cwd,
      env,
      input,
      ...limits,
    },
  );
  const stderr = run.stderr.toString('utf8');
  if (rc === 0) return { ok: true, stdout, stderr, code: 0 };
  const failure = `Command failed: git ${args.join(' ')}`;
  if (timedOut) return { ok: false, stdout, stderr: `${failure}: ${stderr}`, code: 1, wasCutOff: true };
  const failed = { ok: false, stdout, stderr: stderr.trim() ? stderr : failure, code: rc };
  return saidTooMuch || signal ? { ...failed, wasCutOff: true } : failed;
}

/** Whether a run failed only because its folder lies in no repository. */
export const saysNoRepository = (stderr: string): boolean =>
  /not a git repository|in a work tree/i.test(stderr);

/** What a run printed, trimmed; undefined when it failed or printed nothing. */
export async function gitOutput(cwd: string, args: string[]): Promise<string | undefined> {
  const run = await runGit(cwd, args);
  return (run.ok && run.stdout.trim()) || undefined;
}

let gitPath: string | undefined;

/** Started by its bare name, Windows would prefer a `git.exe` that lies in the project. */
function findGit(): string | undefined {
  gitPath ??= whichSync('git');
  return gitPath;
}

/** Git must never ask for credentials, hang on a dead host, or answer in the user's language. */
export function buildGitEnv(inherited: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  return {
    ...withoutOtherRepository(inherited),
    GIT_TERMINAL_PROMPT: '0',
    GIT_SSH_COMMAND: inherited.GIT_SSH_COMMAND || 'ssh -o BatchMode=yes -o ConnectTimeout=4',
    LC_ALL: 'C',
  };
}

/** Set where the application was started from a hook or a dotfile set-up, these point git at another repository. */
const OTHER_REPOSITORY = [
  'GIT_DIR',
  'GIT_WORK_TREE',
  'GIT_INDEX_FILE',
  'GIT_COMMON_DIR',
  'GIT_OBJECT_DIRECTORY',
  'GIT_NAMESPACE',
];

export function withoutOtherRepository(inherited: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  const env = { ...inherited };
  for (const name of OTHER_REPOSITORY) delete env[name];
  return env;
}
