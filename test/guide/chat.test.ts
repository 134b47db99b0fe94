/*
 * Launches the application on a prepared workspace and drives its chat through Playwright, while a
 * local server plays the model. Requests that offer the tool for sample questions get the fixed
 * starters; others go to whatever `model` holds at that moment, so a test sets it before asking.
 * Chat, memory and windows carry over from test to test, which makes their order matter. Many
 * tests end with `expectNextAnswered` to show that the chat is still usable.
 */
import type { ChildProcess } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { TestRepository } from '../../src/core/git/testRepository';
import { STOPPED_EARLY_NOTICE } from '../../src/core/guide/turn';
import { Application, PATIENCE } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { callTool, hang, inTurn, type ModelScript, ModelServer } from '../standins/modelServer';

// The guide's chat in the real application, with a scripted model. The tests follow each other in one window.

const STARTERS = [
  'How do I give two agents one goal?',
  'How do I deploy to the board?',
  'Where are my alerts?',
];

/**
 * These are shared by the tests, and the restart at the end replaces `core` and `page`.
 */
let application: Application;
let core: ChildProcess;
let server: ModelServer;
let project: TestRepository;
let page: Page;
/** Answers the questions; starter questions are always the same. */
let model: ModelScript = hang;

beforeAll(async () => {
  project = await TestRepository.create();
  application = new Application({ KEST_SKIP_ONBOARDING: '1' });
  // The files need the application's folders, so they are written after it is created, and before
  // the launch so that it starts with them.
  writeWorkspace();
  server = await ModelServer.start((request) =>
    request.tools.includes('render_sample_questions')
      ? callTool('render_sample_questions', { questions: STARTERS })
      : model(request),
  );
  server.serveAllTiers(application.userData);
  core = await application.launch();
  page = await openChat('kest-arm');
  // The projects come with the backend's first answer, which may be later than the starters.
  await page.locator('[data-tour-target="project-target-selector"]', { hasText: 'gateway' }).waitFor();
});
afterAll(async () => {
  // The optional calls let this clean up after a setup that failed halfway.
  await application?.dispose();
  await server?.close();
  project?.remove();
});

function writeWorkspace(): void {
  const { home, userData } = application;
  installAgentTools(join(userData, 'tools', 'bin'));
  mkdirSync(join(userData, 'backend'), { recursive: true });
  const write = (file: string, content: object) =>
    writeFileSync(join(userData, file), JSON.stringify(content));
  const project_type = 'arm-embedded-app';
  const projects = [
    { id: 'app', name: 'gateway', path: project.root, project_type },
    { id: 'gone', name: 'gone', path: join(home, 'gone'), project_type },
  ];
  const session = {
    id: 'a',
    title: 'A',
    agentType: 'claude',
    autoStartAgent: true,
    cwd: project.root,
    projectId: 'app',
  };
  const workspace = { version: 1, activeSessionId: 'a', visiblePaneIds: ['a'], sessions: [session] };
  write('backend/studio-state.json', { projects });
  write('coding-area-workspace.json', {
    lastActivePersona: 'kest-arm',
    workspaceByPersona: { 'kest-arm': workspace },
  });
  write('settings.json', { workbench: { json_editor: 'internal' } });
}

async function openChat(persona: string): Promise<Page> {
  const opened = await application.page(persona);
  // The fixed size gives the panel positions in the dialog tests their exact numbers.
  await opened.setViewportSize({ width: 1520, height: 940 });
  // A moving mascot has the window drawn all the time, and a press waits until its control stands still.
  await opened.emulateMedia({ reducedMotion: 'reduce' });
  await opened.getByTestId('statusbar-guides-btn').click();
  await opened.getByTestId('guide-chat-starter').first().waitFor();
  return opened;
}

/**
 * The default is read at each call, so after the restart it means the new page.
 */
const part = (name: string, of = page) => of.getByTestId(`guide-chat-${name}`);
/**
 * This returns a polling expectation, so callers add the matcher and await the whole.
 */
