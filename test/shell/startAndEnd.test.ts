/*
 * Covers the life of the built application from launch to the last process: a second launch that
 * joins the first, a killed core, and a user-data folder that cannot be made. The checks read the
 * exit status, the files in the temporary home and the process list. Since `launch` returns as
 * soon as the process is spawned, each test then waits for a page or an exit.
 */
import { once } from 'node:events';
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Application, readProcess, repoRoot } from './application';

const ownTools = join(repoRoot, 'node_modules/.bin');
let application: Application;
beforeEach(() => {
  // As `npm start` has it.
  application = new Application({ PATH: `${ownTools}:/npm/node-gyp-bin:${process.env.PATH}` });
});
afterEach(() => application.dispose());

it('opens a second window for a second launch, and ends when both are closed', async () => {
  const core = await application.launch();
  const arm = await application.page('kest-arm');
  // The second process only hands its launch over, so it exits with 0 while its window opens in
  // the first one.
  const [status] = await once(await application.launch('--kest-desktop'), 'exit');
  const desktop = await application.page('kest-desktop');
  expect(status).toBe(0);
  expect(await desktop.evaluate('codingArea.getWindowPersona()')).toBe('kest-desktop');
  expect(await desktop.evaluate('codingArea.getAppAboutInfo().then(Object.values)')).not.toContain('unknown');

  // What it starts, and so builds, programs and gates, finds none of the tools that it was built with.
  const started = application.processes().filter((pid) => pid !== core.pid);
  // Entries in `environ` are divided by NUL, so `\0PATH=/usr/bin:/bin\0` gives `/usr/bin:/bin`. A
  // process that has gone gives undefined, which `join` turns into nothing.
  const searchPaths = started.map((pid) => /\0PATH=([^\0]*)/.exec(readProcess(pid, 'environ'))?.[1]);
  // Shows that search paths were read at all; the check after it would also pass on an empty text.
  expect(searchPaths.join()).toContain('/bin');
  expect(searchPaths.join()).not.toContain(ownTools);

  const exited = once(core, 'exit');
  await Promise.all([arm.close(), desktop.close()]);
  expect(await exited).toEqual([0, null]);
  await application.ended();
  // Nothing of the user's own was touched, nor of the program.
  expect(existsSync(join(application.home, '.config', 'Pelm'))).toBe(false);
  expect(existsSync(join(application.userData, 'quick-actions.json'))).toBe(true);
});

it('leaves nothing behind when the core is killed', async () => {
  const core = await application.launch();
  await application.page('kest-arm');
  core.kill('SIGKILL');
  await application.ended();
});

it('does not start on the user’s own data when the folder for tests cannot be had', async () => {
  // A file now stands where the folder should be, so the folder cannot be created.
  writeFileSync(application.userData, 'a file');
  const core = await application.launch();
  // `close` comes after the output streams have ended, unlike `exit`, so the complaints are
  // complete when they are checked.
  expect(await once(core, 'close')).toEqual([1, null]);
  expect(application.complaints).toContain(application.userData);
  expect(readdirSync(application.home)).toEqual(['data']);
});
