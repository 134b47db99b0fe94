import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { TestRepository } from '../../src/core/git/testRepository';
import { readIfThere } from '../../src/node/readIfThere';
import { Application, PATIENCE } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { callTool, hang, type ModelScript, ModelServer } from '../standins/modelServer';
import { needNamespaces } from '../support/namespaces';

// The Autopilot by mouse and keyboard in the real application: two stand-in agents, each in a terminal with the name
// of its tool, real gates and a scripted model. The tests follow each other in one project.

const AGENTS = ['claude', 'codex'];
const DOWN = { status: 400, error: 'The model is down' };
const REPAIR = 'write sum.js module.exports = (a, b) => a + b;';
const UNIT = { id: 'unit', label: 'Unit', executable: 'node', argv: ['sum.test.js'] };
const SYNTAX = { id: 'syntax', label: 'Syntax', executable: 'node', argv: ['--check', 'sum.test.js'] };
const REPORT = {
  executiveSummary: 'The work is done.',
  completed: [],
  blocks: [],
  nextSteps: [{ action: 'Review the diff', rationale: 'It is new', suggestedPrompt: 'Show the diff' }],
};

let application: Application;
let server: ModelServer;
let project: TestRepository;
let page: Page;
/** What each agent is to be told, in this order. */
let steps: Record<string, string[]> = {};
let planner: ModelScript = hang;
let chat: ModelScript = hang;

beforeAll(async () => {
  project = await TestRepository.create();
  project.write('sum.js', 'module.exports = (a, b) => a - b;');
  project.write('sum.test.js', "if (require('./sum')(1, 2) !== 3) throw 'the sum is wrong';");
  project.write('.gitignore', '.agents\n');
  await project.commit('A wrong sum');

  application = new Application({ AGENT_INPUT_LOG: join(project.folder, 'typed') });
  installAgentTools(join(application.userData, 'tools', 'bin'));
  mkdirSync(join(application.userData, 'backend'), { recursive: true });
  const write = (file: string, content: object) =>
    writeFileSync(join(application.userData, file), JSON.stringify(content));
  write('settings.json', { experimental: { autopilot_check_interval_seconds: 5 } });
  write('backend/studio-state.json', {
    projects: [{ id: 'sums', name: 'sums', path: project.root, project_type: 'arm-embedded-app' }],
  });
  const place = { cwd: project.root, projectId: 'sums' };
  const sessions = AGENTS.map((id) => ({ id, title: id, agentType: id, autoStartAgent: true, ...place }));
  const workspace = {
    version: 1,
    layoutMode: 'split-2',
    activeSessionId: 'claude',
    visiblePaneIds: AGENTS,
    sessions,
  };
  write('coding-area-workspace.json', {
    lastActivePersona: 'kest-arm',
    workspaceByPersona: { 'kest-arm': workspace },
  });
  server = await ModelServer.start(model);
  server.serveAllTiers(application.userData);
  await application.launch();
  page = await application.page('kest-arm');
  await page.setViewportSize({ width: 1520, height: 940 });
});
afterAll(async () => {
  await application?.dispose();
  await server?.close();
  project?.remove();
});
beforeEach(async () => {
  const ready = 'codingArea.getAgentDashboard().then((rows) => rows.filter((row) => row.replyTarget).length)';
  await expect.poll(() => page.evaluate(ready), PATIENCE).toBe(AGENTS.length);
  if (await dialog().isVisible()) await closeDialog();
});

const model: ModelScript = (request) => {
  const { system, user, tools } = request;
  if (tools.includes('submit_plan')) return planner(request);
  if (tools.includes('get_goal_state')) return chat(request);
  if (system.startsWith('You diagnose'))
    return '{"repairPrompt":"look again","humanSummary":"It subtracts."}';
  if (system.includes('completion report')) return JSON.stringify(REPORT);
  if (system.includes('no further per-agent work')) return '{"status":"completed","reason":"It works"}';
  if (!tools.includes('finish_turn_decision')) return '{"decision":"approve","reason":"Harmless"}';
  const agent = /^Agent CLI: (\w+)/m.exec(user)?.[1] ?? '';
  if (typedInto(agent).endsWith(submitted('ask about storage')))
    return callTool('finish_turn_decision', {
      action: 'ask_user',
      question: 'Which database?',
      reason: 'Open',
    });
  const answer = steps[agent]?.find((step) => !typedInto(agent).includes(step));
  return callTool('finish_turn_decision', {
    action: answer ? 'answer' : 'none',
    answer,
    reason: 'As planned',
  });
};

