import { tmpdir } from 'node:os';
import { defaultExclude, defineConfig } from 'vitest/config';
import { parseCLI } from 'vitest/node';
import { whyNoDesk } from './scripts/boxTools.mjs';
import { vitePageScripts } from './scripts/pageScripts.mjs';
import { deskPool } from './test/board/box/deskPool.ts';
import { pathWithoutAgents } from './test/standins/searchPath.ts';

const WITH_BOARD = 'test/**/*.box.test.ts';
/** The application finds the agents that a test brings, and none of those who runs the tests. */
const env = { PATH: pathWithoutAgents(process.env.PATH) };
const setupFiles = ['test/support/endAtFirstFailure.ts'];
/** Whoever names files gets them, and their failure. */
const namesFiles = () => parseCLI(['vitest', ...process.argv.slice(2)]).filter.length > 0;
const besideBoard =
  whyNoDesk() && !namesFiles() ? { runner: 'test/board/box/withoutDesk.ts' } : { pool: deskPool };

// Where a group may write new files, ssh refuses its configuration.
process.umask(0o022);

export default defineConfig({
  plugins: [vitePageScripts],
  test: {
    // Tests wait for what happens, never for a time; the limits only end what will not happen any more.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000, interval: 20 } },
    silent: 'passed-only',
    // The same shell and language for everyone, also where none is set.
    // Git finds no repository in which the temporary folder may lie.
    env: { SHELL: '/bin/bash', LANG: 'C.UTF-8', GIT_CEILING_DIRECTORIES: tmpdir() },
    projects: [
      {
        extends: true,
        test: {
          name: 'code',
          include: ['src/**/*.test.{ts,tsx}'],
          // Git knows nobody's name, as on a new machine.
          env: { GIT_CONFIG_GLOBAL: '/dev/null' },
        },
      },
      {
        extends: true,
        test: {
          name: 'windows',
          env,
          setupFiles,
          include: ['test/**/*.test.ts'],
          exclude: [...defaultExclude, WITH_BOARD],
        },
      },
      { extends: true, test: { name: 'board', env, setupFiles, include: [WITH_BOARD], ...besideBoard } },
    ],
  },
});
