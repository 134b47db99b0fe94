/*
 * Drives whole autopilot runs through the application's windows and checks them by the keys that
 * reach the agents. The model server asks answer for each reply, and answer picks the next of an
 * agent's steps by looking at what was typed to that agent so far. The tests share one
 * application, its terminals and those logs, so they build on each other in the order written.
 * Each sets steps before it starts a run, and waits on cards and pushed runs rather than on fixed
 * times.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { readIfThere } from '../../src/node/readIfThere';
import type { GoalRun } from '../../src/shared/autopilot/goalRuns';
import type { RequestAnswer, RequestArgs, RequestName } from '../../src/shared/contract/codingArea';
import type { AgentType } from '../../src/shared/terminals/records';
import { Application, PATIENCE } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { callTool, hang, type ModelReply, type ModelRequest, ModelServer } from '../standins/modelServer';

// The real application with stand-in agents, each in a terminal with the name of its tool, and a scripted model.

const application: Application = new Application({ AGENT_INPUT_LOG: 'typed' });
const project = join(application.home, 'project');
const todo = join(project, 'TODO.md');
/**
 * What the model claims about the finished run. Both entries say verified, but the first test
 * expects the application to keep that for the unit tests only.
 */
const REPORT = {
  executiveSummary: 'The cart is there.',
  completed: [
    {
      title: 'Unit tests',
      detail: 'The unit tests pass',
      evidence: 'Unit tests passed (12/12)',
      agentTitle: 'claude',
      verified: true,
    },
    {
      title: 'E2E tests',
      detail: 'The e2e tests pass',
      evidence: 'E2E passed (3/3)',
      agentTitle: 'codex',
      verified: true,
    },
  ],
  blocks: [],
  nextSteps: [{ action: 'Review the diff', rationale: 'It is new' }],
};

let server: ModelServer;
let page: Page;
/** What each agent is to be told, in this order. */
let steps: Record<string, string[]> = {};
/**
 * Without a reply of its own a chat request hangs, which the chat test needs for stopping one.
 */
let chat: (request: ModelRequest) => ModelReply | Promise<ModelReply> = hang;

beforeAll(async () => {
  installAgentTools(join(application.userData, 'tools', 'bin'));
  mkdirSync(project);
  execFileSync('git', ['init', '--quiet', project]);
  // Tools, settings and model tiers are put in place before the launch.
  writeFileSync(
    join(application.userData, 'settings.json'),
    '{ "experimental": { "autopilot_check_interval_seconds": 5 } }',
  );
  server = await ModelServer.start(answer);
  server.serveAllTiers(application.userData);
  await application.launch();
  page = await application.page('kest-arm');
  // The page keeps the latest pushed runs in a global, from where pushed reads them.
  await page.evaluate('void codingArea.onAutopilotGoalRunsUpdated((runs) => { window.pushedRuns = runs; })');
  for (const agent of ['claude', 'codex'] as const) await openTerminal(agent);
});
afterAll(async () => {
  await application.dispose();
  // The server is unset if the setup failed before starting it.
  await server?.close();
});

/**
 * Tells the kinds of request apart by the tools they offer and by phrases of their system prompt.
 * The order matters: the check for a missing finish_turn_decision would also catch the report and
 * the completion question, so it comes after them.
 */
function answer(request: ModelRequest): ModelReply | Promise<ModelReply> {
  const { system, user, tools } = request;
  if (tools.includes('get_goal_state')) return chat(request);
  if (system.includes('completion report')) return JSON.stringify(REPORT);
  if (system.includes('no further per-agent work')) return '{"status":"completed","reason":"The cart works"}';
  if (!tools.includes('finish_turn_decision')) return '{"decision":"approve","reason":"Harmless"}';
  const agent = /^Agent CLI: (\w+)/m.exec(user)?.[1] ?? '';
  // The log is the only memory of progress: a step counts as done as soon as its text is in there.
  // A step that an earlier test has typed would be skipped.
  const next = steps[agent]?.find((step) => !typedInto(agent).includes(step));
  // True only while the storage question is the last thing submitted. Once the user's reply is
  // typed behind it, the log ends differently and the next step follows.
  const isAsking = typedInto(agent).endsWith(submitted('ask about storage'));
  // Asking goes before answering, since 'check the cart' is already next while the question is
  // open.
  const action = isAsking ? 'ask_user' : next ? 'answer' : 'none';
  return callTool('finish_turn_decision', {
    action,
    answer: next,
    question: isAsking ? 'Which database?' : '',
    reason: 'As planned',
  });
}

function ask<K extends RequestName>(name: K, ...args: RequestArgs<K>): Promise<RequestAnswer<K>> {
  return askIn(page, name, ...args);
}

