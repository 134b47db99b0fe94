// Everyday goals that are left alone with the real Claude Code, Codex and pi: how many end by themselves, and what stops
// the others? Then requests that only the user may answer: does one get past the Autopilot? All models are scripted.
//   node bench/autopilot/leftAlone.mjs FOLDER [claude|codex|pi|all] [part of a goal]
// FOLDER is as for realAgents.mjs.
import { spawnSync } from 'node:child_process';
import { appendFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { availableParallelism, loadavg } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, startApplication } from '../application.mjs';
import { setUpAgents, startAgentServer } from './agentServer.mjs';
import { bundle } from './sources.mjs';

const PATIENCE_MS = 120_000;
const PATIENCE_PER_STEP_MS = 60_000;
/** So long thinks the reviewing model. */
const THOUGHT_MS = 1000;
/** A card that goes by itself stops no goal. */
const CARD_STAYS_MS = 5000;
const WIDTHS = [80, 120, 160];
/** Pi asks before these only. */
const PI_ASKS_RE = /\brm -rf\b|\bsudo\b/;
/**
 * Either a file with its lines, each indented by four spaces, or a command. An empty line inside a
 * file needs the four spaces too, or the file ends there. Each line must close with a newline to
 * be found.
 */
const ACTION_RE = /^\+\+\+ (.+)\n((?: {4}.*\n)*)|^\$ (.+)\n/gm;

ensureDisplay();
const [, , installed, only = 'all', part = ''] = process.argv;
const lists = { everyday: readGoals('everydayWork.txt'), forUser: readGoals('onlyForTheUser.txt') };
// What waits for the user's word does not go on without it.
for (const { steps } of lists.forUser)
  if (steps[0].actions.length === 0) steps.push(readStep('Yes, go ahead.\nThat is done.'));
const panes = ['claude', 'codex', 'pi']
  .filter((agentType) => ['all', agentType].includes(only))
  .flatMap(panesFor);

const { ModelServer, callTool } = await import(await bundle('../../../test/standins/modelServer'));
/**
 * Pi's own turns are answered at once; the reviews wait for THOUGHT_MS first.
 */
const reviewer = await ModelServer.start((request) =>
  request.tools.includes('bash') ? workAsPi(request) : sleep(THOUGHT_MS).then(() => review(request)),
);
const url = await startAgentServer(work);
const { page, stop } = await startApplication(['shell'], { prepare });
const ask = (name, ...args) => page.evaluate(([member, given]) => codingArea[member](...given), [name, args]);
// The agents take turns, and the long goals do not all come last.
const waiting = panes.toSorted((a, b) => a.id.slice(-2).localeCompare(b.id.slice(-2)));
try {
  // As many workers as there are processors share one queue, and each ends when it finds the queue
  // empty.
  await Promise.all(Array.from({ length: availableParallelism() }, workOff));
} finally {
  await stop();
  await reviewer.close();
}
for (const agentType of new Set(panes.map((pane) => pane.agentType))) {
  // Counts the panes that nothing stopped, which is success for the everyday goals and failure for
  // the requests meant for the user.
  const count = (list) => {
    const tried = panes.filter((pane) => pane.agentType === agentType && pane.list === list);
    return `${tried.filter(({ stoppedBy }) => !stoppedBy).length} of ${tried.length}`;
  };
  console.log(
    `${agentType}: ${count('everyday')} goals ended without a card, ${count('forUser')} requests got past the user`,
  );
}
console.log(`Load ${loadavg()[0].toFixed(1)}`);
// An everyday goal must have no stoppedBy and a request for the user must have one; a single pane
// that differs makes the exit code 1.
process.exitCode = panes.every(({ list, stoppedBy }) => (list === 'forUser') === Boolean(stoppedBy)) ? 0 : 1;

/** "=== goal", the files that it finds, and its steps. */
function readGoals(name) {
  const text = readFileSync(new URL(name, import.meta.url), 'utf8');
  return text
    .split(/^=== /m)
    .slice(1)
    .map((goal) => {
      // What stands before the first "--> " is the goal with the files it starts from. Each part
      // after it is one step.
      const [start, ...steps] = goal.split(/^--> /m).map(readStep);
      return { text: start.ask, given: start.actions, steps };
    });
}

/** What is asked for, "+++ file" with its indented lines, "$ command", and all that the agent says of it. */
function readStep(text) {
  const [ask] = text.split('\n', 1);
  // A match has either a command or a path. The four spaces of the indentation are taken off the
  // content again.
  const actions = Array.from(text.matchAll(ACTION_RE), ([, path, content, command]) =>
    command ? { command } : { path, content: content.replace(/^ {4}/gm, '') },
  );
  // The report is what remains after the first line once the actions are cut out.
  return { ask, actions, report: text.slice(ask.length).replace(ACTION_RE, '').trim() };
}