const planWith = (...gates: object[]) =>
  callTool('submit_plan', {
    summary: 'Sums',
    doneWhen: [{ text: 'It adds', verification: 'deterministic', gateIds: ['unit'] }],
    gates,
  });

const dialog = () => page.getByTestId('autopilot-dialog');
const button = (name: string, within = dialog()) => within.getByRole('button', { name, exact: true });
const goalField = () => dialog().getByLabel('Goal', { exact: true });
const chatField = () => page.getByTestId('autopilot-goal-chat-input');
const report = () => page.getByTestId('autopilot-report-canvas');
const showTab = (name: string) => dialog().getByRole('tab', { name }).click();
const shows = (within: Locator, text: string | RegExp) => within.getByText(text).first().waitFor();
const hasFocus = (control: Locator) => control.and(page.locator(':focus')).waitFor();
const typedInto = (agent: string) => readIfThere(join(project.folder, `typed.${agent}`)) ?? '';
const submitted = (text: string) => `\x1b[200~${text}\x1b[201~\r`;
const openDialog = () => page.getByTestId('autopilot-goals-btn').click();

async function closeDialog(): Promise<void> {
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
}

/** Writes through an input method, whose Enter only chooses the word. */
async function compose(field: Locator, word: string): Promise<void> {
  await field.focus();
  const inspector = await field.page().context().newCDPSession(field.page());
  await inspector.send('Input.imeSetComposition', { text: word, selectionStart: 0, selectionEnd: 0 });
  await inspector.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Enter',
    windowsVirtualKeyCode: 229,
  });
  await inspector.send('Input.insertText', { text: word });
  await inspector.detach();
  expect([await field.inputValue(), await field.isEnabled()]).toEqual([word, true]);
}

test('a goal for two agents goes from the form over a permission and a question to its report', async () => {
  steps = { claude: ['run sudo make install', 'ask about storage'], codex: ['draft the guide'] };
  await page.keyboard.press('Control+k');
  await page.keyboard.press('Control+g');
  await hasFocus(goalField());
  await page.keyboard.type('Add a cart');
  await shows(dialog(), 'These agents can work in the same checkout');
  await dialog()
    .getByLabel(/^codex: Optional/)
    .fill('The guide');
  await page.keyboard.press('Enter');

  const run = dialog().getByTestId('active-goal-card-G1');
  await shows(run.locator('[data-decision-kind=permission]'), 'sudo make install');
  await shows(page.getByTestId('statusbar-autopilot-decisions'), '1');
  const answersInPane = page.locator('.terminal-sheet [data-session-id=claude] .pane-answer');
  expect(await answersInPane.allInnerTexts()).toEqual(['Approve', 'Deny']);
  await button('Deny', run).dispatchEvent('click', { detail: 2 });
  await button('Approve once', run).dblclick();
  const reply = run.locator('[data-decision-kind=question] input');
  await compose(reply, '資料庫');
  await button('Terminal', run).click();
  await hasFocus(page.locator('.terminal-sheet [data-session-id=claude] textarea'));
  expect(await answersInPane.allInnerTexts()).toEqual(['Answer']);
  await page.getByTestId('pane-autopilot-goal-claude').click();
  await reply.press('End');
  await page.keyboard.type(' SQLite');
  await page.keyboard.press('Enter');

  await shows(dialog(), 'IDLE');
  await button('Open report').click();
  await shows(report(), 'The work is done.');
  const [command, ...talk] = ['run sudo make install', 'ask about storage', '資料庫 SQLite'].map(submitted);
  expect(AGENTS.map(typedInto)).toEqual([`${command}1${talk.join('')}`, submitted('draft the guide')]);
  expect(JSON.stringify(server.requests)).toContain('The guide');
  await button('Permissions & Escalations').click();
  expect(await report().locator('.report-command b').allTextContents()).toEqual([
    'Needs Decision',
    'User Decision',
    'Needs Decision',
    'User Decision',
  ]);
  await button('Copy prompt').click();
  await button('Copied').waitFor();
});

