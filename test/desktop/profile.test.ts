/*
 * Starts browsers on profiles in a temporary folder and checks that stored data lasts, whichever
 * folder the browser ends up using. `countStarts` does a full start, page load and quit, and the
 * number the page keeps in its local storage tells whether a profile was found again. Programs
 * named like a browser are put first on the path to play special installations.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import { allowLoopbackCookies } from '../../src/core/desktop/browser/profile';
import { createDesktop } from '../../src/core/desktop/desktop';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'profile-'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  // Retries help where a browser that is just ending still has files in the folder.
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** How often pages of this profile have been opened, as they themselves have stored it. */
async function countStarts(profileDir: string): Promise<unknown> {
  const page = join(folder, 'page.html');
  // Local storage holds text, which is why the counts are compared as `'1'` and `'2'`.
  const count =
    'localStorage.starts = 1 + Number(localStorage.starts ?? 0); tell("count", [localStorage.starts])';
  writeFileSync(page, `<!doctype html><script>${count}</script>`);
  const desktop = createDesktop();
  await desktop.start({ profileDir, className: 'Test', headless: true });
  const window = await desktop.open({ url: pathToFileURL(page).href, bridge: 'window.tell = port.tell' });
  const told = await new Promise((resolve) => window.listen('count', ([starts]) => resolve(starts)));
  // Quitting comes before returning, so the next call can start on the same profile.
  await desktop.quit();
  return told;
}

test('a profile that another computer has locked stays as it is, and its copy serves here', async () => {
  const profile = join(folder, 'browser');
  expect(await countStarts(profile)).toBe('1');
  const lock = join(profile, 'SingletonLock');
  symlinkSync('old-laptop-4711', lock);
  // A count of 2 means that the copy took over what the original held. The 3 after it means that
  // the copy itself is used again: a fresh one from the original would say 2 once more.
  expect(await countStarts(profile)).toBe('2');
  expect(await countStarts(profile)).toBe('3');
  expect(readlinkSync(lock)).toBe('old-laptop-4711');
});

test('leave to keep cookies is added once to what a profile holds', () => {
  const file = join(folder, 'Default', 'Preferences');
  mkdirSync(join(folder, 'Default'));
  const placement = { browser: { app_window_placement: { pelm: { left: 7 } } } };
  writeFileSync(file, JSON.stringify(placement));
  allowLoopbackCookies(folder);
  const preferences = JSON.parse(readFileSync(file, 'utf8'));
  expect(preferences).toMatchObject({ ...placement, profile: { content_settings: {} } });
  // The same content is written with other spacing, so a second call that rewrote the file would
  // show even if it changed no value.
  writeFileSync(file, JSON.stringify(preferences, null, 1));
  allowLoopbackCookies(folder);
  expect(readFileSync(file, 'utf8')).toBe(JSON.stringify(preferences, null, 1));
});

test('a browser from a snap keeps its profile where it may write', async () => {
  const programs = join(folder, 'bin');
  const snap = join(programs, 'snap');
  const hidden = join(folder, '.config');
  mkdirSync(programs);
  // Confined, in that it takes no profile in a hidden folder.
  writeFileSync(snap, `#!/bin/sh\ncase "$*" in */.config/*) exit 21;; esac\nexec '${findBrowser()}' "$@"\n`);
  chmodSync(snap, 0o755);
  symlinkSync(snap, join(programs, 'google-chrome-stable'));
  vi.stubEnv('PATH', `${programs}${delimiter}${process.env.PATH}`);
  vi.stubEnv('HOME', folder);
  // Both profiles begin at 1 and the first goes on to 2, so they get separate places that stay the
  // same between starts.
  expect(await countStarts(join(hidden, 'one'))).toBe('1');
  expect(await countStarts(join(hidden, 'other'))).toBe('1');
  expect(await countStarts(join(hidden, 'one'))).toBe('2');
});

test('a browser that cannot run here, as after a log-out, is not tried for long', async () => {
  const program = join(folder, 'google-chrome-stable');
  const starts = join(folder, 'starts');
  writeFileSync(program, `#!/bin/sh\necho started >> '${starts}'\nexit 1\n`);
  chmodSync(program, 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  const options = { profileDir: join(folder, 'browser'), className: 'Test' };
  await expect(createDesktop().start(options)).rejects.toThrow('did not start');
  // The script adds a line per start, so this allows exactly two attempts before giving up.
  expect(readFileSync(starts, 'utf8')).toBe('started\n'.repeat(2));
});
