import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { callTool, hang, inTurn, ModelServer } from '../../../test/standins/modelServer';
import type { GuideUiCommand } from '../../shared/guide/commands';
import { TestWorkbench } from '../app/workbench.fixture';
import type { FakeWindow } from '../desktop/fake';
import { guideMessages, guideRequests } from '../requests/guide/guide';
import { OperationAuditLog } from './auditLog';
import { createGuide, type Guide } from './guide';
import { STOPPED_EARLY_NOTICE } from './turn';

const LIBRARY: Record<string, object> = {
  'resources?persona=kest-arm&q=kest.manual&limit=50': {
    items: [
      { doc_id: 'kest.manual.start', guide: { when_to_use: 'At the start.' } },
      { doc_id: 'kest.manualish', title: 'No chapter' },
    ],
  },
  'resources/a%20b%2Fc/content?section=s1&max_bytes=16384': { content: 'x'.repeat(20_000) },
};

let workbench: TestWorkbench;
let model: ModelServer;
let library: Server;
let audit: OperationAuditLog;
let guide: Guide;
let arm: FakeWindow;
let desktop: FakeWindow;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  workbench = new TestWorkbench();
  model = await ModelServer.start();
  model.serveAllTiers(workbench.folder);
  library = createServer(({ url = '' }, response) => {
    const answer = LIBRARY[url.replace('/api/doc-library/', '')];
    response.writeHead(answer ? 200 : 404).end(answer ? JSON.stringify(answer) : 'Nothing here');
  });
  await once(library.listen(0, '127.0.0.1'), 'listening');
  const getBackendUrl = async () => `http://127.0.0.1:${(library.address() as AddressInfo).port}/`;
  audit = new OperationAuditLog();
  guide = createGuide({ ...workbench, userDataDir: workbench.folder, audit, getBackendUrl });
  workbench.requests.add(guideRequests({ ...workbench, guide, audit }), guideMessages(guide));
  arm = await workbench.open('kest-arm');
  desktop = await workbench.open('kest-desktop');
});

afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  library.close().closeAllConnections();
  await Promise.all([model.close(), guide.memory.written()]);
  await workbench.dispose();
});

const ask = (text: string, window = arm, context = {}) =>
  window.request('guideChatSend', { text, locale: 'en', context, persona: 'kest-desktop' });
const told = (window: FakeWindow, name: string) =>
  window.sent.filter((event) => event.name === name).map(({ args }) => args[0]);
const questions = () => guide.memory.getState().recentQuestions.map(({ question }) => question);
const asked = (count: number) => vi.waitUntil(() => model.requests.length >= count, 20_000);
const nextCommand = async () =>
  (await vi.waitUntil(() => told(arm, 'onGuideUiCommand')[0], 20_000)) as GuideUiCommand;

it('reads the manual, points in its own window and remembers the question', async () => {
  model.script = inTurn(
    callTool('read_doc', { doc_id: 'a b/c', section: ' s1 ' }),
    callTool('highlight_component', { component_id: 'hub.new-project', focus: 'true' }),
    'Press New Project.',
  );
  const answer = ask('How do I  start?', arm, {
    view: 'projects-hub',
    projectType: 'desktop-app',
    panelId: 7,
  });
  const { requestId, ...command } = await nextCommand();
  expect(command).toEqual({
    action: 'highlight_component',
    componentId: 'hub.new-project',
    sessionId: 'guide',
  });
  arm.tell('ackGuideUiCommand', { requestId, ok: true, panelId: 'projects-hub' });

  expect(await answer).toMatchObject({ ok: true, answer: 'Press New Project.', steps: 3 });
  const last = model.requests.at(-1);
  expect(last?.system).toContain('workbench).\nCurrent view: projects-hub.\nNo active project selected.\n');
  expect(last?.system).toMatch(/when to use\):\n- kest.manual.start — At the start.$/);
  expect(last?.toolResults[0]).toBe(`${'x'.repeat(16_384)}\n[truncated]`);
  expect(told(arm, 'onGuideChatProgress')).toMatchObject([
    { activity: 'Reading a b/c / s1' },
    { activity: 'Highlighting hub.new-project' },
  ]);
  expect(desktop.sent.map(({ name }) => name)).toEqual(['onGuideMemoryUpdated']);
  expect(guide.memory.getScoped('kest-arm')).toMatchObject({
    recentQuestions: [{ question: 'How do I start?', answerSummary: 'Press New Project.' }],
    highlightedComponents: { 'hub.new-project': { count: 1 } },
    exploredPanels: { 'projects-hub': { count: 1 } },
  });
  expect(audit.query().entries).toMatchObject([
    { action: 'highlight.show', status: 'ok', detail: 'projects-hub' },
  ]);
});

it.each([
  ['read_doc', { doc_id: 'gone' }, 'Doc library request failed (HTTP 404).'],
  ['highlight_component', { component_id: 'doctor.run-all' }, 'Unknown component \\"doctor.run-all\\"'],
  ['highlight_component', { component_id: 'testid:save button' }, 'Unknown component'],
  ['save_guide_note', { text: ' ' }, 'Note text cannot be empty.'],
  ['constructor', {}, 'Unknown tool \\"constructor\\".'],
])('tells the model why %s with %j failed, and goes on', async (tool, given, error) => {
  model.script = inTurn(callTool(tool, given), 'Sorry.');
  expect(await ask('Help', desktop)).toMatchObject({ ok: true, answer: 'Sorry.' });
  expect(model.requests[1]?.toolResults[0]).toContain(error);
  expect(model.requests[1]?.system).toContain('(The help manual could not be loaded.');
  expect(told(desktop, 'onGuideUiCommand')).toEqual([]);
});