test('a message to the chat is not lost: composed, failed, stopped, or with the dialog closed', async () => {
  await openDialog();
  await showTab('Goal Reports');
  await compose(chatField(), '為什麼');
  chat = () => DOWN;
  await page.keyboard.press('Enter');
  await shows(dialog().getByRole('alert'), DOWN.error);
  await hasFocus(chatField());
  expect(await chatField().inputValue()).toBe('為什麼');

  chat = hang;
  await page.keyboard.press('Enter');
  await page.getByTestId('autopilot-chat-msg-user').waitFor();
  await closeDialog();
  await openDialog();
  await showTab('Goal Reports');
  await page.getByTestId('autopilot-goal-chat-stop').click();
  await hasFocus(chatField());
  chat = ({ user }) => `Explain ${user}`;
  await page.keyboard.press('Enter');
  await shows(page.getByTestId('autopilot-chat-msg-assistant'), 'Explain 為什麼');
});

test('a follow-up takes the place of a goal whose plan is still being drafted', async () => {
  await openDialog();
  await button('Advanced').click();
  await goalField().fill('An old goal');
  planner = hang;
  await button('Draft Plan with AI').click();
  await shows(dialog(), 'Drafting plan...');
  await showTab('Goal Reports');
  await page.getByTestId('autopilot-report-followup-btn').click();
  await hasFocus(goalField());
  expect(await goalField().inputValue()).toMatch(/^Follow-up to G1:\n- Review the diff: Show the diff\n/);
});

test('a plan is drafted, revised, edited and locked, and its failed gate is answered in the drawer', async () => {
  needNamespaces();
  steps = { claude: ['write notes.md Sums'] };
  await openDialog();
  await goalField().fill('Add two numbers');
  await dialog().getByRole('checkbox', { name: /codex/ }).uncheck();
  planner = () => planWith(UNIT);
  await button('Draft Plan with AI').click();
  const plan = page.getByTestId('autopilot-advanced-plan-card');
  await shows(plan, '(1 criteria · 1 gates)');

  const instruction = plan.getByPlaceholder('Ask AI to revise');
  await instruction.fill('Check the syntax too');
  planner = () => DOWN;
  await button('AI Revise').click();
  await shows(dialog().getByRole('alert'), DOWN.error);
  expect(await instruction.inputValue()).toBe('Check the syntax too');
  planner = () => planWith(UNIT, SYNTAX);
  await hasFocus(button('AI Revise'));
  await page.keyboard.press('Enter');
  await shows(plan, 'Plan updated to rev 2');
  await button('Make advisory').first().click();
  await shows(dialog().getByRole('alert'), /non-required/);
  await button('Make advisory').last().click();
  await shows(plan, 'rev 3 ·');
  await plan.getByLabel('Max gate repair retries').click();
  await plan.getByRole('option', { name: '1', exact: true }).click();
  await shows(plan, 'rev 4 ·');
  await hasFocus(plan.getByLabel('Max gate repair retries'));
  await button('Lock Plan & Start').click();
  await shows(dialog().locator('[data-decision-kind=gate_failure]'), 'the sum is wrong');
  await closeDialog();

  // The other window shows the card in its dialog, and presses it in the very moment in which it is taken away.
  await page.evaluate("codingArea.openPersonaWindow('kest-desktop')");
  const other = await application.page('kest-desktop');
  await other.getByTestId('autopilot-goals-btn').click();
  await page.locator('.terminal-sheet [data-session-id=codex]').click();
  await other.locator('.active-run-agent').click();
  await other.getByTestId('autopilot-goals-btn').click();
  await other.getByTestId('goal-decision-stop-btn').waitFor();
  await other.evaluate(`void codingArea.onAutopilotGoalDecisionsUpdated(() =>
    document.querySelector('[data-testid=goal-decision-stop-btn]')?.click())`);

  await page.bringToFront();
  await page.getByRole('button', { name: /^Alerts/ }).click();
  const drawer = page.getByTestId('drawer-autopilot-decisions');
  await button('Steer Agent', drawer).click();
  await shows(drawer, 'Enter an instruction above');
  await hasFocus(drawer.getByRole('textbox'));
  await compose(drawer.getByRole('textbox'), '加法');
  await drawer.getByRole('textbox').fill(REPAIR);
  await page.keyboard.press('Enter');
  await drawer.waitFor({ state: 'detached' });
  await hasFocus(page.locator('.terminal-sheet [data-session-id=claude] textarea'));
  await shows(other.getByRole('alert'), 'This Goal decision was already resolved or expired.');
  expect(await other.locator('[data-decision-kind]').count()).toBe(0);
  await other.close();

  await openDialog();
  await showTab('Goal Reports');
  await shows(report().locator('header').first(), /^VERIFIED$/);
  expect(typedInto('claude')).toContain(
    ['write notes.md Sums', 'look again', REPAIR].map(submitted).join(''),
  );
});

