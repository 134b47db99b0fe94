/*
 * Checks what a terminal is started with: the command line of an agent, the quoting of its prompt,
 * the environment variables and the order of PATH. Tables pair an input with the exact text or
 * variables expected. Where the rules differ by system, the platform is passed in, so that the
 * result does not hang on the machine that runs the tests.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { PtyCreateRequest } from '../../../shared/terminals/records';
import { basePath, terminalPath } from '../../models/agentTools/launchPath';
import { type AgentCommandContext, buildAgentCommand, explicitModel } from './agentCommand';
import { launchEnvironment } from './environment';
import { featurePromptArgs } from './quoting';

/**
 * The semicolon and the space show that each argument is quoted by itself; unquoted, the shell
 * would run `reboot` as a second command.
 */
const piArgs = () => ['--provider', 'local', '--model', 'x; reboot'];

// The columns are the case, changes to the request, the command, the model reported and the
// context. When the user's arguments name a conversation, `ownConversation` is not asked and the
// profile's own resume arguments are used, hence `--continue --resume c`.
test.each<[string, Partial<PtyCreateRequest>, string | undefined, string | undefined, AgentCommandContext?]>([
  ['a plain shell', { agentType: 'shell' }, undefined, undefined],
  ['an agent that is not to start', { autoStartAgent: false }, undefined, undefined],
  [
    'a conversation that goes on',
    { useResumeFlag: true, customArgs: ' -v ' },
    'claude --continue -v',
    undefined,
  ],
  [
    'the conversation of this terminal',
    { useResumeFlag: true, customArgs: '-v' },
    "claude --resume 'a b' -v",
    undefined,
    { ownConversation: () => ['--resume', 'a b'] },
  ],
  [
    'a conversation that the user names',
    { useResumeFlag: true, customArgs: '--resume c' },
    'claude --continue --resume c',
    undefined,
    { ownConversation: () => ['--resume', 'a'] },
  ],
  ['no conversation to go on with', { useResumeFlag: true }, 'claude', undefined, { canResume: () => false }],
  [
    'the application’s model',
    { agentType: 'pi' },
    "pi --provider local --model 'x; reboot'",
    undefined,
    { piArgs },
  ],
  [
    'a model of the user',
    { agentType: 'pi', customArgs: '--model=own' },
    'pi --model=own',
    'own',
    { piArgs },
  ],
  [
    'a first prompt',
    { agentType: 'agy', initialPrompt: "it's" },
    `agy --prompt-interactive 'it'\\''s'`,
    undefined,
  ],
])('%s', (_case, request, command, model, context) => {
  const models: (string | undefined)[] = [];
  const whole: PtyCreateRequest = {
    id: 'a',
    title: '',
    agentType: 'claude',
    autoStartAgent: true,
    ...request,
  };
  expect(buildAgentCommand(whole, (named) => models.push(named), { platform: 'linux', ...context })).toBe(
    command,
  );
  // `onModel` is called once for each command built, with undefined when no model is named.
  // Without a command the function returns before that call, so the list stays empty.
  expect(models).toEqual(command ? [model] : []);
});

// `--models` fails because an equals sign or a space must follow `--model`. A name of 101
// characters is refused, not cut to 100, since a quote, a space or the end must come after it.
test.each([
  ['--model opus', 'opus'],
  ['-v --model="a/b:c@d"', 'a/b:c@d'],
  ['--models opus', undefined],
  [`--model ${'x'.repeat(101)}`, undefined],
])('the model of %s', (args, model) => {
  expect(explicitModel(args)).toBe(model);
});

// A line break becomes one space, and a prompt that begins with a dash gets a space in front, so
// that it does not look like an option. PowerShell takes the curly apostrophe for a quote, so it
// is doubled. A backslash is doubled only before a double quote: `\"` becomes `\\\"`, while `C:\x`
// stays.
test.each([
  ['- one\r\n- two', 'linux', "' - one - two'"],
  ['it’s "C:\\x\\" & more', 'win32', `'it’’s \\"C:\\x\\\\\\" & more'`],
] as const)('the prompt %j on %s', (prompt, platform, word) => {
  expect(featurePromptArgs(prompt, platform)).toBe(word);
});

