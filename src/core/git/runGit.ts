import { execFile } from 'node:child_process';

export interface GitRunResult {
  ok: boolean;
  stdout: string;
  /** Never empty after a failure: it then says at least that git did not start or how it ended. */
  stderr: string;
  code: number;
}

export const GIT_TIMEOUT_MS = 8000;
const OUTPUT_LIMIT = 4 * 1024 * 1024;

/** Runs git without a shell in the given folder. Every failure is an answer with `ok` false. */
export function runGit(cwd: string, args: string[], timeoutMs = GIT_TIMEOUT_MS): Promise<GitRunResult> {
  const allArgs = process.platform === 'win32' ? ['-c', 'core.longpaths=true', ...args] : args;
  const options = { cwd, env: buildGitEnv(), timeout: timeoutMs, maxBuffer: OUTPUT_LIMIT, windowsHide: true };
  return new Promise<GitRunResult>((resolve) => {
    const child = execFile('git', allArgs, options, (error, stdout, stderr) => {
      if (!error) return resolve({ ok: true, stdout, stderr, code: 0 });
      const code = typeof error.code === 'number' ? error.code : 1;
      resolve({ ok: false, stdout, stderr: stderr.trim() ? stderr : error.message, code });
    });
    child.stdin?.end();
  }).catch((error: unknown) => ({ ok: false, stdout: '', stderr: String(error), code: 1 }));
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

/** Git must never ask for credentials, hang on a dead host, or answer in the user's language. */
export function buildGitEnv(inherited: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  const env = { ...inherited };
  for (const name of OTHER_REPOSITORY) delete env[name];
  return {
    ...env,
    GIT_TERMINAL_PROMPT: '0',
    GIT_SSH_COMMAND: env.GIT_SSH_COMMAND || 'ssh -o BatchMode=yes -o ConnectTimeout=4',
    LC_ALL: 'C',
  };
}
