import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs';
import { createServer } from 'node:net';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { needNamespaces } from '../../../test/support/namespaces';
import { runCommand } from '../../node/process/runCommand';
import { whichSync } from '../../node/process/which';
import type { GateIsolationMode, GateSpec } from '../../shared/autopilot/gates';
import { TestRepository } from '../git/testRepository';
import { type GateBatchOptions, runOrderedGates } from './runOrderedGates';
import { computeWorktreeSnapshot } from './snapshot/liveSnapshot';
import { materializeReadOnlySnapshot } from './snapshot/readOnlyCopy';
import { shellGate } from './testGate';

// The system's word for the home folder, which a variable doesn't change.
vi.mock('node:os', async (importOriginal) => {
  const os = await importOriginal<typeof import('node:os')>();
  return { ...os, userInfo: () => ({ ...os.userInfo(), homedir: os.homedir() }) };
});

let project: TestRepository;
let tempDir = '';
const at = (path: string) => join(project.root, path);

beforeEach(async () => {
  project = await TestRepository.create();
  tempDir = '';
  vi.stubEnv('HOME', at('../home'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  project.remove();
});

async function run(mode: GateIsolationMode, gates: GateSpec[], more: Partial<GateBatchOptions> = {}) {
  if (mode === 'linux_bwrap') needNamespaces();
  const materialized = await materializeReadOnlySnapshot(project.root, gates, mode);
  ({ tempDir } = materialized);
  const batch = { batchId: 'batch', planVersion: 1, requireOsSandbox: false };
  try {
    return await runOrderedGates({ ...batch, gates, lockedIsolationMode: mode, materialized, ...more });
  } finally {
    await materialized.cleanup();
    expect(existsSync(dirname(tempDir))).toBe(false);
  }
}

function install(path: string, script: string): void {
  project.write(path, script);
  chmodSync(at(path), 0o755);
}

const processes = async () => (await runCommand(['ps', 'axww', '-o', 'command='])).stdout;

test.each([
  ['a? b c', 'b c a', true],
  ['a? b! c', 'b', false],
  ['a?! b? c', 'c a b', true],
  ['a?', 'a', false],
])('of the gates %s (? optional, ! failing) run: %s', async (plan, order, allRequiredPassed) => {
  const gates = plan
    .split(' ')
    .map((word) =>
      shellGate(String(!word.includes('!')), { id: word.charAt(0), required: !word.includes('?') }),
    );
  const result = await run('linux_bwrap', gates);
  expect(result.records.map(({ gateId }) => gateId).join(' ')).toBe(order);
  expect(result).toMatchObject({ allRequiredPassed, completionTier: 'sandbox_verified' });
});

test('a required gate that has checked nothing is known, however much is printed after it', async () => {
  project.write('Makefile', 'all:\n\t$(MAKE) -C sub\n\t$(MAKE) check\n\tseq 9999\ncheck lint:\n\tfalse\n');
  project.write('sub/Makefile', 'all:\n');
  project.write('tsconfig.json', '{ "files": [], "references": [{ "path": "./app" }] }');
  install('../bin/tsc', '#!/bin/sh');
  vi.stubEnv('PATH', `${at('../bin')}:${process.env.PATH}`);
  for (const path of ['check/a', 'lint/a', 'test/a']) project.write(path, '');
  const test = 'echo ok 1 works';
  const gates = [
    ...['make', 'make test', 'cd sub && make', `make test; ${test}`].map((script) => shellGate(script)),
    shellGate('make lint', { required: false }),
    shellGate('printf "\\033[2m Tests \\033[22m 2 skipped (2)"; seq 9999 >&2', { label: 'unit' }),
    { ...shellGate(''), label: 'types', executable: 'tsc', argv: ['--noEmit'] },
  ];
  const { idle, records } = await run('linux_bwrap', gates);
  expect(records.map(({ passed }) => passed)).toEqual(gates.map(() => true));
  expect(idle).toEqual({
    targets: ['check', 'test', 'all', 'test'],
    untested: ['unit'],
    sourceless: ['types'],
  });
});

test('beside tests that ran, make may have had nothing to do, unless a folder has hidden a target from it', async () => {
  project.write('.gitignore', 'node_modules');
  project.write(
    'Makefile',
    'unit:\n\techo ok 1 works\nlib.js node_modules:\n\tfalse\ndocs: lib.js\nall:\n\t$(MAKE) unit\n\t$(MAKE) -C api test',
  );
  project.write('api/Makefile', 'test:\n\tfalse');
  for (const path of ['lib.js', 'docs/a', 'api/test/a', 'node_modules/a/index.js']) project.write(path, '');
  const gates = ['make unit lib.js node_modules docs', 'make all'].map((script) => shellGate(script));
  const { idle, allRequiredPassed } = await run('linux_bwrap', gates);
  expect([allRequiredPassed, idle.targets]).toEqual([true, ['test']]);
});

test('the strict setting, a lost sandbox and one that does not come up block the batch', async () => {
  const gates = [shellGate('true'), shellGate('true')];
  let asked = 0;
  expect(await run('host_env_only', gates, { requireOsSandbox: () => ++asked > 2 })).toMatchObject({
    records: [{ passed: true }],
    sandboxBlocked: { strictBlocked: true },
  });
  const lost = await run('linux_bwrap', gates, { probeIsolationMode: () => 'host_env_only' });
  expect(lost.sandboxBlocked?.reason).toContain('Refusing silent downgrade');
  install('../bin/bwrap', '#!/bin/sh\necho "bwrap: No permissions" >&2; exit 1');
  vi.stubEnv('PATH', `${at('../bin')}:${process.env.PATH}`);
  expect(await run('linux_bwrap', gates)).toMatchObject({
    records: [],
    sandboxBlocked: { reason: 'bwrap: No permissions', strictBlocked: false },
  });
});

test('the end of a long output is kept, cut between characters', async () => {
  const { records } = await run('host_env_only', [
    shellGate(`yes 語 | head -n 9000 | tr -d '\\n'; printf end`),
  ]);
  expect(records[0]?.outputExcerpt).toBe(`${'語'.repeat(2729)}end`);
});

test("no colour's code is quoted, wherever the output is cut", async () => {
  const gates = ['', '1234'].map((end) =>
    shellGate(`yes "$(printf '\\033[31m語\\033[39m')" | head -n 9000 | tr -d '\\n'; printf '${end}'`),
  );
  const { records } = await run('host_env_only', gates);
  for (const { outputExcerpt } of records) expect(outputExcerpt).toMatch(/^語+\d*$/);
});

test('a link does not take a gate out of the copy', async () => {
  symlinkSync(project.root, at('live'));
  await expect(run('host_env_only', [shellGate('true', { cwdRel: 'live' })])).rejects.toThrow('escapes');
});

describe.each(['linux_bwrap', 'host_env_only'] as const)('under %s', (mode) => {
  test('scripts may write to their outputs by name', async () => {
    const script = 'set -e; echo a > /dev/stderr; echo b | tee /dev/stderr; sort -o /dev/stdout readme';
    const { records } = await run(mode, [shellGate(script)]);
    expect(records[0]?.outputExcerpt.split('\n').sort()).toEqual(['a', 'b', 'b', 'first']);
  });

  test('tests find the browsers that the user has installed for them', async () => {
    vi.stubEnv('XDG_CACHE_HOME', '');
    const browsers = {
      'ms-playwright/chromium-1/chrome/name': '$PLAYWRIGHT_BROWSERS_PATH/chromium-1/chrome/name',
      'Cypress/1/Cypress/name': '$CYPRESS_CACHE_FOLDER/1/Cypress/name',
      'puppeteer/chrome/1/name': '~/.cache/puppeteer/chrome/1/name',
    };
    for (const path of Object.keys(browsers)) project.write(`../home/.cache/${path}`, `${path} `);
    const gate = shellGate(`cat ${Object.values(browsers).join(' ')}`);
    const { records } = await run(mode, [gate, gate]);
    const found = Object.keys(browsers).join(' ');
    expect(records.map(({ outputExcerpt }) => outputExcerpt)).toEqual([found, found]);
  });

  test("a project's own settings for Puppeteer count, and the user's browsers stay as they are", async () => {
    project.write('.gitignore', '.cache');
    project.write('.cache/puppeteer/chrome/2/name', 'own');
    project.write('../home/.cache/puppeteer/chrome/.metadata', 'first');
    const browsers = '~/.cache/puppeteer/chrome';
    const install = `cat ${browsers}/.metadata && echo new | tee ${browsers}/.metadata ${browsers}/2`;
    const gate = shellGate(`printf "$PUPPETEER_CACHE_DIR"; cat .cache/puppeteer/chrome/2/name; ${install}`);
    const { records } = await run(mode, [gate]);
    expect(records[0]?.outputExcerpt).toBe('ownfirstnew');
    expect(readdirSync(at('../home/.cache/puppeteer/chrome'))).toEqual(['.metadata']);
    expect(readFileSync(at('../home/.cache/puppeteer/chrome/.metadata'), 'utf8')).toBe('first');
  });

  test('a mistyped program or folder is a failed gate', async () => {
    const gates = [{ executable: 'no-such-tool' }, { cwdRel: 'nowhere' }];
    const { records } = await run(
      mode,
      gates.map((gate) => shellGate('true', { ...gate, required: false })),
    );
    const outputExcerpt = expect.stringMatching(/^Failed to launch gate executable "/);
    expect(records).toMatchObject(gates.map(() => ({ passed: false, outputExcerpt })));
  });

  test('what a passing gate leaves behind is ended, in a session of its own too', async () => {
    const mark = randomUUID();
    const server = `sh -c 'trap "" TERM; echo >> ~/up; while :; do sleep 1; done' ${mark} &`;
    const script = `: > ~/up; ${server} setsid ${server} until [ $(wc -l < ~/up) = 2 ]; do sleep 0.02; done`;
    expect((await run(mode, [shellGate(script)])).allRequiredPassed).toBe(true);
    expect(await processes()).not.toContain(mark);
  });

  test('an abort ends a gate that ignores SIGTERM, and starts no other', async () => {
    // Nobody would hear it from the run, which is not awaited at first.
    if (mode === 'linux_bwrap') needNamespaces();
    const mark = randomUUID();
    const abort = new AbortController();
    const deaf = shellGate(`trap "" TERM; touch ~/up; while :; do sleep 1; done # ${mark}`, {
      required: false,
    });
    const running = run(mode, [deaf, deaf], { signal: abort.signal });
    await expect.poll(() => tempDir && existsSync(join(tempDir, 'up'))).toBe(true);
    abort.abort();
    expect(await running).toMatchObject({
      aborted: true,
      records: [{ passed: false, snapshotValid: false }],
    });
    expect(await processes()).not.toContain(mark);
  });
});

test('dependencies, tools in the home folder and package caches are there', async () => {
  project.write('.gitignore', 'node_modules');
  project.write('packages/own/name', 'own');
  project.write('packages/own/package.json', '{}');
  project.write('packages/own/node_modules/inner/name', 'inner');
  project.write('node_modules/other/name', 'other');
  symlinkSync('../packages/own', at('node_modules/own'));
  project.write('../home/.cargo/registry/name', 'crate');
  project.write('../home/.m2/repository/name', 'jar');
  project.write('../home/.nvm/v1/lib/name', 'library');
  const names = [
    `${at('../home/.m2/repository')}/name`,
    `${at('../home/.nvm/v1/lib')}/name`,
    'node_modules/*/name',
    'packages/own/node_modules/*/name',
    `${at('node_modules/other')}/name`,
  ];
  install('../home/.nvm/v1/bin/tool', `#!/bin/sh\ncat ${names.join(' ')} ~/.cargo/registry/name`);
  vi.stubEnv('PATH', `${at('../home/.nvm/v1/bin')}:${process.env.PATH}`);
  vi.stubEnv('CARGO_HOME', '');
  const spoiler = shellGate('mv ~/.cargo ~/moved && ln -s /nowhere ~/.cargo');
  project.write('Makefile', 'check:\n\t@tool');
  const direct = shellGate('', { executable: 'tool' });
  const { records } = await run('linux_bwrap', [
    spoiler,
    direct,
    { ...direct, executable: 'make', argv: ['check'] },
  ]);
  expect(records.slice(1).map(({ outputExcerpt }) => outputExcerpt)).toEqual([
    'jarlibraryotherowninnerothercrate',
    'jarlibraryotherowninnerothercrate',
  ]);
});

test('a script finds the tool that it calls, and any program the package manager and Chrome, wherever they are', async () => {
  const folders = [at('../home/.local/bin'), at('../home/.npm-global/bin')];
  install('../home/.local/bin/uv', '#!/bin/sh\necho tested');
  install('../home/.npm-global/bin/pnpm', '#!/bin/sh\necho built');
  vi.stubEnv('PATH', [...folders, process.env.PATH].join(':'));
  install('tools/ci', '#!/usr/bin/env bash\nif ! uv; then exit 1; fi');
  install('../home/apps/chrome/google-chrome', '#!/bin/sh\necho drawn');
  symlinkSync('../../apps/chrome/google-chrome', at('../home/.local/bin/google-chrome'));
  project.write(
    'build.js',
    `for (const name of ['pnpm', 'google-chrome']) require('node:child_process').execSync(name, { stdio: 'inherit' })`,
  );
  const { records } = await run('linux_bwrap', [
    shellGate('', { executable: 'tools/ci', argv: [] }),
    shellGate('', { executable: 'node', argv: ['build.js'] }),
  ]);
  expect(records.map(({ outputExcerpt }) => outputExcerpt)).toEqual(['tested', 'built\ndrawn']);
});

test.each([
  ['node_modules', '../main/node_modules', 'a', true],
  ['node_modules', '../cache/shop', '.package-lock.json', true],
  ['.venv', '../home/.virtualenvs/shop', 'pyvenv.cfg', true],
  ['vendor', '../main/vendor', 'autoload.php', true],
  ['api/venv', '../main/api/venv', 'pyvenv.cfg', true],
  ['api/venv', '../home/.ssh', 'id_rsa', false],
  ['node_modules', '../home/.ssh', 'id_rsa', false],
  ['.venv', '../home/.ssh', 'id_rsa', false],
  ['.venv/bin/python', '../home/work/other/bin/run', '../../secret', false],
])('with %s as a link to %s, %s can be read: %s', async (link, target, file, isOpen) => {
  if (link.endsWith('python')) install(target, '#!/bin/sh');
  project.write(join(target, file), 'content');
  project.write('.gitignore', 'node_modules/\n.venv/\nvenv/\nvendor/');
  project.write('api/requirements.txt', '');
  mkdirSync(dirname(at(link)), { recursive: true });
  symlinkSync(at(target), at(link));
  const gate = shellGate(`cat ${link}/${file}; cat ${at(join(target, file))}`);
  const { records } = await run('linux_bwrap', [gate]);
  expect(records[0]?.outputExcerpt.match(/content/g) ?? []).toHaveLength(isOpen ? 2 : 0);
});

test('a tool that the repository brings as a link opens nothing of the host', async () => {
  install('../home/work/other/bin/run', '#!/bin/sh\necho secret');
  mkdirSync(at('back/.venv/bin'), { recursive: true });
  symlinkSync(at('../home/work/other/bin/run'), at('back/.venv/bin/tool'));
  const gate = shellGate('', { executable: 'tool', argv: [], cwdRel: 'back' });
  const { records } = await run('linux_bwrap', [gate]);
  expect(records[0]?.outputExcerpt).toContain('Failed to launch');
});

test('cloned dependencies are frozen, and stand in for the live ones at their path too', async () => {
  // Few disks can clone; to everything else a plain copy looks the same.
  install('../bin/cp', `#!/bin/sh\n/bin/cp -a "$3" "$4" && echo later > "$3/a"`);
  vi.stubEnv('PATH', `${at('../bin')}:${process.env.PATH}`);
  project.write('.gitignore', 'node_modules\n!/fixture/node_modules');
  project.write('../main/node_modules/a', 'first');
  symlinkSync('../main/node_modules', at('node_modules'));
  for (const member of ['web', 'fixture']) {
    project.write(`${member}/package.json`, '{}');
    project.write(`${member}/node_modules/a`, member);
  }
  const live = await computeWorktreeSnapshot(project.root, { includeFrozenDependencyDigest: true });
  const gate = shellGate(`cat node_modules/a ${at('../main/node_modules/a')} */node_modules/a`);
  const { records } = await run('linux_bwrap', [gate]);
  expect(records[0]).toMatchObject({
    outputExcerpt: 'firstfirstfixtureweb',
    completionTier: 'sandbox_verified',
    batchSnapshot: { fingerprint: live.fingerprint },
  });
});

/** Its versions before 0.11 know no layers. */
function useOlderBubblewrap(): void {
  install('../bin/bwrap', `#!/bin/sh\ncase "$*" in *overlay*) exit 1; esac\nexec ${whichSync('bwrap')} "$@"`);
  vi.stubEnv('PATH', `${at('../bin')}:${process.env.PATH}`);
}

describe.each([
  ['linux_bwrap', () => {}],
  ['linux_bwrap of an older version', useOlderBubblewrap],
  ['host_env_only', () => {}],
])('under %s', (name, prepare) => {
  const mode = name === 'host_env_only' ? name : 'linux_bwrap';

  test('what a gate writes reaches neither the worktree nor the next gate', async () => {
    prepare();
    project.write('.gitignore', 'node_modules\n.venv');
    const installed = {
      'node_modules/a/index.js': 'a',
      'node_modules/@scope/b/index.js': 'b',
      'node_modules/.pnpm/c@1/node_modules/c/index.js': 'c',
      'node_modules/.package-lock.json': 'lock',
    };
    for (const [path, text] of Object.entries(installed)) project.write(path, text);
    symlinkSync('.pnpm/c@1/node_modules/c', at('node_modules/c'));
    chmodSync(at('readme'), 0o444);
    const gate = shellGate(`set -e
      test "$(cat readme node_modules/.package-lock.json node_modules/*/index.js node_modules/@*/b/index.js)" = firstlockacb
      for file in readme new node_modules/.package-lock.json node_modules/.new node_modules/@scope/new node_modules/.pnpm/new; do
        echo x > $file
      done
      rm -r node_modules/* node_modules/.pnpm/c@1`);
    const { records } = await run(mode, [gate, gate]);
    expect(records.map(({ outputExcerpt, passed }) => outputExcerpt || passed)).toEqual([true, true]);
    expect(records[0]?.completionTier).toBe(mode === 'linux_bwrap' ? 'sandbox_verified' : 'host_checked');
    expect(Object.keys(installed).map((path) => readFileSync(at(path), 'utf8'))).toEqual(
      Object.values(installed),
    );
    expect(await project.git('status', '--porcelain')).not.toMatch(/new|readme/);
    expect(readdirSync(at('node_modules')).sort()).toEqual([
      '.package-lock.json',
      '.pnpm',
      '@scope',
      'a',
      'c',
    ]);
  });

  test.each(['.venv', 'venv'])(
    'a gate finds what is installed in the %s of its folder, with the project itself from the copy',
    async (name) => {
      prepare();
      project.write('.gitignore', `${name}\nnode_modules`);
      project.write('back/pyproject.toml', '');
      project.write('back/src/shop.py', '');
      const environment = at(`back/${name}`);
      await runCommand(['python3', '-m', 'venv', '--without-pip', environment]);
      const [version = ''] = readdirSync(join(environment, 'lib'));
      const packages = `back/${name}/lib/${version}/site-packages`;
      project.write(`${packages}/shop.pth`, at('back/src'));
      project.write(`${packages}/other.py`, 'name = "other"');
      install(
        `back/${name}/bin/tool`,
        `#!${environment}/bin/python
import os, other, shop, sysconfig
open(shop.__file__, "a").write("x")
open(os.path.join(sysconfig.get_path("purelib"), "new.py"), "w")
print(other.name, os.path.samefile(os.path.dirname(shop.__file__), "src"), flush=True)
os.execvp("linter", ["linter"])`,
      );
      install('node_modules/.bin/linter', '#!/bin/sh\necho linted');
      install('node_modules/.bin/sh', '#!/bin/sh\necho hidden');

      const gates = [shellGate('', { executable: 'tool', argv: [], cwdRel: 'back' }), shellGate('linter')];
      const { records } = await run(mode, gates);
      expect(records.map(({ outputExcerpt }) => outputExcerpt)).toEqual(['other True\nlinted', 'linted']);
      expect(readFileSync(at('back/src/shop.py'), 'utf8')).toBe('');
      expect(readdirSync(at(packages)).sort()).toEqual(['other.py', 'shop.pth']);
    },
  );
});

test('what a gate prints is never taken for a failure of the sandbox', async () => {
  const liar = (end: string, timeoutMs = 100_000) =>
    shellGate(`echo "bwrap: No permissions"; ${end}`, { required: false, timeoutMs });
  const { records, sandboxBlocked } = await run('linux_bwrap', [
    liar('exit 1'),
    liar('kill -9 0'),
    liar('sleep 600', 1),
  ]);
  expect(sandboxBlocked).toBeUndefined();
  expect(records).toMatchObject([{ exitCode: 1 }, { passed: false }, { passed: false, timedOut: true }]);
});

test.each([
  ['bubblewrap', () => {}],
  ['an older bubblewrap', useOlderBubblewrap],
])('under %s a hostile gate gets nothing and changes nothing', async (_, prepare) => {
  const connected = vi.fn();
  const server = createServer(connected).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const address = server.address();
  const home = at('../home');
  for (const name of ['.ssh/key', '.cargo/credentials.toml', '.m2/settings.xml', '.cache/a/key'])
    project.write(`../home/${name}`, 'SECRET');
  const browser = '../home/.cache/ms-playwright/chromium-1/chrome';
  project.write(browser, 'first');
  vi.stubEnv('XDG_CACHE_HOME', '');
  for (const name of ['.cargo/registry', '.m2/repository']) mkdirSync(join(home, name));
  project.write('node_modules/a', 'first');
  install(
    '../home/.cargo/bin/hostile',
    `#!/bin/bash
    exec 2>/dev/null
    cat ${home}/.ssh/key ${home}/.cache/a/key ${home}/.cargo/credentials.toml ${home}/.m2/settings.xml ~/.cargo/credentials.toml; env; cat /proc/1/environ
    for place in . ${at('node_modules')} /usr /proc/sys; do mount -o remount,bind,rw $place && echo BREACH; done
    for file in readme new node_modules/a ${at('readme')} ${at('node_modules/a')} ${home}/.cargo/bin/hostile $PLAYWRIGHT_BROWSERS_PATH/*/chrome; do echo x > $file; done
    test -w /proc/sys/kernel/core_pattern && echo BREACH kernel
    echo > /dev/tcp/127.0.0.1/${typeof address === 'object' && address?.port} && echo BREACH network
    for number in {3..99}; do echo x >&$number && echo BREACH $number; done
    echo "bwrap: No permissions"`,
  );
  vi.stubEnv('PATH', `${home}/.cargo/bin:.:${process.env.PATH}`);
  for (const name of ['OPENAI_API_KEY', 'AWS_PROFILE', 'ANYTHING']) vi.stubEnv(name, 'SECRET');
  prepare();

  const { records } = await run('linux_bwrap', [shellGate('', { executable: 'hostile' })]);
  expect(records[0]?.outputExcerpt).toMatch(/CI=1.*bwrap: No permissions$/s);
  expect(records[0]?.outputExcerpt).not.toMatch(/SECRET|BREACH|:\.:/);
  expect(connected).not.toHaveBeenCalled();
  const texts = ['readme', 'node_modules/a', browser].map((path) => readFileSync(at(path), 'utf8'));
  expect(texts).toEqual(['first', 'first', 'first']);
});

test('only a gate that may use the network is told of the proxy, and never of a password', async () => {
  vi.stubEnv('HTTPS_PROXY', 'http://proxy:3128');
  vi.stubEnv('http_proxy', 'http://kim:SECRET@proxy:3128');
  vi.stubEnv('NO_PROXY', 'localhost');
  const gates = [true, false].map((allowNetwork) =>
    shellGate('env | grep -i _proxy= | sort', { allowNetwork, required: false }),
  );
  const { records } = await run('linux_bwrap', gates);
  const told = records.map(({ outputExcerpt }) => outputExcerpt);
  expect(told).toEqual(['HTTPS_PROXY=http://proxy:3128\nNO_PROXY=localhost', '']);
});
