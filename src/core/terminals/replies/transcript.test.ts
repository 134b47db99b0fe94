/*
 * Checks that a bookmarked transcript yields only the reply to the prompt typed after the
 * bookmark. Each test gets a temporary configuration folder, which claudeConversations finds
 * through the stubbed environment variable. Bookmarking comes before the new lines are written,
 * because it fixes the byte offset at which reading starts.
 */
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bookmarkHandoffTranscript } from './transcript';

const SESSION = '1e1854aa-39d6-4a94-b7f2-cadc2b690f09';
const CWD = '/home/u/my proj';

let folder: string;
let file: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'pelm-transcript-'));
  vi.stubEnv('CLAUDE_CONFIG_DIR', folder);
  // The folder name is CWD with everything but ASCII letters and digits turned into a dash.
  const project = join(folder, 'projects', '-home-u-my-proj');
  mkdirSync(project, { recursive: true });
  file = join(project, `${SESSION}.jsonl`);
});

afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/**
 * The argument more adds fields to the entry itself, such as isMeta, while message adds them
 * beside the content, such as id and stop_reason.
 */
const entry = (type: string, content: unknown, more: object = {}, message: object = {}) =>
  `${JSON.stringify({ type, sessionId: SESSION, message: { content, ...message }, ...more })}\n`;
const says = (text: string, id: string, more: object = {}) =>
  entry('assistant', [{ type: 'text', text }], {}, { id, ...more });
const PROMPT = entry('user', 'go on');
const TOOL_CALL = entry('assistant', [{ type: 'tool_use' }], {}, { id: 'tool' });
/**
 * A tool's result also has the type user; its block type keeps it from counting as another prompt.
 */
const TOOL_RESULT = entry('user', [{ type: 'tool_result' }]);

/** What the tool writes after the bookmark, and the reply that is read. */
const TURNS: [string, string[], { fullText: string; partial: boolean } | undefined][] = [
  [
    'one message in two parts',
    [PROMPT, says('a', '1'), says('b', '1')],
    { fullText: 'a\nb', partial: false },
  ],
  [
    'an answer after a tool',
    [PROMPT, says('I look', '1'), TOOL_CALL, TOOL_RESULT, says('b', '2')],
    { fullText: 'b', partial: false },
  ],
  [
    'an answer that was cut off',
    [PROMPT, says('a', '1', { stop_reason: 'max_tokens' })],
    { fullText: 'a', partial: true },
  ],
  [
    'notes and broken lines',
    ['{"half\n', entry('user', 'x', { isMeta: true }), PROMPT, says('a', '1')],
    { fullText: 'a', partial: false },
  ],
  ['another prompt in between', [PROMPT, says('a', '1'), entry('user', 'stop')], undefined],
  ['another prompt first', [entry('user', 'stop'), says('a', '1')], undefined],
  ['no answer yet', [PROMPT, TOOL_CALL], undefined],
];

test.each(TURNS)('%s', async (_, lines, reply) => {
  // The older turn has the same prompt, so reading from the start of the file would meet that
  // prompt twice and give up.
  writeFileSync(file, PROMPT + says('an older answer', '0'));
  const read = bookmarkHandoffTranscript('claude', CWD, 'go on', SESSION);
  appendFileSync(file, lines.join(''));
  expect(await read?.()).toEqual(reply);
});

test('reads a transcript that is created later, and none of other tools', async () => {
  const read = bookmarkHandoffTranscript('claude', CWD, 'go on', SESSION);
  // A missing file gives offset 0 and a failed read gives undefined, so the same reader can be
  // called again once the file exists.
  expect(await read?.()).toBeUndefined();
  writeFileSync(file, PROMPT + says('a', '1'));
  expect(await read?.()).toEqual({ fullText: 'a', partial: false });
  expect(bookmarkHandoffTranscript('codex', CWD, 'go on', SESSION)).toBeUndefined();
  // An id that is no UUID is refused before it becomes part of a path.
  expect(bookmarkHandoffTranscript('claude', CWD, 'go on', '../../etc')).toBeUndefined();
});

test('a terminal that was started through a link finds the transcript of the real folder', async () => {
  const link = join(folder, 'link');
  symlinkSync(dirname(file), link);
  // The folder is named after the resolved path, so a lookup by the link's own name would miss
  // this transcript.
  const conversations = join(folder, 'projects', realpathSync(link).replace(/[^A-Za-z0-9]/g, '-'));
  mkdirSync(conversations);
  const read = bookmarkHandoffTranscript('claude', link, 'go on', SESSION);
  writeFileSync(join(conversations, `${SESSION}.jsonl`), PROMPT + says('a', '1'));
  expect(await read?.()).toEqual({ fullText: 'a', partial: false });
});