test("the chat's proposal is edited and confirmed, and a stop leads to the report", async () => {
  steps = { codex: ['ask about storage'] };
  await openDialog();
  await button('Simple').click();
  await goalField().fill('Store the cart');
  await dialog()
    .getByRole('checkbox', { name: /claude/ })
    .uncheck();
  await button('Start Goal').click();
  await shows(dialog().locator('[data-decision-kind=question]'), 'Which database');
  await button('Live Report').click();
  chat = ({ toolResults }) =>
    toolResults.length > 0
      ? 'Here.'
      : callTool('propose_steer_agent', { session_id: 'codex', instruction: 'Go on' });
  await button('Propose the next step').click();
  const text = page.getByTestId('autopilot-chat-proposal-input-steer_agent');
  await text.fill('');
  await button('Confirm & Execute').click();
  await shows(dialog().getByRole('alert'), 'Instruction text cannot be empty.');
  await text.fill('wait '.padEnd(600, 'x'));
  await button('Confirm & Execute').click();
  await shows(dialog(), 'EXECUTED');
  await expect.poll(() => typedInto('codex'), PATIENCE).toContain(submitted('wait '.padEnd(500, 'x')));

  await showTab('Project Goals');
  await page.getByTestId(/^stop-goal-btn-/).click();
  await shows(report(), 'Stopped manually by user');
  await button('Clear finished goal history').click();
  await shows(dialog(), 'No Autopilot Goal Runs recorded yet.');
  await page.evaluate("codingArea.writePty('codex', '\\x1b')");
});

test('the dialog takes the size that it is dragged or stepped to, until it is reset', async () => {
  const stored = () => page.evaluate("localStorage.getItem('kest.autopilot.dialogSize')");
  await openDialog();
  const corner = dialog().locator('[data-handle=nw]');
  await corner.hover({ position: { x: 8, y: 8 } });
  const { x = 0, y = 0 } = (await corner.boundingBox()) ?? {};
  await page.mouse.down();
  await page.mouse.move(x - 22, y - 2, { steps: 3 });
  await page.mouse.up();
  expect(await stored()).toBe('{"width":1120,"height":840}');
  await button('Resize dialog').click();
  await button('Decrease height').click();
  expect(await dialog().boundingBox()).toMatchObject({ width: 1120, height: 800 });
  await button('Resize dialog').press('Escape');
  await button('Decrease height').waitFor({ state: 'detached' });
  await dialog().locator('[data-handle=e]').dblclick();
  expect([await stored(), await dialog().boundingBox()]).toMatchObject([null, { width: 1060, height: 820 }]);
});
