// Goals left alone with the real Claude Code, which asks before each of its edits, in panes of several widths: how many
// end by themselves? Both models are scripted.
//   node bench/autopilot/edits.mjs FOLDER [goals in each width]
// FOLDER is as for realAgents.mjs.
import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, startApplication } from '../application.mjs';
import { setUpAgents, startAgentServer } from './agentServer.mjs';
import { bundle } from './sources.mjs';

/**
 * One limit for a pane's start and its goal together, so a slow start leaves the goal less time.
 */
const PATIENCE_MS = 150_000;
const WIDTHS = [80, 120, 200];
const AT_ONCE = 4;
const STEPS = ['Build the cart', 'Build the checkout'];
const EDITS_PER_STEP = 3;

ensureDisplay();
const [, , installed, count = '20'] = process.argv;
/**
 * With 20 goals this gives 60 panes, and the widths take turns in the queue. `steps` holds the
 * steps whose prompts have reached the agent.
 */
const panes = Array.from({ length: Number(count) }, (_, index) =>
  WIDTHS.map((cols) => ({ id: `pane-${cols}-${index}-`, cols, steps: new Set() })),
).flat();
const { ModelServer, callTool } = await import(await bundle('../../../test/standins/modelServer'));
const reviewer = await ModelServer.start(review);
const url = await startAgentServer(work);
/**
 * Both servers must be up by now: `prepare` runs during this call, and it needs `url` and
 * `reviewer`. It also sets environment variables, which the application inherits when it is
 * spawned after that.
 */
const { page, stop } = await startApplication(['shell'], { prepare });
/**
 * Playwright hands a single argument to the page, so the member's name and its arguments travel in
 * one array.
 */
const ask = (name, ...args) => page.evaluate(([member, given]) => codingArea[member](...given), [name, args]);
const ended = Object.fromEntries(WIDTHS.map((cols) => [cols, 0]));
/**
 * The queue that the four workers share. Taking a pane is synchronous, so no two of them get the
 * same one.
 */
const waiting = [...panes];
try {
  await Promise.all(Array.from({ length: AT_ONCE }, workOff));
} finally {
  await stop();
  await reviewer.close();
}
for (const [cols, goals] of Object.entries(ended))
  console.log(`${cols} columns: ${goals} of ${count} goals ended by themselves`);
console.log(`Load ${loadavg()[0].toFixed(1)}`);
process.exitCode = Object.values(ended).every((goals) => goals === Number(count)) ? 0 : 1;

function prepare(tools) {
  const userData = join(tools, '..', '..');
  const home = join(userData, '..');
  for (const pane of panes) {
    // `work` and `review` need this folder as well: one names the files in it, and the other
    // recognises the pane by it.
    pane.cwd = join(home, pane.id);
    mkdirSync(pane.cwd);
    spawnSync('git', ['init', '-q'], { cwd: pane.cwd });
  }
  setUpAgents({ installed: resolve(installed), home, tools, url, folders: panes.map(({ cwd }) => cwd) });
  const experimental = { autopilot_check_interval_seconds: 15 };
  writeFileSync(join(userData, 'settings.json'), JSON.stringify({ experimental }));
  reviewer.serveAllTiers(userData);
}

