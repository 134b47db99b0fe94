import { isAbsolute } from 'node:path';
import type { DashboardProjectLinks } from '../../../shared/terminals/dashboard';
import { isDirectory } from '../../git/paths';
import { runGit } from '../../git/runGit';

const GITHUB_ORIGIN = 'https://github.com';
export const GITHUB_PATTERN = GITHUB_ORIGIN.replaceAll('.', '\\.');

const REPOSITORY = '([^/\\s]+)/([^/\\s]+)';
const REMOTE = new RegExp(
  `^(?:${GITHUB_PATTERN}/|ssh://git@(?:github\\.com|ssh\\.github\\.com:443)/|git@github\\.com:)${REPOSITORY}/?$`,
  'i',
);
const PAGE = new RegExp(`^${GITHUB_PATTERN}/${REPOSITORY}/(?:pulls|issues|pull/\\d+)$`);

/** The web address of a repository on GitHub, from the address of a git remote. */
export function githubRepositoryUrl(remote: string): string | undefined {
  const [, owner = '', name = ''] = REMOTE.exec(remote) ?? [];
  const repository = name.replace(/\.git$/i, '');
  return validRepositoryPath(owner, repository) ? `${GITHUB_ORIGIN}/${owner}/${repository}` : undefined;
}

export function validRepositoryPath(owner: string, repository: string): boolean {
  return (
    /^(?=.{1,39}$)[A-Za-z\d](?:[A-Za-z\d-]*[A-Za-z\d])?$/.test(owner) &&
    /^[\w.-]{1,100}$/.test(repository) &&
    !/^\.\.?$/.test(repository)
  );
}

/** Where the project's pull requests and issues are: at its origin, or at the one repository that all remotes name. */
export async function getDashboardProjectLinks(
  projectPath: string,
): Promise<DashboardProjectLinks | undefined> {
  if (typeof projectPath !== 'string' || !isAbsolute(projectPath)) return undefined;
  if (!(await isDirectory(projectPath))) return undefined;
  const query = ['config', '--local', '--null', '--get-regexp', '^remote\\..*\\.url$'];
  const { ok, stdout } = await runGit(projectPath, query);
  if (!ok) return undefined;
  const remotes = readRemotes(stdout);
  const repositories = [...remotes.values()].map(githubRepositoryUrl).filter((url) => url !== undefined);
  const [only, ...others] = new Map(repositories.map((url) => [url.toLowerCase(), url])).values();
  const repository =
    githubRepositoryUrl(remotes.get('remote.origin.url') ?? '') ?? (others.length === 0 ? only : undefined);
  return repository ? { pulls: `${repository}/pulls`, issues: `${repository}/issues` } : undefined;
}

/** The first address of each remote. */
function readRemotes(configuration: string): Map<string, string> {
  const remotes = new Map<string, string>();
  for (const entry of configuration.split('\0')) {
    const end = entry.indexOf('\n');
    const name = entry.slice(0, end);
    if (end >= 0 && !remotes.has(name)) remotes.set(name, entry.slice(end + 1));
  }
  return remotes;
}

/** Opens a page of pull requests or issues, and no other. `open` answers what went wrong, if anything. */
export async function openDashboardGitHubLink(
  url: unknown,
  open: (url: string) => Promise<string | undefined>,
): Promise<{ ok: boolean }> {
  const [page, owner = '', repository = ''] = (typeof url === 'string' && PAGE.exec(url)) || [];
  if (!page || !validRepositoryPath(owner, repository)) return { ok: false };
  const error = await open(page).catch(String);
  return { ok: !error };
}
