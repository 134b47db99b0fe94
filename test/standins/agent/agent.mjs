// A coding agent to test with. It draws an input box and questions as the real tools do, reports its state in its
// output and posts lifecycle events the way that the tool of its name does:
//   node agent.mjs claude|codex|pi|agy [the tool's own arguments]
// What it is told decides what it does: "run …" asks first, "run later …" once something is typed, "wait …" works until
// Escape, "/exit" ends it, "/fail" ends it with status 3. Anything else gets an answer, "report …" one that is
// longer than the screen; "write <file> <text>" writes that file first. "ask about …" is answered with a question,
// "check the …" with passed tests, and a text that names a debug context with the failure that it holds.
// A text that ends in "and miss the Enter" needs a second one, a question about "… and miss the answer" a second answer.
// With AGENT_INPUT_LOG set, all that is typed is added to a file of that name and its own.
import { appendFileSync, readFileSync, writeFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { lifecycleOf } from './lifecycle.mjs';
import { Screen } from './screen.mjs';

const [tool, ...args] = process.argv.slice(2);
const screen = new Screen(tool);
const tell = inOrder(await lifecycleOf(tool, args));

const REPORT = Array.from({ length: 60 }, (_, line) => `Finding ${line + 1}.`).join('\n');
const REPLIES = [
  ['report', REPORT],
  ['ask about', 'Which database should I use?'],
  ['check the', 'Unit tests passed (12/12)'],
];
const ANSWERS = ['1', 'y', '2', '\x1b'];

let draft = '';
let question = false;
let turn = 0;
let asked = '';
let hasMissed = false;

process.stdin.setRawMode?.(true);
process.stdin.setEncoding('utf8');
process.stdin.on('data', (data) => {
  const keys = keysOf(data);
  if (process.env.AGENT_INPUT_LOG) appendFileSync(`${process.env.AGENT_INPUT_LOG}.${tool}`, keys.join(''));
  for (const key of keys) press(key);
});
process.stdout.on('resize', () => screen.draw(draft));
process.on('SIGHUP', () => end(0));

// A new tool takes a moment before it listens, and asks whether reports are understood.
screen.open();
await tell('SessionStart');
screen.idle(draft);
const firstPrompt = promptOf(args);
if (firstPrompt) submit(firstPrompt);

function press(key) {
  if (misses(key)) return;
  if (question) return answer(key);
  if (key === '\x1b' && turn % 2) return stop();
  if (key === '\x03') return end(0);
  if (key === '\r') return submit(draft);
  if (key === '\x7f') draft = draft.slice(0, -1);
  else if (key === '\x15') draft = '';
  else if (!key.startsWith('\x1b')) draft += key;
  screen.draw(draft);
}

/** As the real tools do while they draw. */
function misses(key) {
  const isMeant = question
    ? ANSWERS.includes(key) && asked.endsWith('miss the answer')
    : key === '\r' && draft.endsWith('miss the Enter');
  hasMissed = isMeant && !hasMissed;
  return hasMissed;
}

async function submit(text) {
  draft = '';
  if (text === '/exit') return end(0);
  if (text === '/fail') return end(3);
  const own = ++turn;
  screen.working(text);
  await tell('UserPromptSubmit', { prompt: text });
  if (text.startsWith('wait')) return;
  const [, file, content] = /^write (\S+) (.*)/.exec(text) ?? [];
  if (file) writeFileSync(file, `${content}\n`);
  if (text.startsWith('run')) {
    await tell('PreToolUse');
    while (text.startsWith('run later') && !draft) await sleep(20);
    question = true;
    asked = text;
    screen.ask(text);
    await tell('PermissionRequest');
    return;
  }
  await sleep(300);
  if (own === turn) await finish(text);
}

async function answer(key) {
  if (!ANSWERS.includes(key)) return;
  question = false;
  if (key === '2' || key === '\x1b') return stop();
  screen.working('running');
  await sleep(100);
  await tell('PostToolUse');
  await finish('run');
}

async function finish(prompt) {
  turn++;
  const reply =
    REPLIES.find(([start]) => prompt.startsWith(start))?.[1] ?? causeIn(prompt) ?? `Answer to ${prompt}`;
  screen.done(reply);
  await tell('Stop', { prompt, reply });
}

function causeIn(prompt) {
  const [, file] = /`([^`]*debug-context\.json)`/.exec(prompt) ?? [];
  if (!file) return undefined;
  const { error, stack_frames } = JSON.parse(readFileSync(file, 'utf8'));
  const cause = stack_frames[0] ?? error;
  return cause ? `The cause is ${cause}` : undefined;
}

/** An interrupted turn ends without a word to the hooks. */
function stop() {
  turn++;
  screen.idle(draft);
}

async function end(status) {
  await tell('SessionEnd');
  screen.close();
  process.exit(status);
}

/** An event goes out when the one before has been taken: a late one would tell of an agent that has ended. */
function inOrder(send) {
  let last = Promise.resolve();
  return (...event) => {
    last = last.then(() => send(...event));
    return last;
  };
}

/** The last word, unless it belongs to an option. */
function promptOf([...words]) {
  const [before = '', last = ''] = ['', ...words].slice(-2);
  const isValue = before.startsWith('-') && before !== '--prompt-interactive';
  return last.startsWith('-') || isValue ? undefined : last;
}

/** Keys one by one; a paste is text, and what a terminal answers is no key. */
function keysOf(data) {
  const keys = data.replace(/\x1b\][^\x07\x1b]*(?:\x07|\x1b\\)|\x1b\[[?>][\d;]*[a-z]/g, '');
  return keys.match(/\x1b\[20[01]~|\x1b\[[\d;]*[A-Za-z~]|[\s\S]/gu) ?? [];
}