const textOf = (locator: Locator) => expect.poll(() => locator.innerText(), PATIENCE);
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click();
/**
 * Requests for starters may come after a question, so they are passed over to find what the user
 * asked.
 */
const lastQuestion = () =>
  server.requests.findLast(({ tools }) => !tools.includes('render_sample_questions'));

async function ask(question: string, of = page): Promise<void> {
  await part('input', of).click();
  // The text goes in at once without key events, unlike the typing in the dialog tests.
  await of.keyboard.insertText(question);
  await of.keyboard.press('Enter');
}

async function expectNextAnswered(): Promise<void> {
  // The count of requests makes the text new: after 12 requests it is `Answer 12.`, so an earlier
  // answer still on show cannot end the wait.
  const answer = `Answer ${server.requests.length}.`;
  model = () => answer;
  await ask('And now?');
  await part('msg-assistant').getByText(answer).waitFor();
}

test('a starter question is asked by a press, and its answer tells the steps on the way', async () => {
  expect(await part('starter').allInnerTexts()).toEqual(STARTERS);
  await expect(part('input').evaluate((field) => field.matches(':focus'))).resolves.toBe(true);
  model = inTurn(callTool('list_ui_components'), 'So:\n\n1. Press **Autopilot**.\n\n2. Type `go`.');
  await part('starter').first().click();
  await textOf(part('msg-assistant')).toContain('Execution process · 1 · Listing UI components');
  expect(await part('msg-assistant').innerText()).toContain('openai-compatible/test-medium');
  // The second step stands in a list of its own, which has to go on at 2 instead of beginning
  // again at 1.
  expect(await page.locator('ol[start="2"]').innerText()).toBe('Type go.');
  expect(lastQuestion()?.system).toContain('Active project: gateway');
  await textOf(part('memory')).toBe('Memory: 1 questions · 0 notes');
});

test('Stop during a tool call keeps the steps so far, and what was typed meanwhile', async () => {
  // The backend is found by its command line under `/proc`, so this test needs Linux.
  const backend = application
    .processes()
    .find((pid) => readFileSync(`/proc/${pid}/cmdline`).includes('pelm-backend'));
  if (!backend) throw new Error('No backend runs');
  // The first tool call has finished when the model is asked again. Only then is the backend
  // halted, so the search that follows gets stuck and leaves time to press Stop.
  model = inTurn(callTool('list_ui_components'), () => {
    process.kill(backend, 'SIGSTOP');
    return callTool('search_docs', { query: 'never found' });
  });
  await ask('Search');
  await textOf(part('activity')).toBe('Listing UI components');
  // The request that carries the first tool's result has to be over, so that Stop meets the
  // running search and not the model's answer.
  await (
    await vi.waitUntil(
      () => server.requests.findLast((one) => one.user === 'Search' && one.toolResults[0]),
      PATIENCE,
    )
  ).closed;
  // Enter must not send this while an answer is under way; the text has to be in the field
  // afterwards.
  await ask('Too early');
  await part('stop').click();
  await textOf(part('msg-notice')).toMatch(/Execution process · 1 · Listing UI components\s+Stopped\./);
  // The later tests need the backend running again.
  process.kill(backend, 'SIGCONT');
  expect(await part('input').inputValue()).toBe('Too early');
  // Text left here would be joined with the next question.
  await part('input').clear();
  await expectNextAnswered();
});

test('New chat during an answer hangs up, and the next question starts from nothing', async () => {
  model = hang;
  await ask('Think');
  const thinking = await vi.waitUntil(() => server.requests.find(({ user }) => user === 'Think'), PATIENCE);
  await part('new').click();
  // The server sees the connection close, so the request itself was given up and not just hidden
  // in the chat.
  await thinking.closed;
  await expectNextAnswered();
  // The hung-up question must not be passed on to the model as history.
  expect(lastQuestion()?.messages).toEqual([{ role: 'user', text: 'And now?' }]);
  expect(await page.locator('[data-testid^="guide-chat-msg-"]').count()).toBe(2);
});

