import { buildGitEnv, type GitRunOptions, type GitRunResult, runGit } from './runGit';

const settings = (...all: string[]) => all.flatMap((setting) => ['-c', setting]);

const QUIETLY = [
  ...settings('core.fsmonitor=false', 'core.pager=cat', 'diff.external=', 'diff.textconv='),
  '--no-optional-locks',
  // Refreshing the index takes its lock all the same, and runs a hook.
  ...settings('core.hooksPath=/dev/null', 'diff.autoRefreshIndex=false'),
  // A format can ask for signatures as well, and a submodule's differences are made with its own settings.
  ...settings('log.showSignature=false', 'format.pretty=medium', 'diff.submodule=short'),
];
const READS_FILES = ['status', 'diff'];

/**
 * Runs git for a look that nobody has asked for, such as the list of a project's worktrees. The repository may be a
 * stranger's, and its own settings can name programs: none of them runs, and nothing is fetched. It takes no locks,
 * which an agent at work there may need.
 */
export async function lookWithGit(
  folder: string,
  args: string[],
  { env = buildGitEnv(), ...limits }: GitRunOptions = {},
): Promise<GitRunResult> {
  const options = { ...limits, env: { ...env, GIT_ALLOW_PROTOCOL: 'none' } };
  const ask = (...command: string[]) => runGit(folder, [...QUIETLY, ...command], options);
  const [command = '', ...rest] = args;
  if (!READS_FILES.includes(command)) return ask(...args);

  // Without them an untouched file can look changed, so what they would have to judge is not known.
  const own = await ask('config', '--list', '--show-scope', '--null');
  if (!own.ok) return own;
  if (namesFilters(own.stdout)) {
    const stderr = 'The repository has filters of its own, which were not run.';
    return { ok: false, stdout: '', stderr, code: 1 };
  }
  // A folder of a clone can pose as a repository without a work tree; submodules have settings of their own.
  return ask('-c', 'safe.bareRepository=explicit', command, '--ignore-submodules=dirty', ...rest);
}

/**
 * The user's own filters, such as Git LFS, are in the settings of the user or of the system. Git LFS in turn runs the
 * extensions that a repository names.
 */
function namesFilters(list: string): boolean {
  const fields = list.split('\0');
  const filter = /^(filter|lfs\.extension)\..*\.(clean|process)\n/;
  return fields.some(
    (field, index) => filter.test(field) && /^(local|worktree)$/.test(fields[index - 1] ?? ''),
  );
}
