/*
 * Runs the real detection and installation against shell scripts that stand in for npm and the
 * agents, in a temporary home made anew for each test. The set-up points HOME and PATH there and
 * puts a fake `pi` script in place before it creates the manager, whose constructor already writes
 * the shim. Tests then replace single programs and compare what the manager answers. The last ones
 * check the Windows command line and the request sent to a model.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { runCommand } from '../../../node/process/runCommand';
import { runtimeFile } from '../codex/agentRuntime';
import { testGateway } from '../gateway.fixture';
import { AgentEnvironmentManager } from './agentEnvironmentManager';
import { diagnoseInstallIssue } from './installDiagnosis';
import { ensureBundledPiShim } from './piShim';
import { startable } from './runTool';

let home: string;
let manager: AgentEnvironmentManager;

/** What stands in this folder hides the machine's own programs. */
const usersProgram = (name: string, text: string) => program(join(home, '.local/bin', name), text);
/**
 * Without a `scope` the installation goes into the tools folder.
 */
const install = (agent: string) => manager.installAgent({ agent, approvedByUser: true });

function program(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `#!/bin/sh\n${text}\n`, { mode: 0o755 });
}

function npm(text: string): void {
  // Each installation is followed by a detection that asks npm for its version. Answering that
  // first keeps `text` from running a second time.
  usersProgram('npm', `[ "$1" = --version ] && echo 9.9 && exit\n${text}`);
}

beforeEach(() => {
  // The space and the apostrophe in the name put the quoting of paths in the shim to the test.
  home = mkdtempSync(join(tmpdir(), "agent tools' test-"));
  vi.stubEnv('HOME', home);
  vi.stubEnv('PATH', '/usr/bin:/bin');
  const script = runtimeFile(join(home, 'app'), 'bundle', 'cli-runtime.js');
  mkdirSync(dirname(script), { recursive: true });
  // Printing its arguments shows that the shim passes them on: the version becomes `1.9
  // --version`.
  writeFileSync(script, 'console.log("1.9", ...process.argv.slice(2))');
  npm('');
  symlinkSync(process.execPath, join(home, '.local/bin/node'));
  // For pi, in place of the newer one that the set-up installs.
  program(
    join(home, 'app/node_modules/.cache/node22/node_modules/node/bin/node'),
    `exec '${process.execPath}' "$@"`,
  );
  manager = new AgentEnvironmentManager(join(home, 'app'), home);
});

