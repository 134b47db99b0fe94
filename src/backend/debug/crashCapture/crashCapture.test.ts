/*
 * Checks the ways a crash gets its frames: from a second run with the shim loaded, from shim lines
 * in a program's output, and from a report of macOS. The first test compiles and crashes a real C
 * program, so it needs `cc` and a lookup tool for symbols. The others feed made-up text or files
 * to the readers, which makes their limits and fallbacks checkable on other systems too.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectTree } from '../../paths/projectTree.fixture';
import { _parse_macos_ips_json_text, _read_recent_macos_ips_crash_report } from './macCrashReport';
import { readShimLines, SHIM_LIBRARY } from './shimLines';
import { _run_native_crash_shim_probe } from './shimProbe';

const PROGRAM = `
void write_nowhere(void) { *(volatile int *)0 = 1; }
int main(int argc, char **argv) { if (argc > 1) write_nowhere(); return 0; }`;

// The second name holds blanks. On Linux the probe then gives the loader a relative path, because
// the loader would split an absolute one there.
test.each(['plain', 'My Project 工具'])('the probe names the function that crashed in %s', async (name) => {
  const folder = projectTree({ 'main.c': PROGRAM }, name);
  execFileSync('cc', ['-g', 'main.c', '-o', 'app'], { cwd: folder });
  const probe = (args: string[], project = folder) =>
    _run_native_crash_shim_probe(join(folder, 'app'), project, args);
  // Both probes use the same file names in one runtime folder, so this also checks that they take
  // turns.
  const [crashed, passed] = await Promise.all([probe(['crash']), probe([])]);
  expect(crashed.signal_reason).toMatch(/^SIGSEGV at address /);
  expect(crashed.frames?.[0]).toMatch(/^#0 0x\w+ write_nowhere .*main\.c:2.* \[app\]$/);
  expect(crashed.frames?.join()).not.toContain(SHIM_LIBRARY);
  expect(passed).toEqual({});
  expect(readdirSync(join(folder, '.agents/runtime'))).toEqual([]);
  // The program lies outside this second project, so the probe answers nothing without running it.
  expect(await probe(['crash'], projectTree({}))).toEqual({});
});

test("of other frames the first six are taken, of the project's own all, and none twice", async () => {
  const line = (mod: string, sym: string) => `[KEST_FRAME] idx=1 pc=0x1 mod=${mod} sym=${sym}`;
  // `_sigtramp` is dropped before counting, so of the eight letters `a` to `f` fill the six
  // places.
  const foreign = ['_sigtramp', ...'abcdefgh'].map((sym) => line('/lib/c.so', sym));
  // The crash line is cut off: its marker is enough for frames to be read, but the reason stays
  // null. The second `main` has the module and symbol of the first and is skipped.
  const output = ['[KEST_CRASH] cut', ...foreign, ...['main', 'main'].map((sym) => line('/my app/x', sym))];
  expect(await readShimLines(output.join('\n'), '/my app')).toMatchObject({
    signal_reason: null,
    frames: [...[...'abcdef'].map((sym, index) => `#${index} 0x1 ${sym} [c.so]`), '#6 0x1 main [x]'],
  });
});

const report = (type: string) => {
  const frames = [{ imageIndex: 0, symbol: 'main', sourceFile: 'main.c', sourceLine: 12 }];
  // Thread 7 does not exist, so the first thread is taken. Its 41 frames are more than the reader
  // keeps, and image 9 is not in the list, which gives "unknown".
  return `{"name": "demo"}\n${JSON.stringify({
    exception: { type, signal: 'SIGSEGV' },
    faultingThread: 7,
    threads: [{ frames: [...frames, ...Array(40).fill({ imageIndex: 9, imageOffset: 4096 })] }, {}],
    usedImages: [{ path: '/x/demo' }],
  })}`;
};

test("a report of macOS gives its thread's first frames", async () => {
  const { frames, ...summary } = await _parse_macos_ips_json_text(report('EXC_BAD_ACCESS'));
  expect(summary).toMatchObject({ signal: 'SIGSEGV', signal_reason: 'EXC_BAD_ACCESS (SIGSEGV)' });
  expect(frames?.slice(0, 2)).toEqual(['#0 main (main.c:12) [demo]', '#1 +0x1000 [unknown]']);
  expect(frames).toHaveLength(16);
  // After the head only blank lines follow, so there is no record to parse.
  expect(await _parse_macos_ips_json_text('{}\n\n')).toEqual({});
});

test('the newest report about the program is read, unless it is older than the run', async () => {
  const now = 1_800_000_000;
  const ages = { 'demo.ips': 3, 'demo-2.ips': 2, 'demo2-1.ips': 0 };
  // Each report carries its own file name as the exception type, so the reason tells which file
  // was read.
  const folder = projectTree(Object.fromEntries(Object.keys(ages).map((name) => [name, report(name)])));
  for (const [name, age] of Object.entries(ages)) utimesSync(join(folder, name), now, now - age);
  const reason = async (since: number) =>
    (await _read_recent_macos_ips_crash_report('/x/demo', since, [folder])).signal_reason;
  // The same time in seconds and in milliseconds finds the same report. With `now + 2` the three
  // seconds of slack reach back to `now - 1`, and the newest matching report is two seconds old.
  // The report of `demo2` is newer still, but belongs to another program.
  expect(await Promise.all([now, now * 1000, now + 2].map(reason))).toEqual([
    'demo-2.ips (SIGSEGV)',
    'demo-2.ips (SIGSEGV)',
    undefined,
  ]);
});
