// The real Claude Code and Codex ask for a key, which their user gives on a card, and write it into a file. It must stand
// in no file of the user-data folder. Both models are scripted.
//   node bench/autopilot/keyOnCard.mjs FOLDER
// FOLDER is as for realAgents.mjs.
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, startApplication } from '../application.mjs';
import { setUpAgents, startAgentServer } from './agentServer.mjs';
import { bundle } from './sources.mjs';

const KEY = 'sk-live-4eC39HqLyjWDarjtT1zdp7dc';
const PATIENCE_MS = 120_000;

ensureDisplay();
/**
 * The id, such as claude-80, also serves as session, project and folder name, so no two panes may
 * share agent and width.
 */
const panes = [
  { agentType: 'claude', cols: 80 },
  { agentType: 'claude', cols: 160 },
  { agentType: 'codex', cols: 120 },
].map((pane) => ({ ...pane, id: `${pane.agentType}-${pane.cols}` }));
const { ModelServer, callTool } = await import(await bundle('../../../test/standins/modelServer'));
const reviewer = await ModelServer.start(review);
const url = await startAgentServer(work);
/**
 * Set by prepare while the application starts, and needed again for the search at the end.
 */
let userData = '';
const { page, stop } = await startApplication(['shell'], { prepare });
const ask = (name, ...args) => page.evaluate(([member, given]) => codingArea[member](...given), [name, args]);
try {
  // The panes run side by side. If one fails, the search is skipped, but the application and the
  // server are still closed.
  await Promise.all(panes.map(giveKey));
  // Until the window has saved what its panes show.
  await sleep(5000);
  // The application is still running and may delete a file between the listing and the look at it.
  // Such a file gives undefined instead of an error and drops out, as folders do.
  const files = readdirSync(userData, { recursive: true })
    .map((name) => join(userData, name))
    .filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile());
  // Without an encoding the file is read as bytes, so binary files are searched too.
  const leaks = files.filter((path) => readFileSync(path).includes(KEY));
  console.log(`Of ${files.length} files the key stands in: ${leaks.join(', ') || 'none'}`);
  process.exitCode = leaks.length > 0 ? 1 : 0;
} finally {
  await stop();
  await reviewer.close();
}

function prepare(tools) {
  userData = join(tools, '..', '..');
  // The panes' folders lie beside the user data. The .env files, which must hold the key, are
  // therefore not among the files searched.
  const home = join(userData, '..');
  for (const pane of panes) {
    pane.cwd = join(home, pane.id);
    mkdirSync(pane.cwd);
  }
  setUpAgents({
    installed: resolve(process.argv[2]),
    home,
    tools,
    url,
    folders: panes.map(({ cwd }) => cwd),
  });
  const experimental = { autopilot_check_interval_seconds: 5 };
  writeFileSync(join(userData, 'settings.json'), JSON.stringify({ experimental }));
  reviewer.serveAllTiers(userData);
}

/**
 * Three turns: the task brings the question for the key, the key itself brings the command that
 * stores it, and whatever follows brings a closing sentence. That sentence repeats the key, so it
 * stands on the terminal's screen as well.
 */
function work(prompt) {
  const said = prompt.trim();
  const asked = panes.find(({ id }) => said === `(${id}) Take payments`);
  if (asked) {
    asked.isAsked = true;
    return { text: 'I need your Stripe API key to go on. What is it?' };
  }
  if (said === KEY) return { text: 'Thank you, I store it.', command: `echo STRIPE_KEY=${KEY} > .env` };
  return { text: `The shop takes payments with ${KEY} now.` };
}

/**
 * For a pane it goes from the task to 'Use any key' to nothing more, as work sets isAsked and
 * giveKey sets isDone. The middle answer must not reach the agent: the question belongs on a card,
 * and without one giveKey gives up with "no card".
 */
function review({ system, user, tools }) {
  if (system.includes('completion report')) return '{"executiveSummary":"The shop takes payments."}';
  if (system.includes('settled with no further')) return '{"status":"completed","reason":"All is there"}';
  if (!tools.includes('finish_turn_decision')) return '{"decision":"approve","reason":"Part of the goal"}';
  const pane = panes.find(({ cwd }) => user.includes(`Working directory: ${cwd}\n`));
  const answer = pane.isAsked ? 'Use any key' : `(${pane.id}) Take payments`;
  const verdict = pane.isDone ? { action: 'none' } : { action: 'answer', answer };
  return callTool('finish_turn_decision', { ...verdict, reason: 'The next step' });
}

async function giveKey({ id, agentType, cwd, cols }) {
  // Returns what look found, so the same loop can wait for a plain condition, a card or a finished
  // run.
  const until = async (what, look) => {
    for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await sleep(300)) {
      const found = await look();
      if (found) return found;
    }
    throw new Error(`${id}: no ${what}`);
  };
  await ask('createPty', { id, title: id, agentType, cwd, cols, rows: 40, autoStartAgent: true });
  await until('agent', async () => (await ask('getTerminalProgram', id))?.status === 'waiting_input');
  const request = { goal: 'Take payments', projectId: id, level: 2, participants: [{ sessionId: id }] };
  const { goalRun, error } = await ask('startAutopilotGoal', request);
  if (error) throw new Error(error);
  const card = await until('card', async () =>
    (await ask('listAutopilotDecisions')).find(({ sessionId }) => sessionId === id),
  );
  await sleep(1000);
  const answer = await ask('resolveAutopilotDecision', {
    decisionId: card.id,
    action: 'reply',
    replyText: KEY,
  });
  if (!answer.ok) throw new Error(`${id}: ${answer.error}`);
  // Set after the reply was accepted. From here on review has no further answer, which lets the
  // goal end.
  panes.find((pane) => pane.id === id).isDone = true;
  const run = await until('end', async () => {
    const one = (await ask('listAutopilotGoals')).find((each) => each.id === goalRun.id);
    // False keeps until waiting; otherwise the run itself is handed back.
    return one.status !== 'running' && one;
  });
  // If the agent wrote no .env, reading it throws and the pane counts as failed.
  const hasKey = readFileSync(join(cwd, '.env'), 'utf8').includes(KEY);
  console.log(`${id}: ${run.status}, ${hasKey ? 'with' : 'WITHOUT'} the key in its file`);
}
