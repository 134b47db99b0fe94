/*
 * Exercises the hook bridge as the agent tools meet it: a real server on the loopback address,
 * launches prepared through it, and events that come in by plain HTTP posts, through the pi
 * extension or from the hook client run as a child process. Before each test a temporary folder is
 * made and a bridge started in it; afterwards both go away. Launches share one callback that
 * collects events in an array, which the assertions read.
 */
import { execFile } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import * as http from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { AgentType } from '../../../shared/terminals/records';
import type { AgentHookEvent } from '../monitor/signals/hookEvent';
import { AgentHookBridge, type SessionLaunch } from './agentHookBridge';
import { reportLifecycle } from './piExtension';

let folder: string;
let bridge: AgentHookBridge;
let events: AgentHookEvent[];

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'hooks-'));
  // The empty environment keeps an AGY_CLI_OSC7501 or PI_PROGRAM_STATUS of the machine out of the
  // expected values.
  bridge = new AgentHookBridge(join(folder, 'runtime'), {});
  events = [];
  // Without this wait the port is still 0, and prepareSessionLaunch would hand out no credentials.
  await bridge.ensureStarted();
});
afterEach(() => {
  bridge.dispose();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Launches share the session id unless a test gives another, so a second one replaces the first.
 * The folder is also the working directory, against which `--settings own.json` is resolved.
 */
function launch(agentType: AgentType, customArgs = '', sessionId = 'sess_1'): SessionLaunch {
  const onEvent = (event: AgentHookEvent) => void events.push(event);
  const mergedPath = process.env.PATH ?? '';
  return bridge.prepareSessionLaunch({ sessionId, agentType, customArgs, cwd: folder, mergedPath, onEvent });
}

/** Posts as a tool would, and answers status and body. */
function post(
  body: unknown,
  headers: Record<string, string> = {},
  path = '/hook',
  method = 'POST',
): Promise<string> {
  const { port } = new URL(bridge.getHookUrl());
  return new Promise((resolve, reject) => {
    // With no host given, the request goes to localhost; a Host header changes what the server
    // reads, not where the request goes.
    const posted = http.request({ port, path, method, headers }, (answer) => {
      let text = `${answer.statusCode} `;
      answer.on('data', (part) => (text += part)).on('end', () => resolve(text));
    });
    // A string goes out as it is, so that a test can send a body that is not JSON.
    posted.on('error', reject).end(typeof body === 'string' ? body : JSON.stringify(body));
  });
}

const credentials = ({ env }: SessionLaunch) => ({
  sessionId: env.KEST_SESSION_ID,
  token: env.KEST_HOOK_TOKEN,
});

describe('the endpoint', () => {
  test.each([
    [
      'a foreign host',
      { host: 'evil.example' },
      '/hook',
      'POST',
      '403 {"ok":false,"error":"Forbidden host."}',
    ],
    [
      'a web page',
      { origin: 'null' },
      '/hook',
      'POST',
      '403 {"ok":false,"error":"Forbidden cross-origin request."}',
    ],
    ['a query', {}, '/hook?a', 'POST', '404 {"ok":false,"error":"Not found."}'],
    ['a reader', {}, '/hook', 'GET', '404 {"ok":false,"error":"Not found."}'],
  ])('refuses %s', async (_who, headers, path, method, answer) => {
    expect(await post({}, headers, path, method)).toBe(answer);
  });

  test('takes events of the current launch only, and tells strangers nothing', async () => {
    // Both launches are of sess_1, so the second one drops the first registration and with it the
    // first token.
    const first = credentials(launch('pi'));
    const second = credentials(launch('pi'));
    // In turn: an outdated token, an event name that no tool uses, a body that is no object, and
    // text that does not parse. The poster gets the same answer as for an accepted event.
    const unknown = [{ ...first, explicitEvent: 'Stop' }, { ...second, explicitEvent: 'Nap' }, [], 'no JSON'];
    for (const body of unknown) expect(await post(body)).toBe('200 {}');
    expect(events).toEqual([]);
    const payload = { hook_event_name: 'PreToolUse', session_id: 'own' };
    // The registered agent type wins over the posted `claude`, and the explicit name, once
    // trimmed, wins over the PreToolUse of the payload: agent_settled is read as Stop.
    expect(
      await post({ ...second, agentType: 'claude', explicitEvent: ' agent_settled ', payload, at: 7 }),
    ).toBe('200 {}');
    expect(events).toEqual([
      { sessionId: 'sess_1', agentType: 'pi', event: 'Stop', cliSessionId: 'own', at: 7 },
    ]);
    // 70,000 characters exceed the limit of 65,536.
    expect(await post('x'.repeat(70_000))).toBe('413 {"ok":false,"error":"Payload too large."}');
  });
});

describe('a launch', () => {
  test('of a session with an odd name, or of a plain shell, is left alone', () => {
    // The space in the id prevents registration, but the variable that switches on agy's own
    // reports is set before that check.
    expect(launch('agy', '', 'a b')).toEqual({ customArgs: '', env: { AGY_CLI_OSC7501: 'on' } });
    expect(launch('shell', ' -x ')).toEqual({ customArgs: '-x', env: {} });
  });

  test('of Claude Code adds hooks to the settings of the user', () => {
    // `Other` is not among the known events and its value is not a list, so it shows that foreign
    // entries survive the merge.
    const own = { model: 'opus', hooks: { Stop: [{ hooks: ['mine'] }], Other: 1 } };
    writeFileSync(join(folder, 'own.json'), JSON.stringify(own));
    const { customArgs, env } = launch('claude', '--model opus --settings own.json --verbose');
    const [, args, file = ''] = /^(.*) --settings "(.*)"$/.exec(customArgs) ?? [];
    expect(args).toBe('--model opus --verbose');
    const settings = JSON.parse(readFileSync(file, 'utf8'));
    expect(statSync(file).mode & 0o777).toBe(0o600);
    // Arrays must match in length here, so the empty object stands for exactly one added entry,
    // after the user's own.
    expect(settings).toMatchObject({ model: 'opus', hooks: { Other: 1, Stop: [{ hooks: ['mine'] }, {}] } });
    expect(JSON.stringify(settings)).not.toContain(env.KEST_HOOK_TOKEN);
    // Launching the same session again unregisters the earlier launch, which deletes its settings
    // file.
    launch('claude');
    expect(existsSync(file)).toBe(false);
  });

  test.runIf(process.platform === 'linux')('of Codex lets its commands see the PATH of the terminal', () => {
    expect(launch('codex', '-m own').customArgs).toMatch(
      /^-m own -c "notify=\[.*\]" -c allow_login_shell=false$/,
    );
    expect(launch('codex', '-c allow_login_shell=true').customArgs).not.toContain('false');
  });

  // Each case has its own reason to stay as it is: settings that cannot be read, a mode without
  // hooks, a notify of the user's own, an extension already named, and a tool whose arguments are
  // not extended. The session is registered all the same, so the token is there.
  test.each([
    ['claude', '--settings missing.json'],
    ['claude', '--safe-mode'],
    ['codex', `-c notify='["mine"]'`],
    ['pi', '--extension kest-pi-extension.mjs'],
    ['agy', ''],
  ] as const)('of %s keeps its arguments %s', (agentType, args) => {
    const { customArgs, env } = launch(agentType, args);
    expect(customArgs).toBe(args);
    expect(env.KEST_HOOK_TOKEN).toBeDefined();
  });
});

test.each([
  ['its answer', { content: 'Done.' }],
  ['an error', { content: [], errorMessage: 'Done.' }],
])('an old pi, which does not tell that it has settled, is idle after %s', async (_end, message) => {
  for (const [name, value] of Object.entries(launch('pi').env)) vi.stubEnv(name, value);
  // pi sends what it fetches through the user's proxy.
  vi.stubGlobal('fetch', () => Promise.reject(new Error('The proxy refuses.')));
  // This pi calls the agent_end handler as soon as it is registered and never sends agent_settled,
  // so the Stop must come from agent_end alone.
  reportLifecycle(http, {
    on: (event, handler) => {
      if (event === 'agent_end') {
        handler({ messages: [{ role: 'assistant', ...message }] }, { isIdle: () => true });
      }
    },
  });
  await vi.waitFor(() => expect(events).toMatchObject([{ event: 'Stop', reply: 'Done.' }]), 60_000);
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

describe('the program that the tools run', () => {
  const run = (words: string[], env: Record<string, string>, input: string) =>
    new Promise<string>((resolve, reject) => {
      const client = join(folder, 'runtime', 'kest-hook-client.cjs');
      // The given environment replaces the inherited one, so the client sees just these variables.
      // A non-zero exit code rejects.
      const child = execFile(process.execPath, [client, ...words], { env }, (error, stdout) =>
        error ? reject(error) : resolve(stdout),
      );
      // The client may end without reading its input, when its last argument already holds the
      // data; the failing write must not break the test.
      child.stdin?.on('error', () => {}).end(input);
    });

  test('tells of an event whose data is too long to pass on', async () => {
    const { env } = launch('claude');
    // The client stops collecting once it has 32,768 characters. The cut text does not parse, so
    // an empty payload goes out and `--event` names the event.
    const input = JSON.stringify({ hook_event_name: 'UserPromptSubmit', prompt: 'p'.repeat(100_000) });
    expect(await run(['--agent=claude', '--event=UserPromptSubmit'], env, input)).toBe('{}');
    expect(events).toMatchObject([{ event: 'UserPromptSubmit' }]);
  });

  test('passes on what Codex says with its last word, however long the conversation is', async () => {
    const { env } = launch('codex');
    // The first prompt alone is over the body limit. Had the client not cut the list to its last
    // entry, the whole payload would be dropped, and the reply with it.
    const record = {
      type: 'agent-turn-complete',
      'input-messages': ['a'.repeat(70_000), 'b'],
      'last-assistant-message': 'c',
    };
    expect(await run(['--agent=codex', '--event=Stop', JSON.stringify(record)], env, '')).toBe('');
    expect(events).toMatchObject([{ event: 'Stop', codexReply: { prompt: 'b', text: 'c' }, reply: 'c' }]);
  });

  test.each([
    ['', 'config.toml', (program: string) => `notify = ["${program}", "a \\"b\\""]`],
    [
      'work',
      'work.config.toml',
      (program: string) => `notify = [ # mine\n  '${program}',\n  'a "b"',\n]\n[tui]`,
    ],
  ])('runs what the settings of Codex name, with the profile "%s"', async (profile, file, settings) => {
    const program = join(folder, 'notify.sh');
    writeFileSync(program, '#!/bin/sh\nprintf "%s|" "$@" > "$0.told"\n', { mode: 0o755 });
    // Neither the bracket line nor the notify inside this multi-line string may count as a table
    // or a setting.
    const instructions = `instructions = """\n[Rules]\nnotify = ["no"]\n"""\n`;
    // Without a profile the next line overwrites this file; with `work` it stays, and must lose to
    // the profile's own file.
    writeFileSync(join(folder, 'config.toml'), 'notify = ["no"]\n');
    writeFileSync(join(folder, file), `${instructions}${settings(program)}\n`);
    const { env } = launch('codex');
    const words = ['--agent=codex', `--profile=${profile}`, '--event=Stop', '{"type":"it is"}'];
    await run(words, { ...env, CODEX_HOME: folder, PATH: process.env.PATH ?? '' }, '');
    // The client does not wait for the program it starts, so the file may appear, or be filled,
    // after the client has ended.
    await expect
      .poll(() => existsSync(`${program}.told`) && readFileSync(`${program}.told`, 'utf8'))
      .toBe('a "b"|{"type":"it is"}|');
    expect(events).toMatchObject([{ event: 'Stop' }]);
  });

  test('ends well when nobody listens', async () => {
    const { env } = launch('codex');
    bridge.dispose();
    // The environment still names the closed port; an exit code other than 0 would reject.
    expect(await run(['--agent=codex', '--event=Stop', '{}'], env, '')).toBe('');
  });
});
