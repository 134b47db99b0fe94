import type * as Http from 'node:http';
import { runUsersNotify } from './codexNotify';
import { writeHookBody } from './hookBody';
import { postToHook } from './postToHook';

const INPUT_WAIT_MS = 400;
const INPUT_LIMIT = 32_768;
const ANSWER_WAIT_MS = 1200;

/**
 * The program that agent tools run for each lifecycle event. It tells the application and ends, with success
 * whatever happened: no tool may be disturbed by it. It runs on its own, so it is given what it needs.
 */
export function runHookClient(http: typeof Http, process: NodeJS.Process): void {
  const words = process.argv.slice(2);
  const option = (name: string) =>
    words.find((word) => word.startsWith(`--${name}=`))?.slice(name.length + 3) ?? '';
  const { KEST_HOOK_URL = '', KEST_SESSION_ID = '', KEST_HOOK_TOKEN = '' } = process.env;
  const url = option('url') || KEST_HOOK_URL;
  const sessionId = option('session') || KEST_SESSION_ID;
  const token = option('token') || KEST_HOOK_TOKEN;
  const agentType = option('agent') || 'unknown';

  const end = () => process.exit(0);
  const post = (payload: object) => {
    // The tool reads this as "go on".
    if (agentType === 'claude') process.stdout.write('{}');
    if (!sessionId || !token) return end();
    const explicitEvent = option('event');
    const data = writeHookBody({ sessionId, token, agentType, explicitEvent, payload, at: Date.now() });
    postToHook(http, url, data, ANSWER_WAIT_MS).then(end, end);
  };

  const told = words.at(-1) ?? '';
  const lastWord = parseObject(told);
  if (agentType === 'codex' && lastWord) runUsersNotify(option('profile'), told);
  if (lastWord) post(withLastPrompt(lastWord));
  else if (process.stdin.isTTY) post({});
  else readInput(process.stdin, post);
}

/** Codex lists every prompt of the conversation, which grows beyond what can be posted. */
function withLastPrompt(record: object): object {
  const prompts: unknown = Reflect.get(record, 'input-messages');
  return Array.isArray(prompts) ? { ...record, 'input-messages': prompts.slice(-1) } : record;
}

function readInput(input: NodeJS.ReadStream, done: (payload: object) => void): void {
  let text = '';
  let finished = false;
  const finish = () => {
    if (finished) return;
    finished = true;
    done(parseObject(text) ?? {});
  };
  input.setEncoding('utf8');
  input.on('data', (part) => {
    if (text.length < INPUT_LIMIT) text += part;
  });
  input.on('end', finish).on('error', finish);
  setTimeout(finish, INPUT_WAIT_MS);
}

function parseObject(text: string): object | undefined {
  return text.trim().startsWith('{') ? parse(() => JSON.parse(text)) : undefined;
}

function parse<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
