/*
 * Drives the agent dashboard and the result dialog of one running application, and judges them by
 * the keys that reach each agent and the requests that reach a model server. The setup installs
 * the agents, starts the server and writes the workspace before it launches. Tests then type into
 * an agent's terminal to bring about a prompt or an answer, press buttons in the page, and read
 * the agent's input log. Window, agents, logs and request list are shared, so a test empties the
 * log just before the step it measures and leaves both agents able to take a reply.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { Application, PATIENCE } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { ModelServer } from '../standins/modelServer';
import { pressOnAfterItIsGone } from '../support/pressing';

// Two stand-in agents in the real application; each session has the name of its tool.

const AGENTS = ['claude', 'codex'];
const SUMMARY = {
  task: 'Counting',
  progress: 'All is counted.',
  needsUser: 'none',
  unverified: 'none',
  evidence: [],
};
/**
 * The launch passes `typed` in this folder as the log path, and the helpers below read one file
 * per agent beside it, such as `typed.claude`.
 */
const logs = mkdtempSync(join(tmpdir(), 'pelm-typed-'));

let application: Application;
let server: ModelServer;
let page: Page;

beforeAll(async () => {
  application = new Application({ AGENT_INPUT_LOG: join(logs, 'typed') });
  installAgentTools(join(application.userData, 'tools', 'bin'));
  server = await ModelServer.start(() => JSON.stringify(SUMMARY));
  server.serveAllTiers(application.userData);
  const path = join(application.home, 'project');
  for (const folder of [path, join(application.userData, 'backend')]) mkdirSync(folder, { recursive: true });
  const write = (file: string, content: object) =>
    writeFileSync(join(application.userData, file), JSON.stringify(content));
  write('backend/studio-state.json', {
    projects: [{ id: 'project', name: 'project', path, project_type: 'arm-embedded-app' }],
  });
  const sessions = AGENTS.map((id) => ({
    id,
    title: id,
    agentType: id,
    autoStartAgent: true,
    cwd: path,
    projectId: 'project',
  }));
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
  await application.launch();
  page = await application.page('kest-arm');
  await page.setViewportSize({ width: 1520, height: 940 });
});
// The application goes first, since its agents use the log folder and its requests go to the
// server. The optional calls let the clean-up run after a setup that failed halfway.
afterAll(async () => {
  await application?.dispose();
  await server?.close();
  rmSync(logs, { recursive: true, force: true });
});

// Brings back the dashboard after tests that left it for a terminal, and waits for both agents. A
// test that ends with an open permission prompt would hold up the next one here.
beforeEach(async () => {
  await page.getByTestId('topbar-dashboard-btn').click();
  for (const agent of AGENTS) await isReady(agent);
});

const queue = () => page.getByTestId('dashboard-attention');
const asking = (agent: string) => queue().getByRole('listitem').filter({ hasText: agent });
const approve = (agent: string) => asking(agent).getByRole('button', { name: 'Approve' });
const card = (agent: string) => page.locator(`#dashboard-agent-${agent}`);
const dialog = () => page.getByTestId('agent-result-dialog');
const button = (name: string) => dialog().getByRole('button', { name });
const typedInto = (agent: string) => readFileSync(join(logs, `typed.${agent}`), 'utf8');
const forgetTyped = (agent: string) => writeFileSync(join(logs, `typed.${agent}`), '');
/**
 * Writes to the terminal directly, past the dashboard's buttons. `JSON.stringify` makes a string
 * literal of the keys, so that `\r` and quotes survive inside the evaluated source.
 */
const type = (agent: string, keys: string) =>
  page.evaluate(`codingArea.writePty('${agent}', ${JSON.stringify(keys)})`);
/**
 * Returns a function, because `expect.poll` has to fetch a fresh row each round. It asks the
 * application itself, so it sees the present state even while the page's own poll is held back.
 */
const rowOf = (agent: string) => () =>
  page.evaluate(
    `codingArea.getAgentDashboard().then((rows) => rows.find((row) => row.sessionId === '${agent}'))`,
  );
const isReady = (agent: string) =>
  expect.poll(rowOf(agent), PATIENCE).toHaveProperty('replyTarget.sessionId');
/**
 * The marks of a bracketed paste, by which a terminal program tells pasted text from pressed keys.
 */
const pasted = (text: string) => `\x1b[200~${text}\x1b[201~`;

/**
 * Takes an agent through one whole turn. The answer on the card comes first and readiness second,
 * because the agent may have been ready before the prompt too. `first()` allows for an answer that
 * the card shows more than once.
 */
