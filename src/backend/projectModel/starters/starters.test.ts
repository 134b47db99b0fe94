/*
 * Runs two starters with the real compiler and Python and checks the output that other programs
 * read. Each test gets folders of its own and is skipped where its tool is not found.
 */
import { spawnSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { whichSync } from '../../../node/process/which';
import { projectTree } from '../../paths/projectTree.fixture';
import { BSP_DTS_OVERLAY_DTS, BSP_DTS_VERIFY_PY, STARTER_MAIN_C } from './sources';

// All starters are built and run by bench/starters.mjs; here only what other programs read of them.

const run = (folder: string, program: string, ...args: string[]) =>
  spawnSync(program, args, { cwd: folder, encoding: 'utf8', timeout: 30_000 });

test.skipIf(!whichSync('cc'))(
  'a board program reports what it found, also elsewhere; needs a C compiler',
  () => {
    const folder = projectTree({ 'main.c': STARTER_MAIN_C });
    // The source is held to plain C11, and the warnings of -Wall fail the build. The record below
    // must state the same standard, 201112.
    expect(run(folder, 'cc', '-std=c11', '-Wall', '-Werror', 'main.c', '-o', 'main')).toMatchObject({
      status: 0,
    });
    const { status, stdout, stderr } = run(folder, './main');
    expect([status, stderr]).toEqual([0, '']);
    // The greeting comes first and the record second. Without a second line, parsing the empty
    // text fails the test.
    const [greeting, record = ''] = stdout.trimEnd().split('\n');
    expect(greeting).toMatch(/^Hello from phyBOARD-AM64x \[C11 zig-cc aarch64-linux-musl\]! Model=\S/);
    // The last two values depend on the machine, so only their types are checked.
    expect(JSON.parse(record.replace(/^IPC_LANG_VERIFY_JSON=/, ''))).toMatchObject({
      lang: 'c',
      standard: 201112,
      led_target: '0 255 80',
      remoteproc_count: expect.any(Number),
      safe_state_restored: expect.any(Boolean),
    });
    expect(run(folder, './main', '-v', '--restore-leds').stdout).toMatch(/^RESTORED_LEDS=\d+( \d+){4}\n$/);
  },
);

test.skipIf(!whichSync('python3'))('a script checks the sources before it writes; needs Python', () => {
  const source = 'dts/k3-am642-custom-overlay.dts';
  const files = { 'verify.py': BSP_DTS_VERIFY_PY, [source]: BSP_DTS_OVERLAY_DTS };
  expect(run(projectTree(files), 'python3', 'verify.py').stdout).toMatch(
    /^OK bsp_dts_overlay_verified=true artifact=target\/k3-am642-custom-overlay.dtbo\nNOTE .* placeholder/,
  );
  const broken = projectTree({ ...files, [source]: BSP_DTS_OVERLAY_DTS.replace('/plugin/;', '') });
  expect(run(broken, 'python3', 'verify.py').stderr).toContain('Missing /dts-v1/; or /plugin/; header');
  // No target folder may exist, which shows that the check came before the first write.
  expect(run(broken, 'ls').stdout).not.toContain('target');
});
