/*
 * Tests building a project and running the result, mostly with real shells and the host's C
 * compiler. A stand-alone world with its own folder is made before each test and removed
 * afterwards. The board is played by a fake `ssh` at the front of PATH that runs commands on this
 * computer. The one-click tests write a manifest, register the project and call the build with
 * services that record failures and ended targets instead of acting on them.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { StudioProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { absentBoard, connectedBoard } from '../../board/link/connectedBoard.fixture';
import type { FailureRecord } from '../../host/debugRuntime';
import { formatOfHeader } from '../../process/fileFormat';
import { answerRefusals } from '../../refusal';
import { createProjectsWorld, type ProjectsWorld } from '../projectServices.fixture';
import { changeStudioState } from '../projectStore';
import { runDirectlyOnBoard } from './boardRun';
import { type BuildServices, build_and_deploy_studio_project } from './buildDeploy';
import { buildForBoard } from './buildSteps';

let world: ProjectsWorld;
let failures: FailureRecord[];
/** The targets whose programs made room for a build. */
let ended: string[];
/**
 * Read before any test changes it, so that the fake commands of one test are not found by the
 * next.
 */
const { PATH } = process.env;
beforeEach(() => {
  world = createProjectsWorld();
  failures = [];
  ended = [];
});
afterEach(() => {
  process.env.PATH = PATH;
  world.remove();
});

/** A board that is this computer: what reaches it through ssh runs on after the connection ends. */
function connectBoard() {
  const ssh = join(world.folder, 'bin', 'ssh');
  mkdirSync(join(world.folder, 'bin'));
  // The loop leaves the last argument, the remote command, in `$command`. Descriptor 3 keeps
  // stdin, because a shell gives background commands an empty one. `setsid` puts the command into
  // a session of its own, so ending `ssh` does not end it, and `wait` passes on its exit code.
  writeFileSync(
    ssh,
    '#!/bin/sh\nfor command; do :; done\nexec 3<&0\nsetsid sh -c "$command" <&3 &\nwait $!\n',
  );
  chmodSync(ssh, 0o755);
  // The folder comes first in PATH, so later fakes written into it, such as `sha256sum`, hide the
  // real commands as well.
  process.env.PATH = `${join(world.folder, 'bin')}:${PATH}`;
  return boardLink(true);
}

/**
 * Only `discover` is replaced. Deploying stays that of the absent board, even where the board says
 * that it is connected.
 */
const boardLink = (connected: boolean) => ({
  ...absentBoard,
  discover: async () =>
    connected ? connectedBoard('board') : absentBoard.discover({ selfHealing: true, fast: false }),
});

/**
 * The apostrophe in the path breaks any shell command that does not quote it.
 */
const script = (text: string) => {
  const content = Buffer.from(`#!/bin/sh\n${text}\n`);
  return { content, path: join(world.folder, "it's/app"), restoresLeds: false };
};

