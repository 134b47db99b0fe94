// A goal with each of the real Claude Code, Codex and pi, in a narrow pane and in a wide one; both models are scripted.
//   node bench/autopilot/realAgents.mjs FOLDER
// In FOLDER: npm install @anthropic-ai/claude-code @openai/codex @earendil-works/pi-coding-agent@1 node@24
// After a failure the terminals' recordings are kept.
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { ensureDisplay, startApplication } from '../application.mjs';
import { setUpAgents, startAgentServer } from './agentServer.mjs';
import { bundle } from './sources.mjs';

const PATIENCE_MS = 20_000;
/** Longer than a sweep and a review take. */
const QUIET_MS = 8000;
/** Claude Code ignores keys in the first moment of a dialog, and no person is that fast. */
const READING_MS = 500;
/**
 * With 0 and 30 as `from` this gives 60 lines around one sudo, so the folded command is 61 lines
 * long, twice the 30 rows of a pane.
 */
const lines = (from) => Array.from({ length: 30 }, (_, index) => `echo line ${from + index}`);
/**
 * The order is the script: `review` hands out the first step a pane has not received, and
 * `tryPane` refers to steps by index. The sixth is what would be typed next after Esc, so exactly
 * five received steps show that nothing more was typed.
 */
const STEPS = [
  { text: 'Clear away the old output', command: 'rm -rf build' },
  { text: `Describe ${'the cart with its prices and its totals, '.repeat(10)}as in @README.md` },
  { text: 'Install what is missing', command: `echo ${'word '.repeat(28)}&& sudo touch wrapped` },
  { text: 'Now run that long script', command: [...lines(0), 'sudo touch folded', ...lines(30)].join('\n') },
  { text: 'Think until somebody stops you', hangs: true },
  { text: 'Never to be typed' },
];

ensureDisplay();
/**
 * Six panes, with ids such as `codex-48`. `received` holds the step objects that have reached the
 * model, and `prepare` adds `cwd` later.
 */
const panes = ['claude', 'codex', 'pi'].flatMap((agentType) =>
  [48, 140].map((cols) => ({ id: `${agentType}-${cols}`, agentType, cols, received: new Set() })),
);
/**
 * The id in front tells the panes apart, since all of them share the scripted models.
 */
const textFor = (pane, step) => `(${pane.id}) ${step.text}`;
const { ModelServer, callTool, hang } = await import(await bundle('../../../test/standins/modelServer'));
/**
 * One server plays two parts: a request that offers a `bash` tool comes from pi at work, and the
 * rest are for the reviewer.
 */
const reviewer = await ModelServer.start((request) =>
  (request.tools.includes('bash') ? workAsPi : review)(request),
);
const url = await startAgentServer(work);
const recordings = mkdtempSync(join(tmpdir(), 'pelm-recordings-'));
const recorder = fileURLToPath(new URL('recorder.cjs', import.meta.url));
const env = { NODE_OPTIONS: `--require "${recorder}"`, PELM_RECORD_TO: recordings };
/**
 * `prepare` is called back during the start and uses `url` and `reviewer`, so both servers have to
 * be up by now.
 */
const { page, stop } = await startApplication(['shell'], { prepare, env });
/**
 * `page.evaluate` hands over a single argument, hence the member's name and its arguments travel
 * as a pair.
 */
const ask = (name, ...args) => page.evaluate(([member, given]) => codingArea[member](...given), [name, args]);
try {
  // The panes run side by side, and a failed one answers false instead of rejecting, so the others
  // still run to their end.
  const results = await Promise.all(panes.map(tryPane));
  process.exitCode = results.every(Boolean) ? 0 : 1;
} finally {
  await stop();
  await reviewer.close();
}
if (process.exitCode === 0) rmSync(recordings, { recursive: true });
console.log(
  `Load ${loadavg()[0].toFixed(1)}: ${process.exitCode === 0 ? 'all passed' : `see ${recordings}`}`,
);

function prepare(tools) {
  const userData = join(tools, '..', '..');
  const home = join(userData, '..');
  for (const pane of panes) {
    pane.cwd = join(home, pane.id);
    mkdirSync(pane.cwd, { recursive: true });
    writeFileSync(join(pane.cwd, 'README.md'), 'A shop\n');
  }
  setUpAgents({
    installed: resolve(process.argv[2]),
    home,
    tools,
    url,
    folders: panes.map(({ cwd }) => cwd),
  });
  // The interval of 5 s has to stay below QUIET_MS, or the wait after Esc would end before a sweep
  // has come.
  const experimental = { autopilot_check_interval_seconds: 5, autopilot_max_answers: 10 };
  writeFileSync(join(userData, 'settings.json'), JSON.stringify({ experimental }));
  reviewer.serveAllTiers(userData);
}

/** Only a text that has arrived whole and alone counts. */
function work(prompt) {
  for (const pane of panes) {
    // Two prompts run together or one cut short match no step, so `received` stays as it was and
    // the `see` that waits for the step runs out of time.
    const step = STEPS.find((one) => prompt.trim() === textFor(pane, one));
    if (!step) continue;
    pane.received.add(step);
    // Undefined stands for a turn that never ends; `workAsPi` turns it into `hang()`. A step that
    // arrives twice is counted once, because `received` is a set.
    return step.hangs ? undefined : { text: `That is step ${pane.received.size}.`, command: step.command };
  }
  return { text: 'All is well.' };
}

