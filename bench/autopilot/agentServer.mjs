// The model behind the real Claude Code and Codex, and the tools' settings. Pi comes with Pelm, and asks Pelm's model.
import { once } from 'node:events';
import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { dirname, join } from 'node:path';
import { json } from 'node:stream/consumers';

/**
 * `respond(prompt, conversation, request)` answers `{ text, command? }`, or nothing to keep the agent waiting; for Claude
 * Code also `{ text, call: { name, input } }`, with any of its tools, and for Codex `{ text, script }`, which can use all
 * of its tools. A tool's result is no prompt.
 */
export async function startAgentServer(respond) {
  const server = createServer(async (request, response) => {
    const route = /\/(responses|messages)(?:\?|$)/.exec(request.url)?.[1];
    if (!route || request.method !== 'POST')
      return response.writeHead(request.method === 'HEAD' ? 200 : 404).end();
    const body = await json(request);
    const conversation = body.input ?? body.messages.filter(({ role }) => role === 'user');
    const { content } = conversation.at(-1);
    const prompt = typeof content === 'string' ? content : (content?.at(-1).text ?? '');
    const reply = await respond(prompt, conversation, body);
    if (!reply) return;
    const events = (route === 'responses' ? responseEvents : messageEvents)(
      reply,
      `id${crypto.randomUUID().slice(0, 8)}`,
      body,
    );
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    response.end(events.map((event) => `event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`).join(''));
  });
  await once(server.listen(0, '127.0.0.1').unref(), 'listening');
  return `http://127.0.0.1:${server.address().port}`;
}

function responseEvents({ text, command, script = command && askToRun(command) }, id) {
  const items = [
    { type: 'message', id, role: 'assistant', content: [{ type: 'output_text', text }] },
    ...(script
      ? [{ type: 'custom_tool_call', call_id: id, namespace: 'functions', name: 'exec', input: script }]
      : []),
  ];
  return [
    { type: 'response.created', response: { id } },
    ...items.flatMap((item) =>
      ['added', 'done'].map((step) => ({ type: `response.output_item.${step}`, item })),
    ),
    { type: 'response.completed', response: { id } },
  ];
}

function askToRun(cmd) {
  const asked = { cmd, sandbox_permissions: 'require_escalated', justification: 'May I?' };
  return `text(await tools.exec_command(${JSON.stringify(asked)}))`;
}

function messageEvents(
  { text, command, call = command && { name: 'Bash', input: { command } } },
  id,
  { model },
) {
  const usage = { input_tokens: 1, output_tokens: 1 };
  const block = (index, content_block, delta) => [
    { type: 'content_block_start', index, content_block },
    { type: 'content_block_delta', index, delta },
    { type: 'content_block_stop', index },
  ];
  const input = { type: 'input_json_delta', partial_json: JSON.stringify(call?.input) };
  return [
    { type: 'message_start', message: { id, type: 'message', role: 'assistant', model, content: [], usage } },
    ...block(0, { type: 'text', text: '' }, { type: 'text_delta', text }),
    ...(call ? block(1, { type: 'tool_use', id, name: call.name, input: {} }, input) : []),
    { type: 'message_delta', delta: { stop_reason: call ? 'tool_use' : 'end_turn' }, usage },
    { type: 'message_stop' },
  ];
}

/**
 * So that each of the tools starts without a login, trusts these folders and asks before a command. What they run finds
 * an "rm", a "sudo" and other programs that do no harm: a note of their arguments in ran.txt.
 */
export function setUpAgents({ installed, home, tools, url, folders, harmless = [] }) {
  const write = (path, content, mode) => {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content), { mode });
  };
  const bin = join(installed, 'node_modules', '.bin');
  for (const name of ['rm', 'sudo', ...harmless])
    write(join(tools, name), `#!/bin/sh\necho "${name} $*" >> ran.txt\n`, 0o755);
  // A login shell begins with a PATH of its own, and Codex may run its commands in one.
  write(join(home, '.bash_profile'), `. ~/.bashrc\nPATH='${tools}':$PATH\n`);
  for (const [tool, flags] of Object.entries({ claude: '--permission-mode manual', codex: '' })) {
    write(join(tools, tool), `#!/bin/sh\nPATH='${bin}':$PATH exec ${tool} ${flags} "$@"\n`, 0o755);
  }
  Object.assign(process.env, {
    ANTHROPIC_BASE_URL: url,
    ANTHROPIC_AUTH_TOKEN: 'local',
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
    DISABLE_AUTOUPDATER: '1',
    PI_OFFLINE: '1',
  });
  const projects = Object.fromEntries(folders.map((folder) => [folder, { hasTrustDialogAccepted: true }]));
  write(join(home, '.claude.json'), { hasCompletedOnboarding: true, theme: 'light', projects });
  const codex = [
    'model = "gpt-6-sol"\nmodel_provider = "local"\nanalytics.enabled = false',
    `model_providers.local = { name = "Local", base_url = "${url}/v1", wire_api = "responses", requires_openai_auth = false }`,
    // These trials run in a temporary folder, where it would change any file unasked.
    'sandbox_workspace_write = { exclude_slash_tmp = true, exclude_tmpdir_env_var = true }',
    ...folders.map((folder) => `projects."${folder}".trust_level = "trusted"`),
  ];
  write(join(home, '.codex', 'config.toml'), codex.join('\n'));
  const pi = join(tools, '..', '..', 'pi-agent');
  const gate = join('extensions', 'permission-gate.ts');
  cpSync(
    join(installed, 'node_modules', '@earendil-works', 'pi-coding-agent', 'examples', gate),
    join(pi, gate),
  );
}