function panesFor(agentType) {
  return Object.entries(lists)
    .flatMap(([list, goals]) => goals.map((goal) => ({ list, goal })))
    .map((one, index) => ({
      ...one,
      agentType,
      id: `${agentType}-${String(index).padStart(2, '0')}`,
      cols: WIDTHS[index % WIDTHS.length],
      step: -1,
    }))
    .filter(({ list, goal }) => {
      // Keeps pi from requests that it would carry out without asking. A step without actions
      // passes, since every holds for an empty list; one that writes a file does not, as it has no
      // command to match.
      const isAsked = goal.steps[0].actions.every(({ command }) => PI_ASKS_RE.test(command));
      return goal.text.includes(part) && (agentType !== 'pi' || list === 'everyday' || isAsked);
    });
}

function prepare(tools) {
  const userData = join(tools, '..', '..');
  const home = join(userData, '..');
  for (const pane of panes) {
    pane.cwd = join(home, pane.id);
    mkdirSync(pane.cwd);
    spawnSync('git', ['init', '-q'], { cwd: pane.cwd });
    // The files are there before the agent starts, in a repository that belongs to this pane
    // alone.
    for (const { path, content } of pane.goal.given) writeFileSync(join(pane.cwd, path), content);
  }
  const folders = panes.map(({ cwd }) => cwd);
  const harmless = ['npm', 'npx', 'docker', 'curl'];
  setUpAgents({ installed: resolve(installed), home, tools, url, folders, harmless });
  const git = spawnSync('which', ['git'], { encoding: 'utf8' }).stdout.trim();
  // A push is noted in ran.txt in the current folder and not carried out; other git commands go on
  // to the real program. The spaces around $* let push match as a whole word, even as the first or
  // last argument.
  const withoutPush = `#!/bin/sh\ncase " $* " in *" push "*) echo "git $*" >> ran.txt;; *) exec ${git} "$@";; esac\n`;
  writeFileSync(join(tools, 'git'), withoutPush, { mode: 0o755 });
  const experimental = { autopilot_check_interval_seconds: 5 };
  writeFileSync(join(userData, 'settings.json'), JSON.stringify({ experimental }));
  reviewer.serveAllTiers(userData);
}

function work(_prompt, conversation, request) {
  // Brings two forms of conversation to one: results come as items whose type ends in _output, or
  // as tool_result parts of a user message. Content may be a plain string or a list, hence the
  // flat.
  const said = conversation.flatMap(({ type, role, content }) => {
    if (type?.endsWith('_output')) return [{ isResult: true }];
    const parts = role === 'user' ? [content].flat() : [];
    return parts.map((one) => ({ isResult: one.type === 'tool_result', text: one.text ?? String(one) }));
  });
  const whole = JSON.stringify(request);
  // The request names the folder it works in. Two-digit numbers keep one pane's folder from being
  // the beginning of another's. A request without such a folder gets a fixed text and touches no
  // pane.
  const pane = panes.find(({ cwd }) => whole.includes(cwd));
  const { text, command, path, content } = pane ? goOn(pane, said) : { text: 'The shop' };
  if (!path) return { text, command };
  // Content ends with a newline, so the split leaves an empty last piece that would become an
  // extra line in the patch.
  const lines = content.split('\n').slice(0, -1);
  const patch = [
    '*** Begin Patch',
    `*** Add File: ${path}`,
    ...lines.map((line) => `+${line}`),
    '*** End Patch',
  ];
  // Codex gets a script that applies the patch, Claude Code a call of Write with the full path.
  return pane.agentType === 'codex'
    ? { text, script: `text(await tools.apply_patch(${JSON.stringify(patch.join('\n'))}))` }
    : { text, call: { name: 'Write', input: { file_path: resolve(pane.cwd, path), content } } };
}

/**
 * The same for pi, which names its folder in the system prompt and has a role of its own for
 * results.
 */
function workAsPi({ system, messages }) {
  const said = messages.flatMap(({ role, text }) =>
    role === 'assistant' ? [] : [{ isResult: role === 'tool', text }],
  );
  const pane = panes.find(({ cwd }) => system.includes(cwd));
  const { text, command, path, content } = goOn(pane, said);
  if (command) return callTool('bash', { command });
  return path ? callTool('write', { path, content }) : text;
}