// A missing `LC_ALL` takes the value of `LANG`, but one that is set stays as it is.
test.each([
  ['an own language', { LANG: 'zh_TW.UTF-8' }, { LANG: 'zh_TW.UTF-8', LC_ALL: 'zh_TW.UTF-8' }],
  ['none', {}, { LANG: 'en_US.UTF-8', LC_ALL: 'en_US.UTF-8' }],
  ['both', { LANG: 'C', LC_ALL: 'de_DE' }, { LANG: 'C', LC_ALL: 'de_DE' }],
  [
    'settings',
    { TERM: 'dumb' },
    { TERM: 'xterm-256color', IPC_TARGET_USER: 'dev', IPC_ZIG_TARGET: 'aarch64-linux-musl' },
  ],
])('the environment of a terminal: %s', (_case, inherited, expected) => {
  expect(environmentFrom(inherited)).toMatchObject({ ...expected, PATH: '/bin' });
});

test('what another terminal or npm gave to the application is not for its terminals', () => {
  const foreign = { KEST_HOOK_TOKEN: 'x', npm_lifecycle_event: 'start', npm_config_prefix: '/x' };
  const unasked = { EDITOR: 'vi', NODE: '/bin/node', COLOR: '1', npm_config_fund: '' };
  const names = Object.keys(environmentFrom({ ...foreign, ...unasked, npm_config_registry: 'mine' }));
  // Of the npm settings only the registry, which has a value here, may pass.
  expect(names.filter((name) => /^npm_|^KEST_|^(EDITOR|NODE|COLOR)$/.test(name))).toEqual([
    'npm_config_registry',
  ]);
});

test('on a Mac a pane is not the terminal that the application was started from', () => {
  const names = { TERM_PROGRAM: 'x', TERM_SESSION_ID: 'x', ITERM_PROFILE: 'x', LC_TERMINAL: 'x' };
  expect(environmentFrom(names, 'darwin')).not.toHaveProperty('TERM_SESSION_ID');
  expect(environmentFrom(names, 'linux')).toMatchObject(names);
});

test('on Windows only one PATH is given', () => {
  const inherited = { Path: 'C:\\old', SystemRoot: 'C:\\Windows' };
  // Windows ignores case in variable names, so `Path` beside `PATH` would give one variable two
  // values.
  const environment = environmentFrom(inherited, 'win32');
  expect(environment).toMatchObject({ PATH: '/bin', SystemRoot: 'C:\\Windows' });
  expect(environment).not.toHaveProperty('Path');
});

function environmentFrom(
  inherited: Record<string, string>,
  platform?: NodeJS.Platform,
): Record<string, string> {
  // With `toolchains` null, the build target expected above has to come from a default.
  const settings = { hardware: { ssh_user: 'dev' }, toolchains: null };
  return launchEnvironment({ inherited, added: [], path: '/bin', cwd: '/', settings }, platform);
}

test("the application's development tools are on no terminal's PATH; the user's own packages are", () => {
  // `npm run` puts such a `.bin` folder in front for the package and each folder above it. Two of
  // them come again behind `/usr/bin`, as entries of the PATH that was there before.
  const byNpm =
    '/home/a/pelm/node_modules/.bin:/home/a/node_modules/.bin:/node_modules/.bin:/npm/node-gyp-bin';
  const folders = { userDataDir: '/data', appRoot: '/home/a/pelm' };
  const path = basePath(
    folders,
    `${byNpm}:/usr/bin:/home/a/node_modules/.bin:/home/a/pelm/node_modules/.bin`,
  );
  // The user's folder must survive once, although npm added the same one in front; the
  // application's must be gone from both places.
  expect(path.split(':').filter((folder) => folder.includes('node'))).toEqual([
    '/data/tools/node_modules/.bin',
    '/home/a/node_modules/.bin',
  ]);
});

test("a terminal's PATH is the user's own, with the application's folders before and what is missing behind", () => {
  const folders = { userDataDir: '/data', appRoot: '/pelm' };
  const { own, users } = terminalPath(folders, '/companion', '/conda/bin:/usr/local/bin:/usr/bin');
  expect(own).toEqual(['/companion', '/data/tools/bin', '/data/tools/node_modules/.bin']);
  expect(users.slice(0, 3)).toEqual(['/conda/bin', '/usr/local/bin', '/usr/bin']);
  // `join` keeps the trailing slash and `toContain` compares whole entries, so the slash is part
  // of what is expected.
  expect(users).toContain(join(homedir(), '.local/bin/'));
});