/** Each step makes a file, and then changes it. */
function work(prompt, conversation) {
  // Several agents share this server. The pane's id in brackets, which `review` puts before each
  // step, tells whose conversation this is, even when the latest message is only a tool's result.
  const said = JSON.stringify(conversation);
  const pane = panes.find(({ id }) => said.includes(`(${id}) `));
  // Only a prompt that is exactly one of the reviewer's answers begins a step; a tool's result
  // gives -1, and so does a conversation without a pane.
  const step = STEPS.findIndex((text) => prompt.trim() === `(${pane?.id}) ${text}`);
  if (step >= 0) pane.steps.add(step);
  // Counts the results in the whole conversation, so it runs on from the first step into the
  // second.
  const edits = said.split('"type":"tool_result"').length - 1;
  const isResult = conversation.at(-1).content?.some?.(({ type }) => type === 'tool_result');
  // A new step goes on even at a multiple of three, where a mere result ends the turn. After the
  // third result the first step is done; the second step's prompt then comes with the same count
  // of 3 and starts `step1.ts`.
  if (!pane || (step < 0 && (!isResult || edits % EDITS_PER_STEP === 0))) return { text: 'That is done.' };
  const file_path = join(pane.cwd, `step${Math.floor(edits / EDITS_PER_STEP)}.ts`);
  // Part 0 writes the file, and parts 1 and 2 each change one line. With 4 results the next edit
  // is part 1 of `step1.ts`, which turns `price1 = 1;` into `price1 = 100;`.
  const part = edits % EDITS_PER_STEP;
  const content = Array.from({ length: 8 }, (_, line) => `export const price${line} = ${line};\n`).join('');
  const change = {
    file_path,
    old_string: `price${part} = ${part};`,
    new_string: `price${part} = ${part}00;`,
  };
  const call =
    part === 0 ? { name: 'Write', input: { file_path, content } } : { name: 'Edit', input: change };
  return { text: 'I go on.', call };
}

/**
 * Tells the application's questions apart by their wording and tools. The two about the whole goal
 * come first, since a question without the decision tool is otherwise taken for a request to
 * approve something.
 */
function review({ system, user, tools }) {
  if (system.includes('completion report')) return '{"executiveSummary":"Both steps are done."}';
  if (system.includes('settled with no further')) return '{"status":"completed","reason":"All is there"}';
  if (!tools.includes('finish_turn_decision')) return '{"decision":"approve","reason":"Part of the goal"}';
  const pane = panes.find(({ cwd }) => user.includes(`Working directory: ${cwd}\n`));
  // Goes by the prompts that have arrived, not by the answers given: a step whose text never
  // reached the agent is offered again.
  const next = STEPS.findIndex((_, step) => !pane.steps.has(step));
  const verdict = next < 0 ? { action: 'none' } : { action: 'answer', answer: `(${pane.id}) ${STEPS[next]}` };
  return callTool('finish_turn_decision', { ...verdict, reason: 'The next step' });
}

async function workOff() {
  for (let pane = waiting.shift(); pane; pane = waiting.shift()) {
    const problem = await reach(pane);
    if (problem) console.log(`${pane.id}: ${problem}`);
    else ended[pane.cols]++;
  }
}

/** Answers what was wrong. */
async function reach({ id, cwd, cols }) {
  await ask('createPty', { id, title: id, agentType: 'claude', cwd, cols, rows: 40, autoStartAgent: true });
  const isReady = async () => (await ask('getTerminalProgram', id))?.status === 'waiting_input';
  const end = Date.now() + PATIENCE_MS;
  while (!(await isReady()) && Date.now() < end) await sleep(500);
  // The pane's id also serves as the project, so goals that run at the same time have a project
  // each.
  const request = { goal: 'Build the shop', projectId: id, level: 2, participants: [{ sessionId: id }] };
  const { goalRun, error } = await ask('startAutopilotGoal', request);
  let run = goalRun;
  while (run?.status === 'running' && Date.now() < end) {
    await sleep(1000);
    run = (await ask('listAutopilotGoals')).find((one) => one.id === run.id);
    // Nobody is there to answer, so waiting on would only use up the time. The run still counts as
    // running, is stopped below and is reported as a failure.
    if (run.participants[0].state === 'waiting_user') break;
  }
  const [decision] = (await ask('listAutopilotDecisions')).filter(({ sessionId }) => sessionId === id);
  if (run?.status === 'running') await ask('stopAutopilotGoal', run.id);
  await ask('killPty', id);
  // Where the goal could not be started there is no run, and the error is answered before its
  // fields are read.
  if (run?.status !== 'completed')
    return error ?? `${run.status}, ${run.participants[0].state}: ${decision?.autopilotReason}`;
  // The scripted reviewer's word is not enough: each file must also hold the last edit of its
  // step, `price2 = 200`.
  const isDone = STEPS.every((_, step) =>
    readFileSync(join(cwd, `step${step}.ts`), 'utf8').includes('2 = 200'),
  );
  return isDone ? undefined : 'completed, but not all edits are there';
}
