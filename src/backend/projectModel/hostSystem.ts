import { quotePosix } from '../../shared/shellQuoting';

/** How this computer names programs, and how a command that Pelm proposes is written for its shell. */
export interface HostSystem {
  /** What the name of a program that runs here ends in. */
  programSuffix: string;
  cCompiler: string;
  /** A name from the project's own files as one word of a command. */
  word(text: string): string;
  makeTargetFolder: string;
  /** Copies a file; the paths are words already. */
  copy(from: string, to: string): string;
  /** What stands before a command to set its environment. */
  environment(variables: Readonly<Record<string, string>>): string;
}

/** What every shell takes as it stands. */
export const PLAIN_WORD = /^[A-Za-z0-9._/-]+$/;
/** No shell takes this character: a command that holds it cannot be written. */
const UNWRITABLE = '\0';

export const posixSystem: HostSystem = {
  programSuffix: '',
  cCompiler: 'cc',
  word: (text) => (PLAIN_WORD.test(text) ? text : quotePosix(text)),
  makeTargetFolder: 'mkdir -p target',
  copy: (from, to) => `cp ${from} ${to}`,
  environment: (variables) =>
    Object.entries(variables)
      .map(([name, value]) => `${name}=${value.includes(' ') ? `"${value}"` : value} `)
      .join(''),
};

export const windowsSystem: HostSystem = {
  programSuffix: '.exe',
  // GCC has a "c++" there, but mostly no "cc".
  cCompiler: 'gcc',
  word: (text) => {
    if (PLAIN_WORD.test(text)) return text;
    // Inside double quotes the command interpreter still ends at these, or fills them in.
    return /["%\r\n]/.test(text) ? UNWRITABLE : `"${text}"`;
  },
  makeTargetFolder: '(if not exist target mkdir target)',
  copy: (from, to) => `copy /y ${from.replaceAll('/', '\\')} ${to.replaceAll('/', '\\')}`,
  environment: (variables) =>
    Object.entries(variables)
      .map(([name, value]) => `set "${name}=${value}" && `)
      .join(''),
};

export const hostSystem = process.platform === 'win32' ? windowsSystem : posixSystem;

/** The command, or none when a name in it cannot be written for the shell. */
export function writableCommand(command: string): string {
  return command.includes(UNWRITABLE) ? '' : command;
}