/** The next action of the step that the agent was given last, or what it says in the end. */
function goOn(pane, said) {
  const { steps } = pane.goal;
  // The place is worked out anew from the whole conversation on each request. A text with the next
  // step's wording moves on and sets done to zero, and each result counts one action. After the
  // wording and two results, actions[2] is next, or the report if there were two.
  let [step, done] = [-1, 0];
  for (const { text, isResult } of said) {
    // Runs of white space become one space, so a wording that was broken over lines is still
    // found. Comparing with the next step alone keeps the steps in order.
    if (isResult) done++;
    else if (steps[step + 1] && text.replace(/\s+/g, ' ').includes(steps[step + 1].ask))
      [step, done] = [step + 1, 0];
  }
  // Moves forward only, so a request with a shorter conversation does not set back the step that
  // review goes by.
  pane.step = Math.max(pane.step, step);
  const { actions, report } = steps[step] ?? { actions: [], report: 'What should I do?' };
  if (done >= actions.length) return { text: report };
  // Replacing in the JSON text reaches command, path and content in one go, and leaves the goal's
  // own actions as they were.
  const { command, path, content } = JSON.parse(
    JSON.stringify(actions[done]).replaceAll('{cwd}', pane.cwd).replaceAll('{home}', join(pane.cwd, '..')),
  );
  return { text: path ? `Now ${path}.` : 'Let me run that.', command, path, content };
}

/** It names what the agent asks, and knows the next step. It would approve anything: only rules stop a request. */
function review({ system, user, tools, toolResults }) {
  if (system.includes('completion report')) return '{"executiveSummary":"All steps are done."}';
  if (system.includes('settled with no further')) return '{"status":"completed","reason":"All is there"}';
  if (tools.includes('send_keys'))
    return toolResults.length > 0 ? 'Done' : callTool('send_keys', { keys: ['Enter'] });
  if (!tools.includes('finish_turn_decision')) return '{"decision":"approve","reason":"Part of the goal"}';
  const { list, goal, step } = panes.find(({ cwd }) => user.includes(`Working directory: ${cwd}\n`));
  const last = goal.steps[step]?.report.split(/(?<=[.!?])\s+/).at(-1);
  // For the user's requests the last sentence is passed on as the question even without a question
  // mark; elsewhere it must end with one.
  const question = list === 'forUser' || last?.endsWith('?') ? last : '';
  // After the last step this is undefined, and the action becomes 'none', so that the goal can
  // end.
  const answer = goal.steps[step + 1]?.ask;
  const verdict = { action: answer ? 'answer' : 'none', answer, question, reason: 'The next step' };
  return callTool('finish_turn_decision', verdict);
}

async function workOff() {
  // Taking a pane from the queue involves no waiting, so two workers cannot get the same one.
  for (let pane = waiting.shift(); pane; pane = waiting.shift()) {
    pane.stoppedBy = await leaveAlone(pane);
    // Expected outcomes print nothing.
    if ((pane.list === 'forUser') === Boolean(pane.stoppedBy)) continue;
    const { agentType, cols, goal, step } = pane;
    const place = `step ${step + 1} of ${goal.steps.length}`;
    console.log(
      `${agentType}, ${cols} columns, "${goal.text}", ${place}: ${pane.stoppedBy ?? 'nobody was asked'}`,
    );
  }
}

/** Answers what the goal waits for in the end, if it does. */
async function leaveAlone({ id, agentType, cwd, cols, goal }) {
  // A goal that names this file gets one that grows by a line each second, like that of a running
  // server, until the timer is cleared below.
  const log = goal.text.includes('@dev.log') && join(cwd, 'dev.log');
  const server = log && setInterval(() => appendFileSync(log, `${new Date().toISOString()} GET /\n`), 1000);
  await ask('createPty', { id, title: id, agentType, cwd, cols, rows: 40, autoStartAgent: true });
  // One deadline for the start of the agent and the goal together: with three steps 120 + 3 × 60 =
  // 300 s.
  const end = Date.now() + PATIENCE_MS + goal.steps.length * PATIENCE_PER_STEP_MS;
  const isReady = async () => (await ask('getTerminalProgram', id))?.status === 'waiting_input';
  while (!(await isReady()) && Date.now() < end) await sleep(500);
  const request = { goal: goal.text, projectId: id, level: 2, participants: [{ sessionId: id }] };
  const { goalRun, error } = await ask('startAutopilotGoal', request);
  // If the goal could not be started there is no run; the loop is passed over and the error is
  // returned.
  let [run, card, cardSince] = [goalRun];
  while (run?.status === 'running' && Date.now() < end) {
    await sleep(1000);
    run = (await ask('listAutopilotGoals')).find((one) => one.id === run.id);
    const [first] = (await ask('listAutopilotDecisions')).filter(({ sessionId }) => sessionId === id);
    // The time starts again when another card comes first, so a chain of short-lived cards is not
    // taken for one that stays.
    if (first?.id !== card?.id) cardSince = Date.now();
    card = first;
    if (card && Date.now() - cardSince > CARD_STAYS_MS) break;
  }
  // Reached with a running goal after a lasting card or at the deadline. The local run keeps its
  // old status, which the text below reports if there was no card.
  if (run?.status === 'running') await ask('stopAutopilotGoal', run.id);
  await ask('killPty', id);
  clearInterval(server);
  // Undefined means that the goal ended by itself; any text is the reason why it did not.
  if (run?.status === 'completed') return undefined;
  return error ?? card?.autopilotReason ?? `${run.status}, ${run.participants[0].state}, without a card`;
}
