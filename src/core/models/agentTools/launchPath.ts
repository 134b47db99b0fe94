import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';

export interface ToolFolders {
  userDataDir: string;
  /** It holds the application's own packages, whose programs must not hide the user's. */
  appRoot: string;
}

/** The folders that every terminal finds programs in. */
export interface TerminalPath {
  /** The application's, which stay first whatever start-up files do. */
  own: string[];
  /** The user's, in the order that they have where the application was started. */
  users: string[];
}

const USUAL_PATH = '/usr/bin:/bin:/usr/sbin:/sbin';

/** Where agents and their versions are looked for. */
export function basePath(folders: ToolFolders, inherited = process.env.PATH): string {
  return joined([
    ...ownFolders(folders),
    ...usualFolders(),
    ...usersFolders(folders, inherited || USUAL_PATH),
  ]);
}

/** Where installers put programs, which the PATH of a program started from the desktop often lacks. */
function usualFolders(): string[] {
  const inHome = (...folders: string[]) => folders.map((folder) => join(homedir(), folder));
  return process.platform === 'win32'
    ? inHome('.local/bin', 'AppData/Roaming/npm', '.cargo/bin', '.bun/bin')
    : [
        ...inHome('.local/bin', '.cargo/bin', '.bun/bin'),
        '/opt/homebrew/bin',
        '/opt/homebrew/sbin',
        '/usr/local/bin',
      ];
}

/** The inherited PATH without what `npm start` puts before it: the programs of every folder up to the root. */
export function usersFolders({ appRoot }: Pick<ToolFolders, 'appRoot'>, inherited: string): string[] {
  const folders = inherited.split(delimiter);
  const lastOfNpm = folders.findLastIndex((folder) => folder.endsWith('node-gyp-bin'));
  const above = upToRoot(appRoot).map(programsOf);
  const isNpms = (folder: string, index: number) =>
    index <= lastOfNpm && (above.includes(folder) || folder.endsWith('node-gyp-bin'));
  return folders.filter((folder, index) => !isNpms(folder, index) && folder !== programsOf(appRoot));
}

/**
 * The PATH of a new terminal finds what the one finds in which the application was started. The usual folders that are
 * missing there come last, written so that start-up files still miss them and put them where they belong.
 */
export function terminalPath(
  folders: ToolFolders,
  companionDir: string,
  inherited = process.env.PATH,
): TerminalPath {
  const users = usersFolders(folders, inherited || USUAL_PATH);
  const missing = usualFolders().filter((folder) => !users.includes(folder));
  return {
    own: [companionDir, ...ownFolders(folders)],
    users: [...new Set([...users, ...missing.map((folder) => join(folder, '/'))])],
  };
}

function ownFolders({ userDataDir }: ToolFolders): string[] {
  const { bundled, managed } = kestTools(userDataDir);
  return [bundled, managed];
}

/** The application's tools folder, and where in it the commands are. */
export interface KestTools {
  folder: string;
  /** Of what came with the application. */
  bundled: string;
  /** Of what was installed there for the user. */
  managed: string;
}

export function kestTools(userDataDir: string): KestTools {
  const folder = join(userDataDir, 'tools');
  return { folder, bundled: join(folder, 'bin'), managed: programsOf(folder) };
}

/** The programs of the packages that npm has installed in a folder. */
const programsOf = (folder: string) => join(folder, 'node_modules', '.bin');
const upToRoot = (folder: string): string[] =>
  dirname(folder) === folder ? [folder] : [folder, ...upToRoot(dirname(folder))];
const joined = (folders: string[]) => [...new Set(folders)].join(delimiter);
