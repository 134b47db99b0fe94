import { createHash } from 'node:crypto';
import { cpSync, existsSync, mkdirSync, readlinkSync, renameSync, rmSync } from 'node:fs';
import { homedir, hostname } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { readIfThere } from '../../../node/readIfThere';
import { replaceFileSync } from '../../../node/replaceFile';
import { settingAt } from '../../../shared/settings/keyPaths';
import { mergeWithDefaults } from '../../../shared/settings/plainObjects';
import { isSnap } from './machine';

const LOOPBACK_HOSTS = ['[*.]localhost', '127.0.0.1', '[::1]'];
const ALLOWED = Object.fromEntries(LOOPBACK_HOSTS.map((host) => [`${host},*`, { setting: 1 }]));
const EXCEPTIONS = ['profile', 'content_settings', 'exceptions'];

/** The profile folder that this browser can use on this computer: the wanted one wherever possible. */
export function usableProfile(program: string, wanted: string): string {
  return ownOfComputer(isSnap(program) ? insideSnap(program, wanted) : wanted);
}

/**
 * A window's page is a file, so the browser takes every page in a frame for one of another site and drops its cookies:
 * nobody could sign in to a server of this computer there. The browser must not run yet.
 */
export function allowLoopbackCookies(profileDir: string): void {
  const file = join(profileDir, 'Default', 'Preferences');
  try {
    const preferences = JSON.parse(readIfThere(file) ?? '{}');
    if (settingAt(preferences, ...EXCEPTIONS, 'legacy_cookie_access', '127.0.0.1,*')) return;
    const exceptions = { cookies: ALLOWED, legacy_cookie_access: ALLOWED };
    const added = { profile: { content_settings: { exceptions } } };
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    replaceFileSync(file, JSON.stringify(mergeWithDefaults(preferences, added)));
  } catch (error) {
    console.error(`[Browser] ${file} could not be changed:`, error);
  }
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
