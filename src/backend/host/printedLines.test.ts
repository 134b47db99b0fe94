/*
 * Compiles and runs a real C program to show that printingLines saves its output from a crash, and
 * that it preloads nothing where the program's loader differs from Node's. The first test needs
 * `cc` on the path.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { runCommand } from '../../node/process/runCommand';
import { backendState } from '../context';
import { projectTree } from '../paths/projectTree.fixture';
import { loaderOf } from '../process/fileFormat';
import { printingLines } from './printedLines';

/**
 * Standard output into a pipe is held in a buffer, which the write to address 0 would lose.
 * `volatile` keeps the compiler from dropping that write.
 */
const CRASH = `
#include <stdio.h>
int main(void) { printf("Adding up the cart\\n"); fprintf(stderr, "no cart\\n"); *(volatile int *)0 = 1; }`;
const BUILDS = [
  { options: [], own: {} },
  // The sanitizer minds what is loaded before it, unless its options say otherwise.
  { options: ['-fsanitize=address'], own: { ASAN_OPTIONS: 'color=never' } },
];

const onLinux = test.skipIf(process.platform !== 'linux');

onLinux('a program in C has printed its lines before it crashes, apart from its errors', async () => {
  const folder = projectTree({ 'main.c': CRASH });
  // This must come before the first call of printingLines, which puts its link there and remembers
  // the result for the whole process.
  backendState.DATA_DIR = join(folder, 'data');
  const program = join(folder, 'app');
  for (const { options, own } of BUILDS) {
    execFileSync('cc', [...options, 'main.c', '-o', program], { cwd: folder });
    const env = await printingLines({ ...process.env, ...own }, 'c', program);
    const { stdout, stderr } = await runCommand([program], { env });
    expect({ options, stdout }).toEqual({ options, stdout: 'Adding up the cart' });
    // Anything printed ahead of `no cart`, such as a complaint about the preloaded library, fails
    // here.
    expect(stderr).toMatch(/^(no cart|$)/);
  }
});

onLinux('nothing is loaded before a program for another C library, which would not start', async () => {
  const program = join(projectTree({}), 'app');
  // In latin1 a byte is one character, so the header survives being read, changed and written
  // back.
  const start = readFileSync(process.execPath).toString('latin1', 0, 4096);
  const loader = (await loaderOf(process.execPath)) ?? '';
  writeFileSync(program, start.replace(loader, 'ld-other.so.1'), 'latin1');
  expect(await printingLines({}, 'cpp', program)).toEqual({ _STDBUF_O: 'L', STDBUF1: 'L' });
});