// A row holds a name that is also the question, the model's script, the kind of message expected
// and its ending. The first model asks for a tool without end and is stopped after ten steps; the
// second refuses requests with tools, so its answer can come only from a request without them.
test.each<[string, ModelScript, string, RegExp]>([
  [
    'ten steps',
    () => callTool('list_ui_components'),
    'assistant',
    RegExp(`· 10 ·[^]*${STOPPED_EARLY_NOTICE}`),
  ],
  [
    'a model without tools',
    ({ tools }) => (tools.length > 0 ? { status: 400, error: 'Tools are not supported' } : 'By heart.'),
    'assistant',
    /Limited answers[\s\S]*By heart\./,
  ],
  ['a refusal', () => ({ status: 400, error: 'No such model' }), 'error', /400: No such model/],
])('the chat goes on after %s', async (name, script, role, ending) => {
  model = script;
  await ask(name);
  // Messages of earlier rows are still in the chat, so the last of the kind is taken.
  await textOf(part(`msg-${role}`).last()).toMatch(ending);
  await expectNextAnswered();
});

/**
 * The message is posted from inside the frame, so the window receives it with the frame as its
 * source.
 */
const tellWindow = (notice: object) =>
  page
    .frameLocator('.studio-iframe')
    .locator('body')
    .evaluate((_, sent) => parent.postMessage(sent, '*'), notice);
/**
 * Returns a function, so that a row of the table can hold the presses without starting them.
 */
const inTurnPress =
  (...ids: string[]) =>
  async () => {
    for (const id of ids) await page.getByTestId(id).click();
  };

test.each<[string, () => Promise<unknown>]>([
  [
    'new session',
    async () => {
      await inTurnPress('topbar-new-terminal-btn')();
      await page.getByText('Custom Agent / Directory…').click();
    },
  ],
  ['new feature', () => press('New feature')],
  ['clean git', () => press('Clean Git')],
  ['agent result', inTurnPress('agent-actions-a', 'agent-action-copy')],
  ['Autopilot', inTurnPress('autopilot-goals-btn')],
  ['project settings', () => press('Settings for gone')],
  ['quick actions', () => press(/^Edit Quick Actions JSON/)],
  ['about', () => press(/^v\d/)],
  ['setup', inTurnPress('topbar-persona-menu-btn', 'app-menu-setup-btn')],
  ['tours', inTurnPress('guide-open-tours-btn')],
  [
    'question',
    async () => {
      await press('Project Hub');
      await tellWindow({ type: 'torvane:identify-stack', projectId: 'app' });
    },
  ],
  [
    'chord',
    async () => {
      await inTurnPress('topbar-settings-btn')();
      await press(/keybindings\.\*/);
      await inTurnPress('keymap-edit-workbench.action.terminal.new')();
    },
  ],
])('the chat works beside the %s dialog, and returns to its place', async (name, open) => {
  // Locators are resolved anew at each use, so this one finds the panel both in its place and
  // inside the dialog.
  const panel = part('panel');
  const dialog = page.locator('dialog:modal');
  // The right edge is 1160 + 360 = 1520, the width of the view. Inside a dialog the panel keeps
  // its column but takes the full height of 940.
  const docked = { x: 1160, y: 40, width: 360, height: 874 };
  // How far the feed is from its end, in pixels; the checks allow less than 2 for rounding.
  const hiddenBelow = () =>
    part('feed').evaluate((feed) => feed.scrollHeight - feed.scrollTop - feed.clientHeight);
  await open();
  // A modal dialog makes the rest of the page inert, so the chat can be used beside it only from
  // within.
  await dialog.getByTestId('guide-chat-panel').waitFor();
  await expect.poll(() => panel.boundingBox(), PATIENCE).toEqual({ ...docked, y: 0, height: 940 });
  expect(await dialog.evaluate((one) => one.getBoundingClientRect().right)).toBeLessThanOrEqual(docked.x);
  // Moving the panel must leave the focus in the dialog's own frame.
  expect(await dialog.locator('.ui-dialog-frame :focus').count()).toBe(1);
  expect(await hiddenBelow()).toBeLessThan(2);

  model = () => `Beside ${name}.`;
  // A press on an empty spot of the chat must not close the dialog, which the count after the
  // answer confirms.
  await part('feed').click({ position: { x: 4, y: 4 } });
  await part('input').click();
  // Typed key by key, so a dialog that listens for keys, such as the one for chords, could take
  // them if they reached it.
  await page.keyboard.type('Why?');
  await part('send').click();
  await part('msg-assistant').getByText(`Beside ${name}.`).waitFor();
  expect(lastQuestion()?.user).toBe('Why?');
  expect(await dialog.count()).toBe(1);

  await dialog.locator('.ui-dialog-title > button').last().click();
  await dialog.waitFor({ state: 'detached' });
  await expect.poll(() => panel.boundingBox(), PATIENCE).toEqual(docked);
  await expect.poll(hiddenBelow, PATIENCE).toBeLessThan(2);
});

