import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { readIfThere } from '../../src/node/readIfThere';
import { replaceFileSync } from '../../src/node/replaceFile';
import { MODEL_TIERS } from '../../src/shared/agents/modelTiers';

/** One question to the model, as the server has read it. */
export interface ModelRequest {
  /** "test-high", "test-medium" or "test-low" after `serveAllTiers`. */
  model: string;
  key: string | undefined;
  system: string;
  /** The last message of the user. */
  user: string;
  /** The conversation without the system prompt. */
  messages: { role: 'user' | 'assistant' | 'tool'; text: string }[];
  /** Names of the tools on offer. */
  tools: string[];
  /** What the tools have answered since the user last spoke. */
  toolResults: string[];
  maxTokens: number | undefined;
  /** Settles when the answer is out, or the asker has hung up. */
  closed: Promise<unknown>;
}

export type ModelReply =
  | string
  /** `isCut`: the model had more to say when its limit ended it. */
  | { text?: string; toolCalls?: { id?: string; name: string; arguments?: unknown }[]; isCut?: true }
  | { status: number; error: string }
  /** Sent as it is, in place of the events. */
  | { garbage: string };

export type ModelScript = (request: ModelRequest) => ModelReply | Promise<ModelReply>;

/** The reply of a model that thinks for ever. */
export const hang = () => new Promise<never>(() => {});

export const callTool = (name: string, args: unknown = {}): ModelReply => ({
  toolCalls: [{ name, arguments: args }],
});

/** A model whose thoughts count within its limit: the server leaves them out, so a short limit leaves nothing. */
export const thinkFirst =
  (tokens: number, script: ModelScript): ModelScript =>
  (request) =>
    (request.maxTokens ?? Infinity) > tokens ? script(request) : { isCut: true };

/** Gives these replies one after the other, and the last one from then on. */
export function inTurn(...replies: (ModelReply | ModelScript)[]): ModelScript {
  return (request) => {
    const reply = (replies.length > 1 ? replies.shift() : replies[0]) ?? '';
    return typeof reply === 'function' ? reply(request) : reply;
  };
}

/** A chat-completions server on the loopback whose answers a test writes. */
export class ModelServer {
  /** What the script was asked. */
  readonly requests: ModelRequest[] = [];
  /** The gateway's connectivity checks, which are kept from the script. */
  readonly checks: ModelRequest[] = [];
  checkScript: ModelScript = () => 'READY_FOR_IPC';
  /** With one, any other key is refused. */
  key: string | undefined;
  /** What it lists. */
  models = MODEL_TIERS.map((tier) => `test-${tier}`);
  baseUrl = '';
  readonly #server = createServer((request, response) => {
    this.#serve(request, response).catch((error) => refuse(response, 500, `The script failed: ${error}`));
  });

  private constructor(public script: ModelScript) {}

  static async start(script: ModelScript = () => 'OK'): Promise<ModelServer> {
    const server = new ModelServer(script);
    await once(server.#server.listen(0, '127.0.0.1'), 'listening');
    const address = server.#server.address();
    server.baseUrl = `http://127.0.0.1:${typeof address === 'object' && address?.port}/v1`;
    return server;
  }

  /** Points every tier of the application with this user-data folder here, before its start or while it runs. */
  serveAllTiers(userDataDir: string): void {
    const path = join(userDataDir, 'settings.json');
    const endpoint = { provider: 'openai-compatible', thinkingLevel: 'off', baseUrl: this.baseUrl };
    const models = Object.fromEntries(
      MODEL_TIERS.map((tier) => [tier, { ...endpoint, model: `test-${tier}` }]),
    );
    replaceFileSync(path, JSON.stringify({ ...JSON.parse(readIfThere(path) ?? '{}'), models }, null, 2));
  }

  /** Its address is a dead port afterwards. */
  async close(): Promise<void> {
    const closed = new Promise((resolve) => this.#server.close(resolve));
    this.#server.closeAllConnections();
    await closed;
  }

  async #serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const key = incoming.headers.authorization?.replace(/^Bearer /, '');
    if (this.key && key !== this.key) return refuse(response, 401, `Incorrect API key provided: ${key}`);
    if (incoming.url === '/v1/models') {
      return void response.end(JSON.stringify({ data: this.models.map((id) => ({ id })) }));
    }
    if (incoming.url !== '/v1/chat/completions') return refuse(response, 404, 'No such route');
    const closed = once(response, 'close');
    const request = { ...readRequest((await json(incoming)) as WireRequest), key, closed };
    const isCheck = request.user === 'Reply with: READY_FOR_IPC';
    (isCheck ? this.checks : this.requests).push(request);
    send(response, await (isCheck ? this.checkScript : this.script)(request));
  }
}

interface WireRequest {
  model: string;
  messages: {
    role: 'system' | 'user' | 'assistant' | 'tool';
    content: string | { text?: string }[] | null;
  }[];
  tools?: { function: { name: string } }[];
  max_tokens?: number;
  max_completion_tokens?: number;
}

function readRequest(wire: WireRequest): Omit<ModelRequest, 'key' | 'closed'> {
  const all = wire.messages.map(({ role, content }) => ({
    role,
    text: Array.isArray(content) ? content.map((part) => part.text ?? '').join('') : (content ?? ''),
  }));
  const messages = all.flatMap(({ role, text }) => (role === 'system' ? [] : [{ role, text }]));
  const lastAsked = messages.findLastIndex(({ role }) => role === 'user');
  return {
    model: wire.model,
    system: all.find(({ role }) => role === 'system')?.text ?? '',
    user: messages[lastAsked]?.text ?? '',
    messages,
    tools: wire.tools?.map((tool) => tool.function.name) ?? [],
    toolResults: messages.slice(lastAsked).flatMap(({ role, text }) => (role === 'tool' ? [text] : [])),
    maxTokens: wire.max_completion_tokens ?? wire.max_tokens,
  };
}

let callCount = 0;

function send(response: ServerResponse, given: ModelReply): void {
  const reply = typeof given === 'string' ? { text: given } : given;
  if ('status' in reply) {
    refuse(response, reply.status, reply.error);
    return;
  }
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  if ('garbage' in reply) {
    response.end(reply.garbage);
    return;
  }
  const { text, toolCalls = [], isCut } = reply;
  const calls = toolCalls.map(({ id = `call_${++callCount}`, name, arguments: args = {} }, index) => ({
    index,
    id,
    type: 'function',
    function: { name, arguments: JSON.stringify(args) },
  }));
  const choices = [
    { delta: { role: 'assistant', content: text, ...(calls.length > 0 && { tool_calls: calls }) } },
    { delta: {}, finish_reason: isCut ? 'length' : calls.length > 0 ? 'tool_calls' : 'stop' },
  ];
  const events = choices.map((choice) =>
    JSON.stringify({ id: 'scripted', choices: [{ index: 0, ...choice }] }),
  );
  response.end([...events, '[DONE]'].map((data) => `data: ${data}\n\n`).join(''));
}

function refuse(response: ServerResponse, status: number, message: string): void {
  response
    .writeHead(status, { 'content-type': 'application/json' })
    .end(JSON.stringify({ error: { message } }));
}