describe('a program on the board', () => {
  test('runs from the path it was given; its proof of the hardware is no output', async () => {
    connectBoard();
    const proof = 'echo \'IPC_LANG_VERIFY_JSON={"lang":"c"}\'';
    // The script prints its first argument, so the flag for restoring LEDs shows up in stdout. The
    // proof line must be missing there and come back parsed instead.
    const run = await runDirectlyOnBoard('board', {
      ...script(`echo $1; ${proof}; exit 3`),
      restoresLeds: true,
    });
    expect(run).toMatchObject({
      exit_code: 3,
      stdout: '--restore-leds',
      hardware_verification: { lang: 'c' },
    });
    // The staged file is moved to its final path before the run, not copied.
    expect(existsSync(join(world.folder, "it's/app.staging"))).toBe(false);
  });

  test('is refused and removed when it arrives changed', async () => {
    connectBoard();
    // The board finds this `sha256sum` first and reports "other" as its digest, which cannot equal
    // the host's.
    writeFileSync(join(world.folder, 'bin', 'sha256sum'), '#!/bin/sh\necho other\n', { mode: 0o755 });
    const answer = answerRefusals(() => runDirectlyOnBoard('board', script('true')));
    expect(String(((await answer) as { error: unknown }).error)).toMatch(
      /SHA-256 mismatch: host=\w+, target=other/,
    );
    expect(existsSync(join(world.folder, "it's/app.staging"))).toBe(false);
  });

  test('is stopped there when it runs too long, and restores its outputs', async () => {
    connectBoard();
    const source = join(world.folder, 'led.c');
    const running = join(world.folder, 'running');
    const restored = join(world.folder, 'restored');
    // The handler is installed before the `running` file is written. Once that file exists,
    // SIGTERM is sure to reach the handler, which writes `restored`.
    writeFileSync(
      source,
      `#include <signal.h>\n#include <stdio.h>\n#include <stdlib.h>\n#include <unistd.h>
       void end(int s) { fclose(fopen("${restored}", "w")); exit(0); }
       int main() { signal(SIGTERM, end); fclose(fopen("${running}", "w")); for (;;) pause(); }`,
    );
    execFileSync('cc', [source, '-o', join(world.folder, 'led')]);
    const content = readFileSync(join(world.folder, 'led'));
    // Only the global timers are faked, so the limit of 600 seconds passes at once. The polling
    // below uses the wait from `node:timers/promises` and has to go on in real time.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const run = runDirectlyOnBoard('board', { ...script(''), content, seconds: 600 });
    while (!existsSync(running)) await wait(20);
    vi.advanceTimersByTime(600_000);
    // Real timers must be back before the result is awaited, because stopping the program on the
    // board takes real time.
    vi.useRealTimers();
    expect(await run).toMatchObject({
      exit_code: 124,
      stderr: expect.stringContaining('was stopped on the board. With "mode": "service"'),
    });
    expect(existsSync(restored)).toBe(true);
  });
});

test('a new project in C is built for the board with what its compiler takes by itself', async () => {
  connectBoard();
  // This `zig` drops its first three arguments and hands the rest to the host's compiler.
  writeFileSync(join(world.folder, 'bin/zig'), '#!/bin/sh\nshift 3\nexec cc "$@"\n', { mode: 0o755 });
  const folder = join(world.folder, 'app');
  for (const name of ['src', 'target']) mkdirSync(join(folder, name), { recursive: true });
  // `M_PI` is no part of ISO C: glibc hides it under a strict option such as `-std=c11`, and the
  // build would then fail.
  writeFileSync(join(folder, 'src/main.c'), '#include <math.h>\nint main(void) { return M_PI < 3; }\n');
  expect(await buildForBoard(folder, 'c')).toMatchObject({ rc: 0 });
});