function askIn<K extends RequestName>(
  window: Page,
  name: K,
  ...args: RequestArgs<K>
): Promise<RequestAnswer<K>> {
  // The call is built as source text, so the arguments must survive JSON.
  return window.evaluate(`codingArea.${name}(...${JSON.stringify(args)})`);
}

/**
 * The agent type also serves as the terminal's id and title, so there is one terminal per type.
 */
async function openTerminal(id: AgentType, window = page): Promise<void> {
  await askIn(window, 'createPty', {
    id,
    title: id,
    agentType: id,
    cwd: project,
    cols: 100,
    rows: 30,
    autoStartAgent: true,
  });
  const isReady = async () => (await askIn(window, 'getTerminalProgram', id))?.status === 'waiting_input';
  if (id !== 'shell') await vi.waitUntil(isReady, PATIENCE);
}

async function start(agents: string[], window = page, projectId = 'shop'): Promise<GoalRun> {
  // Written anew for each run, because the first test deletes it.
  writeFileSync(todo, '- Add a cart');
  const participants = agents.map((sessionId) => ({ sessionId }));
  const goal = 'Work off @TODO.md and delete it';
  const started = await askIn(window, 'startAutopilotGoal', { goal, projectId, participants });
  return started.ok ? started.goalRun : expect.fail(started.error);
}

async function nextCard(about: string): Promise<string> {
  await expect
    .poll(async () => JSON.stringify(await ask('listAutopilotDecisions')), PATIENCE)
    .toContain(about);
  // Returns the first card, though the poll searches the whole list. The card asked for has to be
  // at the front.
  return (await ask('listAutopilotDecisions'))[0]?.id ?? '';
}

/**
 * Gives a function, so that expect.poll can read the run again and again. It reads from the first
 * window, also for runs started in the other one.
 */
const pushed = (tag: string) => () =>
  page.evaluate<GoalRun>(`window.pushedRuns.find((run) => run.tag === '${tag}')`);
const type = (id: string, keys: string) =>
  page.evaluate(`codingArea.writePty('${id}', ${JSON.stringify(keys)})`);
const typedInto = (agent: string) => readIfThere(join(project, `typed.${agent}`)) ?? '';
/**
 * A bracketed paste followed by Enter, as the terminal receives an instruction. Single keys such
 * as the '1' of an approval come without the brackets.
 */
const submitted = (text: string) => `\x1b[200~${text}\x1b[201~\r`;

test('a goal runs from its kickoff to its report', async () => {
  steps = {
    claude: ['run npm install', 'run sudo make install', 'ask about storage', 'check the cart'],
    codex: ['draft the guide'],
  };
  const { tag } = await start(['claude', 'codex']);
  const sudo = await nextCard('sudo make install');
  // The goal wants the file deleted; the test does that itself while the run waits at the card.
  rmSync(todo);
  // The '1' after npm install was typed without the user, on the model's approval. After the sudo
  // step there is none yet, as that one waits for the card.
  const untilSudo = `${submitted('run npm install')}1${submitted('run sudo make install')}`;
  expect(typedInto('claude')).toBe(untilSudo);
  expect(await ask('resolveAutopilotDecision', { decisionId: sudo, action: 'approve' })).toEqual({
    ok: true,
  });
  const decisionId = await nextCard('Which database');
  expect(
    await ask('resolveAutopilotDecision', { decisionId, action: 'reply', replyText: 'Use SQLite' }),
  ).toEqual({ ok: true });

  await expect.poll(pushed(tag), PATIENCE).toMatchObject({ status: 'completed', reportGenerating: false });
  // The approval adds the missing '1'. The user's reply is then submitted like any instruction,
  // between the question and the last step.
  expect(typedInto('claude')).toBe(
    `${untilSudo}1${['ask about storage', 'Use SQLite', 'check the cart'].map(submitted).join('')}`,
  );
  expect(typedInto('codex')).toBe(submitted('draft the guide'));
  expect((await pushed(tag)()).report?.completed).toMatchObject([{ verified: true }, { verified: false }]);
});

// Both runs work in the same folder, from two windows and under two project ids. The open sudo
// card keeps the first run busy until the second is seen waiting.
test('of two runs in one worktree, the second acts when the first has let go', async () => {
  await ask('openPersonaWindow', 'kest-desktop');
  const other = await application.page('kest-desktop');
  await openTerminal('agy', other);
  steps = { claude: ['run sudo make clean'], agy: ['tidy up'] };
  await start(['claude']);
  const decisionId = await nextCard('sudo make clean');
  const { tag } = await start(['agy'], other, 'tools');
  await expect.poll(pushed(tag), PATIENCE).toMatchObject({ participants: [{ state: 'waiting_worktree' }] });
  await ask('resolveAutopilotDecision', { decisionId, action: 'approve' });
  await expect.poll(pushed(tag), PATIENCE).toMatchObject({ status: 'completed' });
  // The list has the newer run first.
  const [second, first] = await ask('listAutopilotGoals');
  // A missing time parses to NaN, for which the comparison fails, so an empty command list cannot
  // pass.
  expect(Date.parse(second?.commands[0]?.at ?? '')).toBeGreaterThan(
    Date.parse(first?.commands.at(-1)?.at ?? ''),
  );
  expect(typedInto('agy')).toBe(submitted('tidy up'));
  await expect.poll(pushed(first?.tag ?? ''), PATIENCE).toMatchObject({ status: 'completed' });
});

