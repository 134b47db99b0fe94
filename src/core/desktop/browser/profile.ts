import { createHash } from 'node:crypto';
import { cpSync, existsSync, readlinkSync, renameSync, rmSync } from 'node:fs';
import { homedir, hostname } from 'node:os';
import { basename, join } from 'node:path';
import { isSnap } from './machine';

/** The profile folder that this browser can use on this computer: the wanted one wherever possible. */
export function usableProfile(program: string, wanted: string): string {
  return ownOfComputer(isSnap(program) ? insideSnap(program, wanted) : wanted);
}

/** A snap may neither use hidden folders of the home nor see the common one for temporary files. */
function insideSnap(program: string, wanted: string): string {
  const digest = createHash('sha256').update(wanted).digest('hex').slice(0, 12);
  return join(homedir(), 'snap', basename(program), 'common', `pelm-${digest}`);
}

/**
 * The browser asks, in a window that nobody can read, whether it may take a profile that another computer has locked.
 * That one may be at work there, or it may be this one under the name that it had before a power cut. A copy serves
 * both, and from then on it is this computer's.
 */
function ownOfComputer(profile: string): string {
  const own = `${profile}-${hostname()}`;
  if (existsSync(own)) return own;
  const holder = lockHolder(profile);
  if (holder === undefined || holder === hostname()) return profile;
  const copy = `${own}.copy`;
  try {
    rmSync(copy, { recursive: true, force: true });
    cpSync(profile, copy, { recursive: true, filter: (path) => !NOT_COPIED.test(basename(path)) });
    renameSync(copy, own);
  } catch (error) {
    // The other browser may be changing it just now. The window comes without what its page has stored.
    console.error(`[Browser] ${profile} could not be copied:`, error);
  }
  return own;
}

/** The lock is a link to a name that is no file: the computer's and the process's. */
function lockHolder(profile: string): string | undefined {
  try {
    return readlinkSync(join(profile, 'SingletonLock')).replace(/-\d+$/, '');
  } catch {
    return undefined;
  }
}

const NOT_COPIED = /^Singleton|Cache$/;
