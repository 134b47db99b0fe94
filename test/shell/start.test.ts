/*
 * Runs the start script in a temporary checkout and reads from its output which steps it took:
 * handing over, building or opening. The test itself plays the running instance by claiming the
 * user-data folder, and collects the launches handed to it. Claiming and releasing in turn shows
 * the script both with and without an instance to hand over to.
 */
import { spawn } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { claimInstance } from '../../src/core/desktop/singleInstance';
import { repoRoot } from './application';

let folder: string;
let userData: string;

/** A checkout with an older build. Its application and bundler only say that they ran; its npm finds no registry. */
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'start-'));
  userData = join(folder, 'data');
  mkdirSync(userData);
  cpSync(join(repoRoot, 'scripts'), join(folder, 'scripts'), { recursive: true });
  // This must follow the copying of the scripts, which would otherwise put the real bundler back.
  put('scripts/bundles.mjs', "export const bundleAll = () => console.log('bundled');");
  put('package.json', '{ "type": "module" }');
  put('package-lock.json', '{ "packages": {} }');
  put('node_modules/.package-lock.json', '{ "packages": {} }');
  put('dist/core/main.js', "console.log('opened');");
  put(
    'dist/core/machine.js',
    'export const findBrowser = () => true, hasDisplay = findBrowser, canRead = findBrowser;',
  );
  put('npm.log', '');
  // Notes its first argument and fails, so `npm install` leaves the line `install` in the log and
  // installs nothing.
  put('bin/npm', `#!/bin/sh\necho "$1" >> '${folder}/npm.log'\nexit 1\n`, 0o755);
  // The link for `.bin` needs a real `node_modules` folder, which writing the lock file above has
  // made.
  for (const name of ['src', 'resources', 'node_modules/.bin']) {
    symlinkSync(join(repoRoot, name), join(folder, name));
  }
});
afterEach(() => rmSync(folder, { recursive: true }));

test('a launch goes to the running instance before anything is installed or built', async () => {
  const launches: string[][] = [];
  const first = await claimInstance(userData, []);
  first?.onLaunch((args) => launches.push(args));
  // The pattern allows a single line, so a build or an opened application would break it with
  // lines of its own.
  expect(await start('--one')).toMatch(/^Pelm has changed since it was built.*\n$/);
  await first?.release();

  // With the claim released there is nobody to hand over to, so the script builds and opens. That
  // build is also why the next launch is handed over without a word about changes.
  expect(await start()).toMatch(/Building …\nbundled\nopened\n$/);
  expect(readFileSync(join(folder, 'npm.log'), 'utf8')).not.toContain('install');

  const second = await claimInstance(userData, []);
  second?.onLaunch((args) => launches.push(args));
  expect(await start('--two')).toBe('');
  // The lock file now names a package that the installed one lacks, which counts as a change
  // although the build is recent.
  put('package-lock.json', '{ "packages": { "node_modules/new": { "version": "1.0.0" } } }');
  expect(await start('--three')).toMatch(/^Pelm has changed/);
  expect(launches).toEqual([['--one'], ['--two'], ['--three']]);
  await second?.release();
});

/**
 * Resolves with the whole output once stdout has closed. The folder's `bin` comes first in PATH,
 * so the script finds the npm written there.
 */
function start(...args: string[]): Promise<string> {
  const { stdout } = spawn(process.execPath, [join(folder, 'scripts/start.mjs'), ...args], {
    env: { ...process.env, PATH: `${folder}/bin:${process.env.PATH}`, KEST_TEST_USER_DATA: userData },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  return text(stdout);
}

function put(name: string, content: string, mode?: number): void {
  mkdirSync(dirname(join(folder, name)), { recursive: true });
  writeFileSync(join(folder, name), content, { mode });
}