async function finishTurn(agent: string, prompt: string): Promise<void> {
  await type(agent, `${prompt}\r`);
  await card(agent).getByText(`Answer to ${prompt}`).first().waitFor();
  await isReady(agent);
}

/** Keeps the page as it is by holding back its next poll, until `resumePoll()` is called there. */
const HOLD_POLL = `new Promise((held) => {
  const { setTimeout } = window;
  window.setTimeout = (run, ms, ...rest) => {
    if (ms !== 1000 || !String(run).includes('getAgentDashboard')) return setTimeout(run, ms, ...rest);
    Object.assign(window, { setTimeout, resumePoll: run });
    held();
  };
})`;

test('Approve answers the prompt that was shown, and no other', async () => {
  await type('claude', 'run the tests\r');
  await queue().locator('pre', { hasText: 'run the tests' }).waitFor();
  // Returns once a poll is caught: a timer of 1000 ms whose callback mentions `getAgentDashboard`.
  // Other timers pass through, and the catch puts the real `setTimeout` back. A change to the
  // page's interval or to that callback would leave this waiting.
  await page.evaluate(HOLD_POLL);
  // The `2` settles the first prompt and the next line raises another. The held page still shows
  // the first while the agent waits on the second.
  await type('claude', '2');
  await type('claude', 'run the clean-up\r');
  await expect.poll(rowOf('claude'), PATIENCE).toMatchObject({
    status: 'waiting_permission',
    promptExcerpt: expect.stringContaining('Shell(run the clean-up)'),
  });
  // Drops the setup's own keys, so that whatever is in the log afterwards came from the button.
  forgetTyped('claude');

  await queue().getByRole('button', { name: 'Approve' }).click();
  await queue().getByText('The terminal prompt changed before your response was sent.').waitFor();
  expect(await queue().innerText()).toContain('run the clean-up');
  expect(typedInto('claude')).toBe('');

  await page.evaluate('resumePoll()');
  // Both clicks together may send a single `1`. A log of `11` would mean that the second click got
  // through as well.
  await queue().getByRole('button', { name: 'Approve' }).dblclick();
  await card('claude').getByText('Answer to run').first().waitFor();
  expect(typedInto('claude')).toBe('1');
});

test('who goes on pressing Approve does not answer the next agent', async () => {
  for (const agent of AGENTS) {
    await type(agent, 'run it\r');
    await approve(agent).waitFor();
    forgetTyped(agent);
  }
  // The function runs inside the page with claude's button as its argument.
  await approve('claude').evaluate(pressOnAfterItIsGone);
  // The order is that of `AGENTS`: claude has received one `1` and codex nothing.
  await expect.poll(() => AGENTS.map(typedInto)).toEqual(['1', '']);
  // The other question then moves up, and its button rests for a moment.
  await asking('claude').waitFor({ state: 'detached' });
  await approve('codex').click();
  // The logs were not emptied in between, so a late extra key for claude would show here as `11`.
  await expect.poll(() => AGENTS.map(typedInto)).toEqual(['1', '1']);
});

test('a question is answered from the queue with one paste and one Enter', async () => {
  await finishTurn('claude', 'which one?');
  await queue().getByRole('button', { name: 'Reply or follow up' }).click();
  await card('claude').getByText('You can draft now').waitFor({ state: 'detached' });
  forgetTyped('claude');
  // The line break is pressed as Enter, which has to stay in the draft and not send it.
  await page.keyboard.type('the first\nand soon');
  await card('claude').getByRole('button', { name: 'Send' }).dblclick();
  await card('claude').getByText('Submitted to the terminal.').waitFor();
  await queue().waitFor({ state: 'detached' });
  // The text arrives as one paste with its line break inside, followed by one carriage return. A
  // second send from the double click would make the log longer.
  await expect.poll(() => typedInto('claude')).toBe(`${pasted('the first\nand soon')}\r`);
});

/**
 * Runs in the page, so `document` is the page's own and nothing from this module can be used in
 * it.
 */
const hasFocus = (element: Element) => element === document.activeElement;

test('a draft outlasts a permission prompt and a look at the terminals', async () => {
  await card('codex').getByText('Reply or follow up').click();
  await expect.poll(() => card('codex').getByRole('textbox').evaluate(hasFocus), PATIENCE).toBe(true);
  await page.keyboard.type('half a thought');
  await type('codex', 'run it\r');
  // Leaves the dashboard while the prompt is open, so the draft has to survive both the prompt and
  // the change of view.
  await queue().getByRole('button', { name: 'Open terminal' }).click();
  await page.getByTestId('topbar-dashboard-btn').click();
  await card('codex').getByRole('button', { name: 'Deny' }).click();
  await card('codex').getByText('Reply or follow up').click();
  expect(await card('codex').getByRole('textbox').inputValue()).toBe('half a thought');
});

