import { existsSync } from 'node:fs';
import { basename } from 'node:path';

/** The shell that a terminal runs, and how it can be told to start something first. */
export interface LoginShell {
  path: string;
  /**
   * "posix" shells take the launch text themselves; "other" ones, such as fish, only start a script of it;
   * PowerShell gets it typed.
   */
  kind: 'posix' | 'other' | 'powershell';
}

const POSIX_SHELLS = ['sh', 'bash', 'zsh', 'dash', 'ksh', 'ash'];
const USUAL_SHELLS = ['/bin/zsh', '/bin/bash', '/bin/sh'];

/** The same for the shell of that name which reads what is typed; without a name it counts as the login shell. */
export function findTypedShell(name: string | undefined): LoginShell {
  return name === undefined || process.platform === 'win32' ? findLoginShell() : shellAt(name);
}

export function findLoginShell(env: NodeJS.ProcessEnv = process.env): LoginShell {
  if (process.platform === 'win32') return { path: 'powershell.exe', kind: 'powershell' };
  // A container may be told the shell of the computer around it, which it lacks.
  const isThere = (shell = '') => shell !== '' && (!shell.includes('/') || existsSync(shell));
  return shellAt([env.SHELL, ...USUAL_SHELLS].find(isThere) ?? '/bin/sh');
}

const shellAt = (path: string): LoginShell => ({
  path,
  kind: POSIX_SHELLS.includes(basename(path)) ? 'posix' : 'other',
});
