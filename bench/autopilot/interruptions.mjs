// One goal for the real Claude Code, Codex and pi, whose answers speak of interruptions and passwords and quote questions,
// beside a user who types a letter and takes it back, selects and copies words, and scrolls up to read: each step must
// arrive once, the model must see each answer, and the run must end by itself. After Escape the agents must rest until
// Continue, or until the next goal.
//   node bench/autopilot/interruptions.mjs FOLDER
// FOLDER as for realAgents.mjs.
import { mkdirSync, writeFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, startApplication } from '../application.mjs';
import { setUpAgents, startAgentServer } from './agentServer.mjs';
import { bundle } from './sources.mjs';

/**
 * Limit for one call of until, not for the whole run.
 */
const PATIENCE_MS = 120_000;
const TURN_MS = 4000;
/** Longer than a sweep and a review take. */
const QUIET_MS = 12_000;
/**
 * The keys are the steps in the order they are given, the values what the model says after each.
 * The last line of a value is what review looks for, "- Item 39" for the list, whose 40 rows do
 * not fit the 30 rows of the terminal.
 */
const ANSWERS = {
  'the list': Array.from({ length: 40 }, (_, item) => `- Item ${item}`).join('\n'),
  'the first error': 'I renamed the error to Request interrupted.',
  'the next error': 'It is now called\n\nAborted by user',
  'the old question': 'It was this one:\n\nDo you want to proceed?\n❯ 1. Yes\n  2. No\n\nEsc to cancel',
  'the trust question': 'It asks:\n\nDo you trust the files in this folder?\n\nYes, proceed',
  'the field for the password': 'Added the password field. Files: login.html',
  'the last error': 'That one is now called\n\nOperation aborted',
};
const STEPS = Object.keys(ANSWERS);
/** The wheel, a letter, and rows that are dragged over and copied. */
const USES = [
  ['\x1b[<64;5;9M'.repeat(12)],
  ['x', '\x7f'],
  ['\x1b[<0;3;4M', '\x1b[<32;9;9M', '\x1b[<0;40;16m', '\x03'],
];
/**
 * These have no entry in ANSWERS, because work leaves their turns open and there is no answer for
 * the reviewer to have seen.
 */
const HANGS = ['Think it over', 'Think about it again'];

ensureDisplay();
/**
 * work appends to received when a step reaches a model. review counts in asked how often it gave
 * out a step, and puts in unseen the last lines that its request lacked. prepare adds cwd.
 */
const agents = ['claude', 'codex', 'pi'].map((id) => ({ id, received: [], asked: new Map(), unseen: [] }));
/**
 * work and review read this on each call, so a longer list takes effect at once. received is not
 * emptied between goals, hence a new goal hands out just the steps that were added.
 */
let steps = STEPS;
/**
 * The three agents share the scripted answers, so the id in front tells work whose step it is, as
 * in "(pi) Look after the list".
 */
const textFor = ({ id }, step) => `(${id}) Look after ${step}`;
const { ModelServer, callTool, hang } = await import(await bundle('../../../test/standins/modelServer'));
/**
 * One server plays two parts: a request that offers bash is pi asking for its own next turn, the
 * others come from the Autopilot.
 */
const reviewer = await ModelServer.start((request) =>
  (request.tools.includes('bash') ? workAsPi : review)(request),
);
const url = await startAgentServer(work);
/**
 * prepare reads both url and reviewer, so the two servers must be up before the application
 * starts.
 */
const { page, stop } = await startApplication(['shell'], { prepare });
/**
 * Calls a member of the page's codingArea by its name. The name and arguments travel as one array
 * because evaluate passes on a single value.
 */
const ask = (name, ...args) => page.evaluate(([member, given]) => codingArea[member](...given), [name, args]);
const startedAt = Date.now();
let failure;
try {
  for (const { id, cwd } of agents) {
    const terminal = { id, title: id, agentType: id, cwd, projectId: 'shop', autoStartAgent: true };
    await ask('createPty', { ...terminal, cols: 100, rows: 30 });
  }
  for (const { id } of agents)
    await until(`${id} is ready`, async () => (await statusOf(id)) === 'waiting_input');

  const first = await startGoal();
  await until('the run has ended by itself', async () => (await runOf(first)).status === 'completed');
  for (const { id, received, asked, unseen } of agents) {
    // Comparing the joined lists catches a lost step, a doubled one and a wrong order alike.
    if (received.join() !== STEPS.join()) throw new Error(`${id} was told ${received.join(', ')}`);
    if (unseen.length > 0) throw new Error(`The model of ${id} has not seen ${unseen.join(', ')}`);
    console.log(`${id}: each step once; asked for each: ${[...asked.values()].join(', ')}`);
  }

  // The agents have had the seven STEPS by now, so the first thing review gives out is HANGS[0],
  // and its turn stays open until Escape.
  steps = [...STEPS, ...HANGS];
  const second = await startGoal();
  await until('all think', () => agents.every(({ received }) => received.at(-1) === HANGS[0]));
  await interrupt();
  await sleep(QUIET_MS);
  // A step sent in spite of Escape would have been added behind HANGS[0].
  if (agents.some(({ received }) => received.at(-1) !== HANGS[0]))
    throw new Error('Escape was not respected');
  await ask('continueAutopilotGoal', second);
  await until('all go on after Continue', () => agents.every(({ received }) => received.at(-1) === HANGS[1]));

  // The second hanging turn is broken off after its goal has stopped. The one step then left for
  // the third goal is 'the end', which work answers with 'That is done.'
  await ask('stopAutopilotGoal', second);
  await interrupt();
  steps = [...steps, 'the end'];
  const third = await startGoal();
  await until('the next goal has ended', async () => (await runOf(third)).status === 'completed');
  if (agents.some(({ received }) => received.at(-1) !== 'the end'))
    throw new Error('An agent was told nothing');
} catch (error) {
  // Kept rather than thrown again, so that the states and the Autopilot's report can be read from
  // the page while it is still open.
  failure = error;
  for (const { id, received } of agents) {
    console.log(`${id} (${await statusOf(id)}) was told ${received.join(', ')}`);
  }
  for (const { at, sessionId, outcome, request, reason } of await ask('getAutopilotReport'))
    console.log(`  ${at} ${sessionId} ${outcome}: ${request} (${reason})`);
} finally {
  await stop();
  await reviewer.close();
}
const took = `${Math.round((Date.now() - startedAt) / 1000)} s, load ${loadavg()[0].toFixed(1)}`;
console.log(failure ? `FAILED: ${failure.message} (${took})` : `All held (${took})`);
process.exitCode = failure ? 1 : 0;