test('both personas ask at once, and each sees only its own steps and answer', async () => {
  await page.evaluate('codingArea.openPersonaWindow("kest-desktop")');
  const other = await openChat('kest-desktop');
  let mayAnswer = false;
  // One script serves both windows and tells them apart by the question. It asks for a different
  // tool in each, then holds both answers back until `mayAnswer` is set, so the two turns overlap.
  model = async ({ user, toolResults }) => {
    if (toolResults.length === 0)
      return callTool(user === 'Desk' ? 'get_guide_memory' : 'list_ui_components');
    await vi.waitUntil(() => mayAnswer, PATIENCE);
    return `For ${user}.`;
  };
  await ask('Board');
  await ask('Desk', other);
  await textOf(part('activity')).toBe('Listing UI components');
  await textOf(part('activity', other)).toMatch(/memory/);
  // An answer arrives in a closed chat too.
  await part('close').click();
  mayAnswer = true;
  await textOf(part('msg-assistant', other)).toMatch(/· 1 · .*memory\s+For Desk\./);
  await page.getByTestId('topbar-guides-btn').click();
  // Opening the chat again has to show the answer that came while it was closed.
  await textOf(part('msg-assistant').last()).toMatch(/· 1 · Listing UI components\s+For Board\./);
  await expectNextAnswered();
});

test('question and note are there after a restart', async () => {
  // Clearing removes the questions of the earlier tests, so the counts below are exact.
  await part('clear-memory').click();
  await textOf(part('memory')).toBe('Memory: 0 questions · 0 notes');
  model = inTurn(callTool('save_guide_note', { text: 'Likes three columns' }), 'Noted.');
  await ask('Remember my layout');
  await textOf(part('memory')).toBe('Memory: 1 questions · 1 notes');

  core.kill();
  // The old run has to be over before the next one starts on the same data.
  await application.ended();
  core = await application.launch('--kest-arm');
  page = await openChat('kest-arm');
  await textOf(part('memory')).toBe('Memory: 1 questions · 1 notes');
  model = inTurn(callTool('get_guide_memory'), 'Three columns.');
  await ask('What do I like?');
  await part('msg-assistant').waitFor();
  // The request after the tool call carries its result, so this is the memory as the model gets
  // it.
  const [memory] = lastQuestion()?.toolResults ?? [];
  expect(memory).toContain('Likes three columns');
  expect(memory).toContain('Remember my layout');
  // That question was asked in the other persona, whose memory must stay apart.
  expect(memory).not.toContain('Desk');
  expect(await page.evaluate('codingArea.getOnboardingState()')).toMatchObject({ toursDismissed: true });
});