afterEach(() => {
  // Also restores the clock when a test fails before doing so itself.
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

it('tells where each tool comes from, and what it says of its version', async () => {
  // `tools/bin` comes before `.local/bin` on the search path, so this one must not be found.
  usersProgram('pi', 'echo hidden');
  // The empty line is trimmed away, standard error follows standard output, and of the 200
  // characters 80 are kept, in spite of exit code 1.
  program(join(home, 'tools/node_modules/.bin/claude'), `echo; echo ${'v'.repeat(200)} >&2; exit 1`);
  // The shell answers 127 here, so its complaint is not taken for a version.
  usersProgram('codex', 'exec no-such-program');
  usersProgram('agy', 'exit 3');
  expect(await manager.detectAgents()).toMatchObject({
    nodeVersion: process.version,
    npmVersion: '9.9',
    agents: [
      { id: 'pi', source: 'bundled', version: '1.9 --version' },
      { id: 'claude', source: 'managed', version: 'v'.repeat(80), canAutoInstall: true },
      { id: 'codex', source: 'system', installed: true, version: undefined },
      { id: 'agy', version: undefined, canAutoInstall: false, managedInstallCommand: undefined },
    ],
  });
});

it('does not count on a pi that cannot start', async () => {
  // Node.js then prints an error whose first line does not begin with a digit, which is how
  // detection tells it from a version.
  writeFileSync(
    runtimeFile(join(home, 'app'), 'bundle', 'cli-runtime.js'),
    'throw new SyntaxError("globSync")',
  );
  const { agents } = await manager.detectAgents();
  expect(agents[0]).toMatchObject({ id: 'pi', installed: false, source: 'missing', needsNode: '22.19' });
});

it('starts pi without compiled code that any user may have put into the temporary folder', async () => {
  const temporary = join(home, 'temporary');
  mkdirSync(temporary);
  // The working folder serves as `appRoot` here, so the shim starts the real package and not the
  // fake script.
  const pi = ensureBundledPiShim(process.cwd(), home) ?? '';
  const env = { ...process.env, TMPDIR: temporary };
  expect((await runCommand([pi, '--version'], { env, timeout: 60 })).stdout).toMatch(/^\d/);
  expect(readdirSync(temporary)).not.toContain('node-compile-cache');
});

// `constructor` is a name that every plain object inherits, so a bare lookup would find something.
// `JSON.parse` gets the string "true" past the type checker.
it.each([
  [{ agent: 'constructor', approvedByUser: true }, 'Unsupported agent: constructor'],
  [
    JSON.parse('{"agent":"codex","approvedByUser":"true"}'),
    'Explicit user permission is required before installing Codex CLI.',
  ],
  [{ agent: 'agy', approvedByUser: true }, 'cannot be installed automatically'],
])('starts nothing for %j', async (request, error) => {
  const progress = vi.fn();
  expect(await manager.installAgent(request, progress)).toMatchObject({
    ok: false,
    error: expect.stringContaining(error),
  });
  // `Running:` is reported before npm starts, so silence shows that it was never reached.
  expect(progress).not.toHaveBeenCalled();
});

it('installs into its folder one after the other', async () => {
  npm(`mkdir "$3/busy" || exit 9
    name=$(basename "$6" -code); mkdir -p "$3/node_modules/.bin"; ln -s /bin/true "$3/node_modules/.bin/$name"
    sleep 0.2; rmdir "$3/busy"; echo "added $6"`);
  expect(await Promise.all([install('codex'), install('claude')])).toMatchObject([
    { ok: true, exitCode: 0, output: 'added @openai/codex' },
    { ok: true, environment: { agents: [{}, { source: 'managed' }, { source: 'managed' }, {}] } },
  ]);
});

it('lets Claude Code fetch its program, beside what somebody else has set there', async () => {
  // After `shift`, `$2` is the folder, so the output shows the arguments and then the `.npmrc`
  // that npm would read.
  npm('shift; echo "$@"; cat "$2/.npmrc"');
  mkdirSync(join(home, 'tools'), { recursive: true });
  writeFileSync(join(home, 'tools/.npmrc'), 'allow-scripts=mine');
  // The first installation already adds the setting; the second must not repeat it.
  await install('codex');
  const { output } = await install('claude');
  expect(output.split('\n').slice(1)).toEqual([
    'allow-scripts=mine',
    'allow-scripts[]=@anthropic-ai/claude-code',
  ]);
  // Here `$2` is no folder and `cat` fails, so only the command and the echoed arguments are
  // compared.
  expect(
    await manager.installAgent({ agent: 'claude', scope: 'global', approvedByUser: true }),
  ).toMatchObject({
    command: 'npm install -g --allow-scripts=@anthropic-ai/claude-code @anthropic-ai/claude-code',
    output: expect.stringContaining(
      '-g --allow-scripts=@anthropic-ai/claude-code @anthropic-ai/claude-code\n',
    ),
  });
});

it('keeps the end of what a failed installation printed', async () => {
  npm('head -c 30000 /dev/zero | tr "\\0" x >&2; echo EACCES >&2; exit 243');
  const { output, ...result } = await install('codex');
  expect(result).toMatchObject({ ok: false, exitCode: 243, error: 'Install exited with code 243.' });
  // Of 30,007 characters the last 24,000 are kept, and trimming takes the final line break.
  expect([output.length, output.slice(-7)]).toEqual([23_999, 'xEACCES']);
});

it('ends an installation that takes too long, with all that it has started', async () => {
  // The child ignores TERM and the parent answers it with exit code 0. So the child must be ended
  // by force, and the parent's 0 must not pass for success.
  npm(
    `(trap '' TERM; echo begun; exec sleep 600) &\necho $! > "$HOME/child"; trap 'exit 0' TERM; echo started; wait`,
  );
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let printed = '';
  const result = await manager.installAgent({ agent: 'codex', approvedByUser: true }, ({ chunk }) => {
    printed += chunk;
    // Both words are printed after their traps are set, so the time-out of 180 seconds cannot
    // strike too early.
    if (printed.includes('begun') && printed.includes('started')) vi.advanceTimersByTime(180_000);
  });
  vi.useRealTimers();
  expect(result).toMatchObject({ ok: false, exitCode: null, error: 'Install exited with code unknown.' });
  const { stdout } = await runCommand([
    'ps',
    '-o',
    'stat=',
    '-p',
    readFileSync(join(home, 'child'), 'utf8').trim(),
  ]);
  // Nothing is printed for a process that is gone; `Z` marks one that has ended but has not been
  // collected by its parent.
  expect(stdout).toMatch(/^(?:Z.*)?$/);
});

it('writes its shim anew when somebody has removed it', async () => {
  rmSync(join(home, 'tools'), { recursive: true });
  await manager.detectAgents();
  expect(existsSync(join(home, 'tools/bin/pi'))).toBe(true);
});

it('gives the command interpreter of Windows one line with every path in quotes', () => {
  // A space, dot, colon, backslash or `&` brings quotes; words of letters, digits, `_`, `@`, `/`
  // and `-` stay bare.
  const argv = ['C:\\Program Files\\npm.CMD', 'install', '--prefix', 'C:\\A&B\\tools', '@openai/codex'];
  expect(startable(argv, 'win32').at(-1)).toBe(
    '"C:\\Program Files\\npm.CMD" install --prefix "C:\\A&B\\tools" @openai/codex',
  );
});

it('asks a model about the end of the errors, in the language of the window', async () => {
  const { models, server } = await testGateway(() => 'Free some space.');
  // Five characters longer than what is quoted, so `start` must be missing from the request.
  const request = { agent: 'codex', errorOutput: `start${'x'.repeat(3000)}`, locale: 'zh-TW' };
  expect(await diagnoseInstallIssue(models, request)).toEqual({ ok: true, diagnosis: 'Free some space.' });
  expect(server.requests).toMatchObject([
    {
      system: expect.stringMatching(/Codex CLI.*繁體中文/),
      user: `Command: npm install -g @openai/codex\nError output:\n${'x'.repeat(3000)}`,
    },
  ]);
});
