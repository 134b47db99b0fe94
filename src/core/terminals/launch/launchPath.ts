import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { TerminalPath } from './launchText';

export interface ToolFolders {
  userDataDir: string;
  /** Folders that hold the application's own packages. */
  appRoots: string[];
}

const USUAL_PATH = '/usr/bin:/bin:/usr/sbin:/sbin';

/** The PATH of a new terminal, before the companion tool's folder is put first. */
export function basePath(folders: ToolFolders, inherited = process.env.PATH): string {
  const home = homedir();
  const usual = [
    join(home, '.local', 'bin'),
    join(home, '.cargo', 'bin'),
    join(home, '.bun', 'bin'),
    '/opt/homebrew/bin',
    '/opt/homebrew/sbin',
    '/usr/local/bin',
  ];
  return joined([...ownFolders(folders), ...usual, ...(inherited || USUAL_PATH).split(delimiter)]);
}

export function terminalPath(folders: ToolFolders, companionDir: string, base: string): TerminalPath {
  return {
    first: [companionDir, ...ownFolders(folders)],
    all: joined([companionDir, ...base.split(delimiter)]).split(delimiter),
  };
}

function ownFolders({ userDataDir, appRoots }: ToolFolders): string[] {
  const tools = join(userDataDir, 'tools');
  return [...appRoots.map(programsOf), join(tools, 'bin'), programsOf(tools)];
}

/** The programs of the packages that npm has installed in a folder. */
const programsOf = (folder: string) => join(folder, 'node_modules', '.bin');
const joined = (folders: string[]) => [...new Set(folders)].join(delimiter);
