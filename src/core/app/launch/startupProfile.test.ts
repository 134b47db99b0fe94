/*
 * Checks which user-data folder and backend each kind of launch gets, how folders below the shared
 * temporary folder are claimed, and when the first-run setup is held back. Every profile is worked
 * out from facts given in the test, with a fresh temporary folder standing for the shared one, so
 * the real environment and arguments play no part.
 */
import { existsSync, lstatSync, mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { type LaunchFacts, resolveStartupProfile, shouldSuppressStartupOnboarding } from './startupProfile';
import { createUserDataFolder } from './userData';

let tmpDir: string;
beforeEach(() => {
  tmpDir = mkdtempSync(join(tmpdir(), 'profile-test-'));
});
afterEach(() => rmSync(tmpDir, { recursive: true }));

/**
 * Starts from a plain development launch; each test names only the facts in which its launch
 * differs.
 */
const profileOf = (facts: Partial<LaunchFacts>) =>
  resolveStartupProfile({ isPackaged: false, repoRoot: '/checkout', env: {}, argv: [], tmpDir, ...facts });

const inspector = ['--remote-debugging-port=9222'];

describe('which launches keep off the user’s data, and which have a backend of their own', () => {
  it.each([
    ['ordinary', { isPackaged: true }, '', true],
    ['development', {}, '', false],
    ['inspector', { argv: inspector }, 'kest-inspector-profile', true],
    [
      'inspector with a backend port',
      { argv: inspector, env: { KEST_BACKEND_PORT: '9000' } },
      'kest-inspector',
      false,
    ],
    ['test', { argv: inspector, env: { KEST_TEST_USER_DATA: '/data/test' } }, '/data/test', true],
    ['whole-new', { argv: [...inspector, '--whole-new'] }, 'kest-whole-new-profile', true],
  ])('%s', (_kind, facts, folder, isolated) => {
    const profile = profileOf(facts);
    expect(profile.resolvedUserDataPath).toContain(folder);
    // Every string contains the empty one, so the line above proves nothing for launches that keep
    // the default folder; this one does.
    expect(profile.resolvedUserDataPath === '').toBe(folder === '');
    expect(profile.isolateBackend).toBe(isolated);
  });

  it('gives an inspector the same folder again and a whole-new launch another one', () => {
    // The inspector's folder name is built from the checkout's path and the port, so it repeats. A
    // whole-new name joins the time with random bytes, so two launches within one millisecond
    // still differ.
    const folders = (argv: string[]) => [1, 2].map(() => profileOf({ argv }).resolvedUserDataPath);
    const [first, second] = folders(inspector);
    expect(first).toBe(second);
    expect(first).toMatch(/-port-9222$/);
    expect(new Set(folders(['--whole-new'])).size).toBe(2);
  });
});

describe('folders below the shared temporary folder', () => {
  const wholeNew = () => profileOf({ argv: ['--whole-new'] });

  it('are for this user alone', () => {
    // The upper folder is already there with wider rights, and creating it again would not change
    // them; it has to be narrowed to 0700 explicitly.
    mkdirSync(join(tmpDir, 'kest-whole-new-profile'), { mode: 0o777 });
    const folder = createUserDataFolder(wholeNew(), '/default');
    expect([folder, dirname(folder)].map((path) => lstatSync(path).mode & 0o777)).toEqual([0o700, 0o700]);
  });

  it('are refused when somebody has put a link there', () => {
    const elsewhere = join(tmpDir, 'elsewhere');
    mkdirSync(elsewhere);
    symlinkSync(elsewhere, join(tmpDir, 'kest-whole-new-profile'));
    // Kept in a variable because each whole-new profile names another folder, and the last check
    // must look for the very one that was refused.
    const profile = wholeNew();
    expect(() => createUserDataFolder(profile, '/default')).toThrow('symbolic link');
    // This path leads through the link, so it also shows that nothing was created in the folder
    // behind it.
    expect(existsSync(profile.wholeNewUserDataPath)).toBe(false);
  });
});

it.each([
  [true, { KEST_TEST_USER_DATA: '/data' }, false],
  [true, { KEST_SKIP_ONBOARDING: '1' }, true],
  [false, { KEST_TEST_USER_DATA: '/data' }, true],
  [false, { KEST_TEST_USER_DATA: '/data', KEST_FORCE_ONBOARDING: '1' }, false],
  [true, { KEST_WHOLE_NEW: '1', KEST_SKIP_ONBOARDING: '1' }, false],
])('packaged: %s, with %j the first-run setup stays shut: %s', (isPackaged, env, isShut) => {
  const facts = { isPackaged, env };
  // The rows follow the order of the rules: a whole-new or forced launch shows the setup even when
  // a skip is asked for, then the skip counts, and a test folder shuts it only in a development
  // run.
  expect(shouldSuppressStartupOnboarding({ ...facts, profile: profileOf(facts) })).toBe(isShut);
});