it('answers for a window that is closed or says nothing', async () => {
  vi.useFakeTimers();
  const silence = guide.commands.dispatchGuideUi('kest-arm', { action: 'clear_highlight' });
  await vi.advanceTimersByTimeAsync(4500);
  expect(await silence).toMatchObject({ ok: false, error: expect.stringMatching(/^Timed out/) });
  await arm.close();
  expect(await guide.commands.dispatchGuideUi('kest-arm', { action: 'clear_highlight' })).toEqual({
    requestId: '',
    ok: false,
    error: 'No open kest-arm workbench window.',
  });
});

it('takes one question of a persona at a time; a stop during a tool call leaves no trace', async () => {
  model.script = ({ user }) => (user === 'Show me' ? callTool('get_ui_state') : 'Fine.');
  const stopped = ask('Show me');
  const { requestId } = await nextCommand();
  expect(await ask('Another')).toEqual({ ok: false, error: 'busy' });
  expect(await ask('Mine', desktop)).toMatchObject({ ok: true });
  await arm.request('guideChatStop');
  arm.tell('ackGuideUiCommand', { requestId, ok: true });
  expect(await stopped).toEqual({ ok: false, stopped: true, error: 'aborted' });

  await ask('Next');
  expect(model.requests.at(-1)?.messages).toEqual([{ role: 'user', text: 'Next' }]);
  expect([told(arm, 'onGuideChatProgress'), questions()]).toEqual([[], ['Next', 'Mine']]);
});

it('takes a question right after a reset, and the old turn leaves the new one alone', async () => {
  model.script = inTurn('First.', hang);
  await ask('One');
  const old = ask('Two');
  await asked(2);
  void arm.request('guideChatReset');
  const fresh = ask('Three');
  expect(await old).toMatchObject({ stopped: true });
  await asked(3);
  expect(model.requests[2]?.messages).toEqual([{ role: 'user', text: 'Three' }]);
  expect(await ask('Four')).toEqual({ ok: false, error: 'busy' });
  await arm.request('guideChatStop');
  expect(await fresh).toMatchObject({ stopped: true });
});

it('keeps twelve turns, the tool calls of only the last, and no step in its memory', async () => {
  model.script = ({ user, toolResults }) =>
    toolResults.length > 0 ? `On ${user}` : callTool('get_guide_memory');
  for (let number = 1; number <= 13; number += 1) await ask(`Q${number}`);
  await ask('[user completed step: hub.new-project]');
  const sent = model.requests.at(-2)?.messages.map(({ role, text }) => (role === 'tool' ? role : text));
  expect(sent?.slice(0, 4)).toEqual(['Q2', 'On Q2', 'Q3', 'On Q3']);
  expect(sent?.slice(-7, -1)).toEqual(['Q12', 'On Q12', 'Q13', '', 'tool', 'On Q13']);
  expect(questions()[0]).toBe('Q13');
});

it.each([
  [
    'never ends',
    [callTool('get_guide_memory')],
    { answer: STOPPED_EARLY_NOTICE, stoppedEarly: true, steps: 10 },
  ],
  [
    'takes no tools',
    [{ status: 400, error: 'Tools are not supported' }, 'Plain.'],
    { answer: 'Plain.', limited: true },
  ],
  ['refuses', [{ status: 400, error: 'No such model' }], { ok: false, model: 'test-medium' }],
])('says so when the model %s', async (_how, replies, result) => {
  model.script = inTurn(...replies);
  expect(await ask('Help')).toMatchObject(result);
  expect(questions()).toEqual('answer' in result ? ['Help'] : []);
});

it('suggests questions from words of its own only, and lets the model correct itself', async () => {
  const operations = [
    ['view.switch', 'secret-view'],
    ['dialog.open', 'pelm-guide'],
    ['settings.update', 'models.secret.model'],
    ['control.click', 'topbar-guides-btn'],
    ['control.click', 'autopilot-level-4'],
    ['control.click', 'new-session-agent-codex'],
    ['project.create', 'secret'],
  ];
  for (const [action, targetId] of operations)
    audit.record({ action, targetId, status: 'info', detail: 'secret' });
  const offered = ['  How do I   deploy? ', 'how do i deploy?', 'abc', 'Where are logs?', 'What is this?', 4];
  model.script = inTurn(
    callTool('render_sample_questions', { questions: [1] }),
    callTool('render_sample_questions', { questions: offered }),
  );
  const context = { view: 'settings', dialog: 'secret', projectName: 'secret' };
  expect(await arm.request('guideChatSuggestSamples', { locale: 'zh-TW', context })).toEqual({
    ok: true,
    samples: ['How do I deploy?', 'Where are logs?', 'What is this?'],
  });
  expect(JSON.stringify(model.requests)).not.toContain('secret');
  expect(model.requests[0]?.user.match(/^- .*/gm)).toEqual([
    '- [ui] view.switch',
    '- [ui] settings.update target=models',
    '- [ui] control.click target=new-session-agent-codex',
  ]);
});

it('drops its suggestions for a question, even an empty one', async () => {
  model.script = hang;
  const samples = arm.request('guideChatSuggestSamples', { locale: 'en' });
  await asked(1);
  expect(await ask(' ')).toEqual({ ok: false, error: 'Enter a question first.' });
  expect(await samples).toMatchObject({ stopped: true });
});
