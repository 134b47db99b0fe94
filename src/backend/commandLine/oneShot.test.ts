/*
 * Runs the built backend as a child process and checks its one-shot commands by standard output,
 * exit status and the files they leave. One build and one folder serve all the tests, so those
 * that create a project use different names, and "gone" must never be created.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BackendProgram, buildBackendProgram } from './backendProgram.fixture';

let program: BackendProgram;
beforeAll(async () => {
  program = await buildBackendProgram();
});
afterAll(() => program.remove());

/** Runs a command to its end. Without a PATH it finds no tools that it could install others with. */
async function run(args: string[], environment: Record<string, string> = {}) {
  const child = program.start(args, { PATH: '', ...environment });
  if (!child.stdout) throw new Error('The command has no output.');
  // Both waits begin together: a child that fills its output pipe while nobody reads would never
  // exit, and an exit that comes before the listener would be missed.
  const [output, [status]] = await Promise.all([text(child.stdout), once(child, 'exit')]);
  return { output, status };
}

test('a desktop project is named after its folder and never gets the skill of a board', async () => {
  const { output, status } = await run(['--create-desktop', 'panel', '--lang=c']);
  const path = join(program.folder, 'panel');
  // Parsing the whole output also proves that the command prints nothing besides its JSON.
  expect([status, JSON.parse(output)]).toMatchObject([
    0,
    { name: 'panel', path, lang: 'c', skip_skill: true },
  ]);
  expect(existsSync(join(path, 'src/main.c'))).toBe(true);
  expect(existsSync(join(path, '.agents/skills'))).toBe(false);
});

// In the second row deploy wins although inspect comes first, because the command table sets the
// order. In the third, the empty value of "--deploy=" counts as not given, so diagnose runs.
test.each([
  [['--inspect', 'gone'], /"Directory not found: \S*gone\./],
  [['--inspect', '.', '--deploy', 'gone'], /"Project directory not found: \S*gone"/],
  [['--deploy=', '--diagnose', 'gone'], /"Project directory not found: \S*gone"/],
])('%j fails with 1 and says why', async (args, reason) => {
  const { output, status } = await run(args);
  expect(status).toBe(1);
  expect(output).toMatch(reason);
});

test('the set-up report tells what was put where, and ends with 1 while the board is not ready', async () => {
  const { output, status } = await run(['--init', 'fresh', '--lang', 'go']);
  expect(status).toBe(1);
  expect(output).toContain(`   • Target Dir: ${join(program.folder, 'fresh')}\n   • Injected  : .agents/`);
  // Without the m flag, ^ matches only at the very start, so nothing may be printed before the
  // heading.
  expect(output).toMatch(/^=== One-Click Project Setup \(phyBOARD-AM64x ALPHA\) ===\n1\. .* : FAIL\n/);
  expect(existsSync(join(program.folder, 'fresh/go.mod'))).toBe(true);
});

test('help says what there is and does nothing else; a program that only loads the code runs nothing', async () => {
  const { output, status } = await run(['--serve', '--help']);
  expect(status).toBe(0);
  // The filter removes well-formed option lines: two spaces, a dash, 24 more characters, then a
  // capital letter. An option whose description starts in another column would remain and fail the
  // test.
  expect(output.split('\n').filter((line) => !/^ {2}-.{24}[A-Z]/.test(line))).toEqual([
    'Usage: setup_project [options]',
    '',
  ]);
  expect(await run(['--help'], { KEST_SKIP_CLI_AUTORUN: '1' })).toEqual({ output: '', status: 0 });
});