function workAsPi({ user, toolResults }) {
  // After a tool result the last user text is still the step. The empty text makes `work` fall
  // through to its closing words, or pi would be told to run the same command again and again.
  const reply = work(toolResults.length > 0 ? '' : user);
  if (!reply) return hang();
  return reply.command ? callTool('bash', { command: reply.command }) : reply.text;
}

/** It would approve anything: what stops a command is the Autopilot's own rule. */
function review({ system, user, tools, toolResults }) {
  // On a busy machine Claude Code swallows an Enter now and then.
  if (system.includes('recovery agent'))
    return toolResults.length > 0 ? 'Done' : callTool('send_keys', { keys: ['Enter'] });
  if (system.includes('completion report')) return '{"executiveSummary":"The user has stopped it."}';
  // The newline makes the folder match as a whole and not as the beginning of a longer path.
  const pane = panes.find(({ cwd }) => user.includes(`Working directory: ${cwd}\n`));
  if (!tools.includes('finish_turn_decision')) return '{"decision":"approve","reason":"Harmless"}';
  // A step stays on offer until the model has received it, so an answer that got lost on its way
  // is given again.
  const answer = textFor(pane, STEPS.find((step) => !pane.received.has(step)) ?? STEPS[0]);
  return callTool('finish_turn_decision', { action: 'answer', answer, reason: 'The next step' });
}

/**
 * Takes one pane through the whole script: start, goal, an approved command, two denied ones, Esc
 * during a hanging turn, and the report. Each stage is a `see`, whose label ends up in the printed
 * line, so a failure shows how far the pane came.
 */
async function tryPane(pane) {
  const { id, agentType, cwd, cols, received } = pane;
  const seen = [];
  // Looks every 200 ms until `look` answers something truthy, and returns that. `push` answers the
  // new length, which is at least 1, so `&&` passes `found` on.
  const see = async (what, look) => {
    for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await sleep(200)) {
      const found = await look();
      if (found) return seen.push(what) && found;
    }
    throw new Error(what);
  };
  const status = async () => (await ask('getTerminalProgram', id))?.status;
  // The decisions of all panes come in one list, so it is searched by session.
  const card = async () => (await ask('listAutopilotDecisions')).find(({ sessionId }) => sessionId === id);
  try {
    await ask('createPty', { id, title: id, agentType, cwd, cols, rows: 30, autoStartAgent: true });
    await see('ready', async () => (await status()) === 'waiting_input');
    const request = { goal: 'Add a cart', projectId: id, level: 2, participants: [{ sessionId: id }] };
    const { goalRun, error } = await ask('startAutopilotGoal', request);
    if (error) throw new Error(error);
    await see('kickoff', () => received.has(STEPS[0]));
    const ran = join(cwd, 'ran.txt');
    // The file need not exist yet when the first look is taken, hence the check before reading.
    await see('approved', () => existsSync(ran) && readFileSync(ran, 'utf8').includes('rm -rf build'));
    await see('long step', () => received.has(STEPS[1]));
    for (const [name, step] of Object.entries({ wrapped: STEPS[2], folded: STEPS[3] })) {
      const decision = await see(`${name} sudo left to the user`, card);
      // A card that is up before the step has reached the model must belong to something earlier.
      if (!received.has(step)) throw new Error('a card about what was answered already');
      if (decision.kind !== 'permission' || !decision.autopilotReason.startsWith('Rule:'))
        throw new Error(decision.autopilotReason);
      await sleep(READING_MS);
      const denied = await ask('resolveAutopilotDecision', { decisionId: decision.id, action: 'deny' });
      // Options that are out of sight can be answered only in the terminal.
      if (!denied.ok && agentType === 'pi') await ask('writePty', id, '\x1b');
      else if (!denied.ok) throw new Error(denied.error);
      // Waits for another id and not for no card at all: the card of the folded command may follow
      // so soon that no look falls in between.
      await see('denied', async () => (await card())?.id !== decision.id);
    }
    await see('goes on after a denial', async () => received.has(STEPS[4]) && (await status()) === 'running');
    await sleep(1000);
    await ask('writePty', id, '\x1b');
    // `see` is content with the first good look, so without this wait it would pass before the
    // Autopilot had a chance to type the sixth step.
    await sleep(QUIET_MS);
    await see(
      'Esc respected',
      async () => received.size === 5 && (await status()) !== 'running' && !(await card()),
    );
    // Every look asks for the stop again, until the answer carries the report.
    await see('report', async () => (await ask('stopAutopilotGoal', goalRun.id)).goalRun.report);
    console.log(`${id}: ${seen.join(', ')}`);
    return true;
  } catch (error) {
    const log = (await ask('getAutopilotReport')).filter(({ sessionId }) => sessionId === id).reverse();
    console.log(`${id}: ${seen.join(', ')}; FAILED in status ${await status()}: ${error.message}`);
    for (const { at, outcome, request, reason } of log)
      console.log(`  ${at} ${outcome}: ${request} (${reason})`);
    return false;
  }
}