function prepare(tools) {
  // The tools folder lies two levels below the user data, and the agents' folders go beside the
  // user data, not into it.
  const userData = join(tools, '..', '..');
  const home = join(userData, '..');
  for (const agent of agents) {
    agent.cwd = join(home, agent.id);
    mkdirSync(agent.cwd, { recursive: true });
  }
  setUpAgents({
    installed: resolve(process.argv[2]),
    home,
    tools,
    url,
    folders: agents.map(({ cwd }) => cwd),
  });
  const experimental = { autopilot_check_interval_seconds: 5, autopilot_max_answers: 20 };
  writeFileSync(join(userData, 'settings.json'), JSON.stringify({ experimental }));
  reviewer.serveAllTiers(userData);
}

/** Only a text that has arrived whole and alone counts. */
async function work(prompt) {
  for (const agent of agents) {
    // A step typed behind a leftover letter, or two steps run together, match nothing here. They
    // are then missing from received, and the comparison after the first goal fails.
    const step = steps.find((one) => prompt.trim() === textFor(agent, one));
    if (!step) continue;
    agent.received.push(step);
    if (HANGS.includes(step)) return undefined;
    // Not awaited, since the keys must fall into the running turn. The longest use has four
    // entries: 1000 + 4 × 400 = 2600 ms, which is within the 4000 ms of TURN_MS.
    void disturb(agent);
    await sleep(TURN_MS);
    return { text: ANSWERS[step] ?? 'That is done.' };
  }
  return { text: 'All is well.' };
}

async function workAsPi({ user }) {
  // work gives undefined for the steps in HANGS, and pi's request is then left hanging.
  return (await work(user))?.text ?? hang();
}

async function disturb({ id, received }) {
  await sleep(1000);
  // The step is already counted, so the first one takes USES[1], the letter, the second USES[2],
  // the copying, and the third USES[0], the wheel.
  for (const keys of USES[received.length % USES.length]) {
    await ask('writePty', id, keys);
    await sleep(400);
  }
}

/** It gives one step after the other. */
function review({ system, user, tools, toolResults }) {
  // Enter is pressed once; when the result of that call comes back, the recovery ends.
  if (system.includes('recovery agent'))
    return toolResults.length > 0 ? 'Done' : callTool('send_keys', { keys: ['Enter'] });
  if (system.includes('completion report')) return '{"executiveSummary":"All is there."}';
  if (system.includes('settled with no further')) return '{"status":"completed","reason":"All is there"}';
  // The newline makes the whole path match, not just the beginning of a longer one.
  const agent = agents.find(({ cwd }) => user.includes(`Working directory: ${cwd}\n`));
  if (!agent || !tools.includes('finish_turn_decision'))
    return '{"decision":"escalate","reason":"Unexpected"}';
  // There is no last line before the first step and after steps without an entry in ANSWERS; the
  // check is then left out.
  const lastLine = ANSWERS[agent.received.at(-1)]?.split('\n').at(-1).trim();
  if (lastLine && !user.includes(lastLine)) agent.unseen.push(lastLine);
  // A step is offered again until it has arrived. A count above one in asked is therefore no
  // error, while a second arrival is.
  const step = steps.find((one) => !agent.received.includes(one));
  if (step) agent.asked.set(step, (agent.asked.get(step) ?? 0) + 1);
  const verdict = step ? { action: 'answer', answer: textFor(agent, step) } : { action: 'none' };
  return callTool('finish_turn_decision', { ...verdict, reason: 'As planned' });
}

async function startGoal() {
  const participants = agents.map(({ id }) => ({ sessionId: id }));
  const { goalRun, error } = await ask('startAutopilotGoal', {
    goal: 'Write the guide',
    projectId: 'shop',
    level: 2,
    participants,
  });
  if (error) throw new Error(error);
  return goalRun.id;
}

/**
 * The turns that this breaks are hanging ones, which would not end by themselves.
 */
async function interrupt() {
  await sleep(1500);
  for (const { id } of agents) await ask('writePty', id, '\x1b');
  await sleep(2000);
}

/**
 * Looks every 200 ms. An error thrown by holds ends the wait at once, as when runOf finds no run
 * and its status is read.
 */
async function until(what, holds) {
  for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await sleep(200)) {
    if (await holds()) return console.log(`${Math.round((Date.now() - startedAt) / 1000)} s: ${what}`);
  }
  throw new Error(`Waited for: ${what}`);
}

async function statusOf(id) {
  return (await ask('getTerminalProgram', id))?.status;
}

async function runOf(id) {
  return (await ask('listAutopilotGoals')).find((run) => run.id === id);
}
