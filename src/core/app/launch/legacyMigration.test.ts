/*
 * Runs the migration on real folders below a fresh temporary home, where the old folders Kest and
 * Varnet lie beside the new one. Each file is filled with its own relative path unless a test
 * gives other text, so a copy's content tells which folder it came from.
 */
import {
  chmodSync,
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it, type TestContext } from 'vitest';
import { migrateLegacyVarnetUserData } from './legacyMigration';

let home: string;
let target: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'migration-test-'));
  target = join(home, 'Pelm');
});
afterEach(() => rmSync(home, { recursive: true }));

const log: string[] = [];
/**
 * Reads the target at the time of the call, so a test can point it at another folder first. The
 * log is shared by all tests and not emptied between them.
 */
const migrate = () => migrateLegacyVarnetUserData(target, (line) => log.push(line));
const put = (path: string, text = path) => {
  mkdirSync(dirname(join(home, path)), { recursive: true });
  writeFileSync(join(home, path), text);
};
const read = (path: string) => readFileSync(join(target, path), 'utf8');

/** Root can read everything. Some builds of Node.js refuse to become anybody else. */
function asOrdinaryUser<T>(work: () => Promise<T>, { skip }: TestContext): Promise<T> {
  // The home is handed over as well, because mkdtemp opens it to its owner alone and the target
  // has to be created in it. The former user comes back once the work has settled, so that the
  // cleanup runs as root again.
  if (process.getuid?.() !== 0) return work();
  const nobody = 65534;
  chownSync(home, nobody, nobody);
  try {
    process.seteuid?.(nobody);
  } catch (error) {
    skip(String(error));
  }
  return work().finally(() => process.seteuid?.(0));
}

it('takes over the first folder that holds anything, without links and with secrets kept private', async () => {
  // An empty Kest comes first in the list of former names but holds nothing to copy, so the search
  // must go on to Varnet.
  mkdirSync(join(home, 'Kest'));
  put('Varnet/settings.json');
  put('Varnet/provider-keys.env');
  put('Varnet/pi-agent/deep/auth.json');
  put('Varnet/other.txt');
  symlinkSync(join(home, 'Varnet/other.txt'), join(home, 'Varnet/pi-agent/link'));

  expect(await migrate()).toEqual({
    migrated: true,
    entries: ['settings.json', 'provider-keys.env', 'pi-agent'],
  });
  expect(read('pi-agent/deep/auth.json')).toBe('Varnet/pi-agent/deep/auth.json');
  expect(statSync(join(target, 'provider-keys.env')).mode & 0o777).toBe(0o600);
  expect(
    ['other.txt', 'pi-agent/link', '.migrating'].filter((name) => existsSync(join(target, name))),
  ).toEqual([]);

  // The settings.json that was copied marks the target as in use, so a file the user deletes later
  // does not come back.
  rmSync(join(target, 'provider-keys.env'));
  expect(await migrate()).toEqual({ migrated: false, entries: [] });
});

it('goes on after an interruption and overwrites nothing', async () => {
  put('Kest/settings.json');
  put('Kest/provider-keys.env');
  put('Kest/backend/studio-state.json');
  put('Pelm/settings.json', 'mine');
  // The mark names the folder to resume from and is read before the check for a folder in use;
  // without it, the settings.json here would end the migration.
  put('Pelm/.migrating', 'Kest');
  expect((await migrate()).entries).toEqual(['provider-keys.env', 'backend']);
  expect(read('settings.json')).toBe('mine');
  expect(existsSync(join(target, '.migrating'))).toBe(false);
});

it('tries again at the next start when something could not be written', async () => {
  put('Kest/settings.json');
  put('Kest/backend/studio-state.json');
  put('Pelm/backend', 'in the way');
  // A file stands where the backend folder must go, so this run stops after settings.json and
  // leaves its mark. The second run therefore reports only backend.
  await migrate();
  rmSync(join(target, 'backend'));
  expect((await migrate()).entries).toEqual(['backend']);
  expect(read('backend/studio-state.json')).toBe('Kest/backend/studio-state.json');
});

it('leaves out what cannot be read', async (context) => {
  put('Kest/settings.json');
  put('Kest/quick-actions.json');
  chmodSync(join(home, 'Kest/settings.json'), 0);
  const { entries } = await asOrdinaryUser(migrate, context);
  expect(entries).toEqual(['quick-actions.json']);
  expect(log.at(-1)).toContain('settings.json');
});

it('leaves folders of other names alone', async () => {
  target = join(home, 'Other');
  put('Kest/settings.json');
  expect((await migrate()).migrated).toBe(false);
});
