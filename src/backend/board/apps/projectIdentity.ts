import { stat } from 'node:fs/promises';
import { hostname } from 'node:os';
import { basename, dirname, resolve } from 'node:path';
import { sha256Text } from '../../../node/digest';
import { runCommand } from '../../../node/process/runCommand';
import { readIfThere } from '../../../node/readIfThere';
import { resolveRealPath } from '../../paths/realPath';

/** What a project leaves in its entries on the board, to be known again there. */
export type Owner = Awaited<ReturnType<typeof ownerOf>>;

export async function ownerOf(project: string) {
  const { home, place } = await repositoryOf(project);
  const [folder, url, first] = await Promise.all([
    folderId(home),
    ask(project, 'remote', 'get-url', 'origin'),
    ask(project, 'rev-list', '--first-parent', '--max-parents=0', 'HEAD'),
  ]);
  const address = url && repositoryAddress(url);
  return {
    project_id: basename(project),
    project_path: project,
    project_host: hostname(),
    /** Many computers have the same name. */
    project_computer: computerId(),
    project_home: home,
    /** Stays when the folder gets another name. */
    project_folder: folder,
    /** The same for everybody who works on the project. */
    project_remote: address ? `${address}:${place}` : '',
    /** Only older builds ask for it: projects from one template have it in common. */
    project_origin: first ? `${first}:${place}` : '',
  };
}

/** Where a project lies in its repository, and its folder in the main worktree, which all worktrees have in common. */
async function repositoryOf(project: string) {
  const told = await ask(project, 'rev-parse', '--git-common-dir', '--show-prefix');
  const [git = '', place = ''] = told.split('\n');
  if (!git) return { home: resolveRealPath(project), place };
  // Git answers from where it stands, which for a link is the folder behind it.
  const repository = resolveRealPath(resolve(resolveRealPath(project), git));
  // A bare repository and that of a submodule have no such folder around them.
  return { home: resolve(basename(repository) === '.git' ? dirname(repository) : repository, place), place };
}

export const homeOf = async (project: string) => (await repositoryOf(project)).home;

/** Empty when git has no answer. */
async function ask(project: string, ...words: string[]): Promise<string> {
  const { rc, stdout } = await runCommand(['git', ...words], { cwd: project, timeout: 10 });
  return rc === 0 ? stdout : '';
}

export function computerId(): string {
  const id = readIfThere('/etc/machine-id')?.trim();
  return sha256Text(id || shortName(hostname()));
}

/** What follows the first dot changes with the network. */
export const shortName = (host: string) => host.split('.')[0] ?? '';

/** Empty where the file system does not tell when a folder was made: its number alone may be another's by now. */
async function folderId(folder: string): Promise<string> {
  const facts = await stat(folder, { bigint: true }).catch(() => undefined);
  return facts?.birthtimeNs ? `${facts.ino}:${facts.birthtimeNs}` : '';
}

const URL_ADDRESS = /^(?!file:)[a-z][a-z\d+.-]*:\/\/(?:[^/]*@)?([^/:]+)(?::\d*)?\/(.+)$/i;
const SSH_ADDRESS = /^(?:[^/:]*@)?([^/:]{2,}):(?!\/\/)(.+)$/;

/**
 * What all ways to write the address of a repository have in common; without the password that may stand in it. Empty
 * for a path, at which another computer has something else.
 */
export function repositoryAddress(url: string): string {
  const [, host, path] = URL_ADDRESS.exec(url) ?? SSH_ADDRESS.exec(url) ?? [];
  if (!host || !path) return '';
  return `${host}/${path.replace(/^\/+/, '').replace(/\/*(\.git)?\/*$/, '')}`.toLowerCase();
}