describe('one-click build', () => {
  // Registers one imported project and builds it. Without a `board` argument the board is offline.
  // It can be called repeatedly in a test: the folder is reused, manifest and project list are
  // written anew.
  const build = async (
    project: Partial<StudioProject>,
    target: JsonObject | string,
    body: JsonObject = {},
    board = boardLink(false),
  ) => {
    const path = join(world.folder, 'app');
    mkdirSync(path, { recursive: true });
    // A string is written as it stands, which allows a broken manifest; an object becomes the only
    // target, with the id "app" unless it brings its own.
    const manifest =
      typeof target === 'string' ? target : JSON.stringify({ targets: [{ id: 'app', ...target }] });
    writeFileSync(join(path, 'ipc-deploy.json'), manifest);
    await changeStudioState((state) => {
      state.projects = [{ id: 'app', name: 'App', path, imported_existing: true, ...project }];
    });
    const services: BuildServices = {
      ...world.services,
      board,
      makeRoomForBuild: async (_, targetId) => void ended.push(targetId),
      debug: {
        ...world.services.debug,
        writeFailure: async (_, failure) => void failures.push(failure),
        // The started program seems to run on: it has a pid and no exit code.
        startLogged: async () => ({ pid: 1, exitCode: () => null }),
        endProgram: async () => {},
        appLogTail: async () => 'ready',
        exitSignal: (code) => (code === -11 ? 'SIGSEGV' : undefined),
      },
    };
    // Refusals come back as an answer with `error`, so tests compare them like any other result.
    return answerRefusals<object>(() => build_and_deploy_studio_project({ id: 'app', ...body }, services));
  };
  const DESKTOP = {
    target_profile: 'desktop.host-os.native',
    project_type: 'desktop-app',
    abi: 'host-native',
  };
  // The body stands in single quotes and so must not contain one. The space in "out/a b" checks
  // that the artifact's path survives as one word.
  const compile = (body: string) => `printf '%s' '${body}' > a.c && cc a.c -o "out/a b"`;
  const HERE = { cwd: '.', host_artifact: 'out/a b' };

  test('builds with the manifest and runs a desktop program', async () => {
    const target = {
      ...HERE,
      build_cmd: `mkdir -p out && ${compile('#include <stdio.h>\nint main(){puts("hi");}')}`,
    };
    expect(await build(DESKTOP, target)).toMatchObject({
      ok: true,
      build_deploy: { ok: true, desktop_executed: true, binary_name: 'a b', stdout: 'hi', exit_code: 0 },
    });
    // Room was made once, for the target of the manifest. This has to be checked before the second
    // build adds its entry.
    expect(ended).toEqual(['app']);
    expect(await build(DESKTOP, target, { deploy: false })).toMatchObject({
      build_deploy: { ok: true, deployed: false, note: expect.stringContaining('verified') },
    });
  });

  test('a project that is taken off the list while it is built is not run: nobody could end it', async () => {
    // The build makes `out` and then waits for the file `go`, which lets the test act while it is
    // surely running.
    const build_cmd = `mkdir -p out && until [ -e go ]; do sleep 0.02; done && ${compile('int main(){}')}`;
    const building = build(DESKTOP, { ...HERE, build_cmd });
    // Taking the project off the list any earlier could mean that it is not found at all, which
    // would test something else.
    await expect.poll(() => existsSync(join(world.folder, 'app/out'))).toBe(true);
    await changeStudioState((state) => {
      state.projects = [];
    });
    writeFileSync(join(world.folder, 'app/go'), '');
    expect(await building).toMatchObject({ ok: false });
  });

  test('a desktop project is never built for the board, and a program for another machine is not started', async () => {
    expect(String(Object(await build(DESKTOP, HERE, { target_id: 'typo' })).error)).toContain(
      "no target 'typo'",
    );
    const header = Buffer.alloc(64);
    header.write('\x7fELF\x02\x01\x01', 'latin1');
    header.writeUInt16LE(2, 16);
    // The machine is the one this computer is not: 0x3e on arm64, otherwise 0xb7, which the table
    // at the end of this file reads as ARM aarch64.
    header.writeUInt16LE(process.arch === 'arm64' ? 0x3e : 0xb7, 18);
    // It is executable, so missing permission cannot be the reason that it is not started.
    writeFileSync(join(world.folder, 'app/foreign'), header, { mode: 0o755 });
    expect(await build(DESKTOP, { build_cmd: 'true', host_artifact: 'foreign' })).toMatchObject({
      build_deploy: { ok: true, desktop_executed: false, note: expect.stringContaining('It was not run') },
    });
  });

  // The last two rows differ only in the printed "vite build", which is enough to change what the
  // answer says was built.
  test.each([
    ['main.py', '', '(main.py, '],
    ['dist/index.html', '', '(index.html, '],
    ['index.js', 'node --check /dev/null && ', '(index.js, '],
    ['index.js', 'node --check /dev/null && echo vite build && ', 'Built App. '],
  ])('a build of %s says what was built, and where the program is started', async (file, check, built) => {
    const target = { build_cmd: `${check}mkdir -p dist && echo > ${file}`, host_artifact: file };
    // The answer is searched as JSON, hence the escaped quotes around "Start" below.
    const told = async (body: JsonObject) => JSON.stringify(await build(DESKTOP, target, body));
    expect(await told({})).toContain(built);
    expect(await told({})).toContain('It was not run: \\"Start\\" in the run tab does that.');
    expect(await told({ deploy: false })).toContain('Built & verified');
  });

  test('of a program that writes without end only the last lines are told', async () => {
    const source = '#include <stdio.h>\nint main(){for(;;)puts("Your guess?");}';
    const answer = await build(DESKTOP, { ...HERE, build_cmd: `mkdir -p out && ${compile(source)}` });
    // The pattern asks for at least nine characters, line breaks included, so an empty output
    // would fail; the length checked next is the upper bound.
    expect(answer).toMatchObject({ ok: false, build_deploy: { stdout: expect.stringMatching(/^.{9,}$/s) } });
    expect(JSON.stringify(answer).length).toBeLessThan(20_000);
  });

  test('a crash is told with its signal and kept for the agents', async () => {
    const target = {
      ...HERE,
      build_cmd: `mkdir -p out && ${compile('int main(){*(volatile int*)0=1;}')}`,
    };
    // A program ended by a signal has the negative signal number as its exit code: SIGSEGV is 11,
    // so -11.
    expect(await build(DESKTOP, target)).toMatchObject({
      ok: false,
      build_deploy: { ok: false, exit_code: -11, signal: 'SIGSEGV' },
    });
    expect(failures).toMatchObject([{ stage: 'runtime', exit_code: -11, signal: 'SIGSEGV' }]);
  });

  // The second command puts the compiler's message on stdout and only an npm notice on stderr. The
  // error has to be the same in both cases.
  test.each(['echo "a.c:1: error" >&2; exit 2', 'echo "a.c:1: error"; echo "npm notice run cc" >&2; exit 2'])(
    'a failed build answers what the compiler said: %s',
    async (build_cmd) => {
      const answer = await build({}, { ...HERE, build_cmd });
      expect(answer).toMatchObject({ ok: false, stage: 'build', exit_code: 2, error: 'a.c:1: error' });
      expect(failures).toMatchObject([
        { stage: 'build', exit_code: 2, command: expect.stringContaining('exit 2') },
      ]);
    },
  );

  test('a build that may not end by itself says what to change', async () => {
    const answer = await build({}, { ...HERE, build_cmd: 'echo "Timeout after 90s" >&2; exit 124' });
    // The tool's own message stays in front and the advice about `build_cmd` follows as a new
    // sentence.
    expect(JSON.stringify(answer)).toContain(
      '"Timeout after 90s. Where `build_cmd` in ipc-deploy.json starts',
    );
  });

  test('a good build that leaves no artifact is told so, whatever it printed', async () => {
    // The build ends with 0, yet the answer is not ok. The warning stays in `stderr` and is not
    // taken for the cause.
    expect(await build({}, { ...HERE, build_cmd: 'echo done; echo "a warning" >&2' })).toMatchObject({
      ok: false,
      exit_code: 0,
      error: expect.stringContaining("out/a b' not found"),
      stderr: 'a warning',
    });
  });

  const PAGE = { lang: 'ts-react-web', host_artifact: 'dist/index.html' };
  const SERVICE = { lang: 'ts-node-api', host_artifact: 'dist/index.js' };
  // The good rows have a start script that starts the program directly. In the others the script
  // builds first, the manifest has its own `run_cmd`, or the language is a command-line one; there
  // the missing file remains a failure.
  test.each<[JsonObject, scripts: Record<string, string>, isGood: boolean]>([
    [PAGE, { start: 'next start' }, true],
    [PAGE, { start: 'tsc && serve dist' }, false],
    [{ ...PAGE, run_cmd: 'node server.mjs', host_artifact: 'dist/app.html' }, {}, false],
    [SERVICE, { start: 'nest start' }, true],
    [{ ...SERVICE, host_artifact: 'main.js' }, { start: 'node dist/index.js' }, true],
    [SERVICE, { start: 'npm run build && node .', build: 'tsc' }, false],
    [{ ...SERVICE, run_cmd: 'node dist' }, { start: 'nest start' }, false],
    [{ ...SERVICE, lang: 'ts-node-cli' }, { start: 'nest start' }, false],
  ])('%j with %j builds well without the file that it promises: %s', async (target, scripts, ok) => {
    mkdirSync(join(world.folder, 'app'));
    // `main` names the promised file in the row with "main.js", although its start script runs
    // another one.
    const main = target.host_artifact === 'main.js' ? 'main.js' : 'dist/index.js';
    writeFileSync(join(world.folder, 'app/package.json'), JSON.stringify({ main, scripts }));
    const answer = await build(DESKTOP, { ...target, build_cmd: 'echo done' });
    expect(answer).toMatchObject(ok ? { build_deploy: { ok, deployed: false, stdout: 'done' } } : { ok });
    // A build that counts as good must not leave a failure record behind.
    expect(failures).toHaveLength(ok ? 0 : 1);
  });

  // The first manifest is broken by its trailing comma. The last row builds a program of this
  // computer for a project that is not a desktop one.
  test.each<[string, JsonObject | string, string]>([
    ['a manifest that cannot be read', '{"targets": [],}', 'is not valid JSON'],
    ['an artifact outside the project', { build_cmd: 'true', host_artifact: '../x' }, 'Unsafe host_artifact'],
    ['no build command', { host_artifact: 'x' }, 'Configure build_cmd'],
    [
      'a program for this computer on a board',
      { build_cmd: 'cp /bin/true t', host_artifact: 't' },
      'Architecture mismatch',
    ],
  ])('refuses %s', async (_, target, error) => {
    expect(JSON.stringify(await build({}, target))).toContain(error);
  });

  // Makes a bare header of 64 bytes that passes the format check as a board program but holds no
  // code. It lies beside the project folder, hence "../arm" in the build command.
  const buildsBoardProgram = () => {
    const arm = Buffer.alloc(64);
    arm.write('\x7fELF\x02\x01\x01', 'latin1');
    arm.writeUInt16LE(2, 16);
    arm.writeUInt16LE(0xb7, 18);
    writeFileSync(join(world.folder, 'arm'), arm);
    return { build_cmd: 'cp ../arm t', host_artifact: 't' };
  };

  test('a service that could not be deployed is not said to run', async () => {
    // The board is found, but the deployment is the absent board's, so the text about a running
    // service must not appear in stdout.
    const answer = await build({}, { ...buildsBoardProgram(), mode: 'service' }, {}, connectBoard());
    expect(answer).toMatchObject({ build_deploy: { ok: false, deployed: false, stdout: '' } });
  });

  test('a board program goes only to an absolute path', async () => {
    const target = { ...buildsBoardProgram(), target_bin_path: 'bin/app' };
    // Offline the path is not used and the build is good; the same manifest is refused once a
    // board is connected.
    expect(await build({}, target)).toMatchObject({ ok: true, build_deploy: { ok: true, deployed: false } });
    expect(JSON.stringify(await build({}, target, {}, connectBoard()))).toContain(
      "Unsafe target_bin_path 'bin/app'",
    );
  });
});

test.each([
  [[0x7f, 0x45, 0x4c, 0x46, 2, 1], 0xb7, 'ELF 64-bit, ARM aarch64'],
  [[0x7f, 0x45, 0x4c, 0x46, 1, 1], 0x28, 'ELF 32-bit, ARM'],
  [[0x4d, 0x5a], 0, 'PE32 executable, for MS Windows'],
  [[0xcf, 0xfa, 0xed, 0xfe], 0, 'Mach-O 64-bit executable'],
  [[0x23, 0x21], 0, 'data'],
])('a header %j is told apart without the program "file"', (start, machine, format) => {
  const header = Buffer.alloc(64);
  header.set(start);
  // The machine number at offset 18 tells the two ELF rows apart together with the fifth byte, 2
  // for 64-bit and 1 for 32-bit. The remaining rows are known by their first bytes.
  header.writeUInt16LE(machine, 18);
  expect(formatOfHeader(header)).toBe(format);
});