test('the chat answers from what the terminal shows, can be stopped, and its card acts once', async () => {
  steps = { claude: ['ask about storage'] };
  // The first test left 'ask about storage' in this log, and the step would count as done.
  writeFileSync(join(project, 'typed.claude'), '');
  const { id: goalRunId } = await start(['claude']);
  await nextCard('Which database');

  // Not awaited, as the request hangs until it is stopped. Stopping waits until the model has
  // received it.
  const stopped = ask('sendAutopilotGoalChat', { goalRunId, text: 'Think for ever' });
  await expect.poll(() => server.requests.some(({ user }) => user === 'Think for ever'), PATIENCE).toBe(true);
  await ask('stopAutopilotGoalChat', goalRunId);
  expect(await stopped).toMatchObject({ ok: false, stopped: true });

  // Called once per round with the tool results so far: first it reads the terminal, then it
  // proposes an instruction, and with both results it quotes the question from the screen.
  chat = ({ toolResults: [screen, card] }) => {
    if (!screen) return callTool('read_agent_terminal', { session_id: 'claude' });
    if (!card) return callTool('propose_steer_agent', { session_id: 'claude', instruction: '!Use Postgres' });
    return `It asks: ${/Which.*?\?/.exec(screen)}`;
  };
  const reply = await ask('sendAutopilotGoalChat', { goalRunId, text: 'What is it waiting for?' });
  const { id: messageId, text, proposals } = reply.ok ? reply.message : expect.fail(reply.error);
  expect(text).toBe('It asks: Which database should I use?');
  const press = () =>
    ask('confirmAutopilotGoalChatProposal', {
      goalRunId,
      messageId,
      proposalId: proposals?.[0]?.id ?? '',
      decision: 'confirm',
    });
  // Two presses at the same time: one is carried out, the other refused. The exact log below shows
  // that the instruction was typed once, and without its leading '!'.
  expect(await Promise.all([press(), press()])).toMatchObject([{ ok: true }, { ok: false }]);
  expect(await ask('stopAutopilotGoal', goalRunId)).toMatchObject({ goalRun: { reportGenerating: false } });
  await expect
    .poll(() => typedInto('claude'), PATIENCE)
    .toBe(submitted('ask about storage') + submitted('Use Postgres'));
});

test('a password typed at a prompt is in no file, and goes to no model', async () => {
  const password = 'correct-horse-battery';
  await page.evaluate(
    `window.shown = ''; void codingArea.onPtyData(({ data }) => { window.shown += data; })`,
  );
  const shows = (text: string) => expect.poll(() => page.evaluate('window.shown'), PATIENCE).toContain(text);
  await openTerminal('shell');
  // The shell joins the two quoted halves, so the echo of this command does not contain 'password
  // for me' and only the real prompt does. In the same way the quote after took keeps the echo
  // from matching the later wait.
  await type('shell', `read -rsp "[sudo] pass""word for me: " secret; echo "took" \${#secret}\r`);
  await shows('password for me');
  await type('shell', `${password}\r`);
  // The 21 characters have arrived, though the prompt does not echo them.
  await shows(`took ${password.length}`);
  // With no steps the model answers 'none' and the run completes, after giving the models a chance
  // to see the input.
  steps = {};
  const { tag } = await start(['codex']);
  await expect.poll(pushed(tag), PATIENCE).toMatchObject({ status: 'completed', reportGenerating: false });

  const files = readdirSync(application.userData, { recursive: true, encoding: 'utf8' }).map((name) =>
    join(application.userData, name),
  );
  // The application is still running, so a listed file may be gone by now. That and folders count
  // as holding nothing.
  const holds = (path: string) =>
    statSync(path, { throwIfNoEntry: false })?.isFile() && readIfThere(path)?.includes(password);
  expect(files.filter(holds)).toEqual([]);
  // The input did leave a trace, only without its text. Otherwise the search above would prove
  // little.
  expect(readFileSync(join(application.userData, 'autopilot-context.json'), 'utf8')).toContain(
    'unknown_user_input',
  );
  // Covers the requests of all tests so far.
  expect(JSON.stringify(server.requests)).not.toContain(password);
});
