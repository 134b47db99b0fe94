/*
 * Turns the agent's lifecycle events into the calls that each tool makes: shell commands from a
 * settings file, a notify program, handlers of an extension, or a POST to a URL from the
 * environment. `lifecycleOf` reads the arguments once and returns a function that takes an event
 * name and its details. The caller can await that function before sending the next event.
 */
import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';

const SESSION = '5f0c2b1e-7a4d-4c3e-9b8a-000000000001';

/** How the tool of this name tells others what it does, read from the arguments that it was started with. */
export async function lifecycleOf(tool, args) {
  switch (tool) {
    case 'claude':
      return claudeHooks(optionOf(args, '--settings'));
    case 'codex':
      return codexNotify(optionOf(args, '-c'));
    case 'pi':
      return piExtension(optionOf(args, '--extension'));
    default:
      return postDirectly;
  }
}

/**
 * Gives the word after the first occurrence of the name, or undefined when the name is absent or
 * comes last.
 */
const optionOf = (args, name) => (args.includes(name) ? args[args.indexOf(name) + 1] : undefined);

function claudeHooks(settingsFile) {
  const { hooks = {} } = settingsFile ? JSON.parse(readFileSync(settingsFile, 'utf8')) : {};
  return async (event, { prompt, reply } = {}) => {
    const details = { hook_event_name: event, prompt, last_assistant_message: reply };
    const input = JSON.stringify({ session_id: SESSION, ...details });
    // An event may have several entries with several hooks each. Their commands are flattened into
    // one list and run side by side, and the event counts as sent when the last has ended. An
    // event without entries runs nothing.
    const commands = (hooks[event] ?? []).flatMap((entry) => entry.hooks.map((hook) => hook.command));
    await Promise.all(commands.map((command) => run('/bin/sh', ['-c', command], input)));
  };
}

/** Codex runs its program at the end of a turn only. */
function codexNotify(assignment = '') {
  // Takes the single-quoted parts only: `notify=['sh', 'a.sh']` gives `sh` and `a.sh`, and the
  // record is added as the last argument.
  const program = [...assignment.matchAll(/'([^']*)'/g)].map((match) => match[1]);
  return async (event, details) => {
    if (event !== 'Stop' || program.length === 0) return;
    const record = {
      type: 'agent-turn-complete',
      'thread-id': SESSION,
      'input-messages': [details.prompt],
      'last-assistant-message': details.reply,
    };
    await run(program[0], [...program.slice(1), JSON.stringify(record)]);
  };
}

const PI_EVENTS = {
  SessionStart: 'session_start',
  UserPromptSubmit: 'agent_start',
  PreToolUse: 'tool_execution_start',
  PostToolUse: 'tool_execution_end',
  Stop: 'agent_settled',
  SessionEnd: 'session_shutdown',
};

async function piExtension(file) {
  const handlers = new Map();
  const extension = file ? await import(pathToFileURL(file)) : undefined;
  // The map holds one handler for an event, so a second registration replaces the first.
  extension?.default({ on: (event, handler) => handlers.set(event, handler) });
  return (event, { reply } = {}) => {
    const messages = [{ role: 'assistant', content: [{ type: 'text', text: reply }] }];
    // Stop calls two handlers, `agent_end` with the reply and then `agent_settled`. Only the
    // result of the second is returned, so the caller does not wait for the first.
    if (event === 'Stop') handlers.get('agent_end')?.({ messages });
    return handlers.get(PI_EVENTS[event])?.({ toolName: 'bash' });
  };
}

async function postDirectly(event) {
  const { KEST_HOOK_URL: url, KEST_SESSION_ID: sessionId, KEST_HOOK_TOKEN: token } = process.env;
  if (!url) return;
  const body = { sessionId, token, payload: { event, conversationId: SESSION }, at: Date.now() };
  // A failed request is swallowed, so the agent goes on when nobody listens.
  await fetch(url, { method: 'POST', body: JSON.stringify(body) }).catch(() => {});
}

function run(program, args, input = '') {
  return new Promise((resolve) => {
    const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'] });
    // Resolves on an error too, so a program that cannot be started neither rejects nor stalls the
    // events behind it.
    child.on('close', resolve).on('error', resolve);
    // A program may exit without reading its input; the error on the pipe would go unhandled
    // without this listener.
    child.stdin.on('error', () => {}).end(input);
  });
}