// The last column is what must follow the paste in the log: Enter for a reply that is sent,
// nothing for a draft.
test.each([
  ['Send to codex', 'Submitted to codex.', '\r'],
  ['Open as draft', 'Nothing was submitted.', ''],
])('a reply is handed over once: %s', async (name, notice, end) => {
  await finishTurn('claude', name);
  await card('claude').getByRole('button', { name: 'Open terminal' }).click();
  await page.keyboard.press('Control+k');
  await page.keyboard.press('Control+h');
  await dialog().getByLabel('Send to').selectOption('codex');
  await dialog().getByLabel('Instruction').fill('Check this.');
  forgetTyped('codex');
  await button(name).dblclick();
  await dialog().getByText(notice).waitFor();
  expect(await button(name).isDisabled()).toBe(true);

  await page.keyboard.press('Escape');
  await page.locator('[data-session-id="codex"] textarea:focus').waitFor({ state: 'attached' });
  // The mark shows that the keyboard now reaches codex, and it closes the log: once it has
  // arrived, what the dialog sent before it is there too.
  await page.keyboard.type('!');
  await expect.poll(() => typedInto('codex')).toMatch(/!$/);
  // The `|` between the two paste marks becomes the regular expression's "or", so the log is cut
  // at either mark. One sent paste gives an empty string, the message and `\r!`. A second paste
  // would give two more pieces, which land in `more`.
  const [before, message, after, ...more] = typedInto('codex').split(
    new RegExp(pasted('|').replaceAll('[', '\\[')),
  );
  expect([before, after, more]).toEqual(['', `${end}!`, []]);
  expect(message).toContain(`Answer to ${name}`);
  expect(message).toContain('Check this.');
  // Submits what still stands on codex's input line, so that the next test does not begin behind
  // it.
  await type('codex', '\r');
});

test('a model sees terminal text only after a press or a consent', async () => {
  await finishTurn('claude', 'count the apples');
  await finishTurn('codex', 'count the pears');
  await page.getByTestId('agent-actions-claude').click();
  await page.getByTestId('agent-action-summary').click();
  await dialog().getByLabel('Application model tier').selectOption('low');
  // Opening the dialog and choosing a tier must not send anything yet. The list covers the whole
  // run, so the earlier tests must not have caused a request either.
  expect(server.requests).toEqual([]);
  await button('Generate summary').click();
  await dialog().getByText(SUMMARY.progress).waitFor();
  await page.keyboard.press('Escape');

  await card('claude').getByRole('button', { name: 'Summarize', exact: true }).click();
  await card('claude').getByText(SUMMARY.progress).waitFor();
  // The consent takes the place of a press: codex gets its summary without its own button being
  // used.
  await page.getByLabel('Send terminal excerpts to openai-compatible/test-medium').check();
  await card('codex').getByText(SUMMARY.progress).waitFor();
  // Each request is reduced to its model and the first fruit in its text, which shows whose
  // terminal was sent to which tier.
  expect(server.requests.map(({ model, user }) => `${model} ${user.match(/apples|pears/)}`)).toEqual([
    'test-low apples',
    'test-medium apples',
    'test-medium pears',
  ]);

  // The consent named `test-medium`. With another model in its place a further turn of codex must
  // not be sent, so the count stays at three.
  const settings = join(application.userData, 'settings.json');
  writeFileSync(settings, readFileSync(settings, 'utf8').replace('test-medium', 'another-model'));
  await finishTurn('codex', 'count the plums');
  expect(server.requests).toHaveLength(3);
});

test('the model marks a reply, which is then copied', async () => {
  // The same server now answers with a range instead of a summary. The text itself has to come
  // from the terminal.
  server.script = () => '{"start":1,"end":1}';
  await finishTurn('claude', 'name the pears');
  await page.getByTestId('agent-actions-claude').click();
  await page.getByTestId('agent-action-copy').click();
  await button('Select reply with AI').click();
  await dialog().getByText('Selected by the application model').waitFor();
  // Allows a prompt sign or spaces before the words but nothing after them, so a range that took
  // in the answer below would fail.
  expect(await dialog().getByRole('textbox').inputValue()).toMatch(/^\W*name the pears$/);
  await button('Copy text').click();
  await dialog().getByText('Copied the selected reply text.').waitFor();
});
