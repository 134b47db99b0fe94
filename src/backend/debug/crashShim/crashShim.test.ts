/*
 * Builds the shim as a library, loads it into a small C program through the loader's variable, and
 * reads what it writes to the standard error. The program is run once for each way to end: a bad
 * write, an abort, endless recursion and a normal return. Both builds must succeed before the
 * first run.
 */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { whichSync } from '../../../node/process/which';
import { projectTree } from '../../paths/projectTree.fixture';
import { NATIVE_CRASH_SHIM_C } from './crashShim';

/**
 * The first letter of the argument picks the ending. In `never_return` the array uses up the stack
 * quickly, and the addition after the call keeps the recursion from becoming a loop.
 */
const PROGRAM = `
#include <stdio.h>
#include <stdlib.h>
void write_nowhere(void) { *(volatile int *)0 = 1; }
int never_return(int depth) { volatile char room[4096]; room[0] = 1; return never_return(depth + 1) + room[0]; }
int main(int argc, char **argv) {
  if (argc == 1) return 7;
  if (argv[1][0] == 'a') abort();
  if (argv[1][0] == 'r') return never_return(0);
  write_nowhere();
}
`;

const canBuild = ['linux', 'darwin'].includes(process.platform) && whichSync('cc') !== undefined;

test.skipIf(!canBuild)('a crashing program tells where it crashed; needs a C compiler', () => {
  const folder = projectTree({ 'shim.c': NATIVE_CRASH_SHIM_C, 'program.c': PROGRAM });
  const compile = (...args: string[]) => {
    const { status, stderr } = spawnSync('cc', args, { cwd: folder, encoding: 'utf8', timeout: 60_000 });
    // Together with `-Wall` this makes any compiler warning about the shim fail the test.
    expect(stderr).toBe('');
    expect(status).toBe(0);
  };
  const library = process.platform === 'darwin' ? 'shim.dylib' : 'shim.so';
  compile('-shared', '-fPIC', '-Wall', '-o', library, 'shim.c', ...(library === 'shim.so' ? ['-ldl'] : []));
  // `-rdynamic` exports the program's functions, so that their names can be found while it runs.
  compile('-O0', '-rdynamic', '-o', 'program', 'program.c');

  const loader = process.platform === 'darwin' ? 'DYLD_INSERT_LIBRARIES' : 'LD_PRELOAD';
  const run = (...args: string[]) =>
    spawnSync(join(folder, 'program'), args, {
      env: { [loader]: join(folder, library) },
      encoding: 'utf8',
      timeout: 60_000,
    });

  const fault = run('write');
  // This is 128 + 11. For a process ended by a signal `spawnSync` gives a null status, so the
  // number shows that the program exited with this code.
  expect(fault.status).toBe(139);
  const [crash, first, ...frames] = fault.stderr.trim().split('\n');
  // The C libraries print a null pointer differently.
  const nowhere = process.platform === 'darwin' ? '0x0' : '\\(nil\\)';
  expect(crash).toMatch(new RegExp(`^\\[KEST_CRASH\\] sig=11 addr=${nowhere} pc=0x[0-9a-f]+$`));
  // The innermost frame must be the failing function itself, with no frame of the signal handling
  // before it.
  expect(first).toMatch(
    /^\[KEST_FRAME\] idx=0 pc=0x[0-9a-f]+ base=0x[0-9a-f]+ mod=\S+\/program sym=write_nowhere$/,
  );
  expect(frames.some((line) => /idx=\d+ .*\/program sym=main$/.test(line))).toBe(true);

  expect(run('abort')).toMatchObject({
    status: 134,
    stderr: expect.stringMatching(/^\[KEST_CRASH\] sig=6 /),
  });
  // With the stack used up, a handler can run only on a stack of its own.
  expect(run('recursion')).toMatchObject({
    status: 139,
    stderr: expect.stringMatching(/^\[KEST_CRASH\] sig=11 .*\n.* sym=never_return\n/),
  });
  // Without a crash the shim must stay silent and leave the exit status alone.
  expect(run()).toMatchObject({ status: 7, stderr: '' });
});
