/*
 * Tests the user's answers on cards from the controller down to the keys that a fake agent
 * receives. A bench supplies the model's answers and lets time pass, since the Enter, the reviews
 * and the clean-up come after the call has answered. The scenes below start a run with one agent,
 * and each test then changes the agent's screen, answers and looks at the cards, the run's record,
 * the agent's input or the stored files.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { DecisionAction } from '../../../shared/autopilot/decisions';
import { signature } from '../screen/signature';
import { createUserDecision } from '../state/decisions';
import type { FakeAgent } from '../testing/fakeAgent';
import type { FakeTerminal } from '../testing/fakeTerminal';
import { GoalBench } from '../testing/goalBench';

/**
 * Tests change single rows with Array.with, which returns a copy, so this shared menu stays as it
 * is.
 */
const MENU = [' Which database?', ' ❯ 1. SQLite', '   2. Postgres', '', ' Enter to select · Esc to cancel'];

/** A run whose one agent is at work. */
async function atWork(dataFolder?: string) {
  const bench = new GoalBench(dataFolder);
  const a = await bench.open('a');
  a.agent.work();
  await bench.pass();
  const run = await bench.start([a]);
  const cards = () => bench.controller.listDecisions();
  // The default id is looked up at each call: the first open card, or an empty id if there is
  // none. A test that answers a closed card must keep its id and pass it.
  const answer = (action: DecisionAction, replyText?: string, decisionId = cards()[0]?.id ?? '') =>
    bench.controller.resolveDecision({ decisionId, action, replyText });
  return { bench, a, run, cards, answer };
}

async function asked() {
  const scene = await atWork();
  // Set before the agent finishes, so that the review of its question hands it to the user and a
  // card comes up.
  scene.bench.answers.turn = () => ({
    action: 'ask_user',
    question: 'Which database?',
    reason: 'Their choice',
  });
  scene.a.agent.finish('Which database should I use?');
  await scene.bench.pass(5000);
  return scene;
}

test.each([
  ['approve', 'yes'],
  ['deny', 'no'],
] as const)('%s answers the prompt once', async (action, choice) => {
  const { bench, a, cards, answer } = await atWork();
  a.agent.askPermission('sudo make install');
  await bench.pass(40_000);
  const id = cards()[0]?.id;
  expect(await answer(action)).toEqual({ ok: true });
  // The card is gone from the list by now, so the kept id is what shows that a second answer is
  // refused.
  expect(await answer(action, '', id)).toMatchObject({ stale: true });
  await bench.pass();
  expect(a.agent.answers).toMatchObject([{ command: 'sudo make install', choice }]);
});

test('a prompt that a busy agent has not taken off the screen yet is not asked again, one whose answer was lost is', async () => {
  const { bench, a, run, cards, answer } = await atWork();
  const escalations = () => run.commands.filter(({ kind }) => kind === 'user_escalation').length;
  a.agent.askPermission('sudo make install');
  await bench.pass(5000);
  // The key for "approve" gets lost in the agent. The answer below still succeeds, as it vouches
  // only for the sending.
  a.agent.swallow('1');
  expect(await answer('approve')).toEqual({ ok: true });
  await bench.pass(2000);
  // Two seconds after the answer the prompt still stands there, but no second card has come. Three
  // seconds later it counts as lost and is put to the user again.
  expect([escalations(), cards()]).toEqual([1, []]);
  await bench.pass(3000);
  expect([escalations(), cards()]).toMatchObject([2, [{ kind: 'permission' }]]);
});

test('a card does not answer a prompt that has changed, and the first one gets another card', async () => {
  const { bench, a, cards, answer } = await atWork();
  a.agent.askPermission('sudo make install');
  await bench.pass(5000);
  const id = cards()[0]?.id;
  a.agent.askPermission('sudo reboot');
  await bench.pass(50);
  // The card is about the first command while the screen shows another, so no key is sent and the
  // card is closed.
  expect(await answer('approve', '', id)).toMatchObject({ ok: false, stale: true });
  // The same request comes back. It gets a new card because the refused answer emptied
  // lastPermissionSig.
  a.agent.askPermission('sudo make install');
  await bench.pass(20_000);
  expect([a.agent.answers, cards()]).toMatchObject([[], [{ kind: 'permission' }]]);
});

test.each([
  ['permission', 'top'],
  ['question', 'end'],
] as const)('of a long screen, the card of a %s keeps the %s', async (kind, part) => {
  const { bench, a, cards } = await atWork();
  // The 1500 dots make the excerpt too long to be kept whole, so just one of the two words can
  // survive.
  const promptExcerpt = `top ${'.'.repeat(1500)} end`;
  createUserDecision(bench.controller.autopilot, a.adapter, {
    kind,
    triggerSource: 'tui_dialog',
    promptExcerpt,
  });
  // The pattern picks out the words and skips the dots; a single match proves that the other end
  // was cut off.
  expect(cards()[0]?.promptExcerpt.match(/[a-z]+/g)).toEqual([part]);
});

test('a card stays while the model fails, however often the prompt is reviewed', async () => {
  const { bench, a, cards, answer } = await atWork();
  bench.answers.permission = () => new Error('connection refused');
  a.agent.askPermission('npm test');
  await bench.pass(5000);
  const id = cards()[0]?.id;
  await bench.pass(180_000);
  // After three more minutes of failing reviews it is the same id, so the card was neither closed
  // nor replaced.
  expect(cards()).toMatchObject([{ id }]);
  expect(await answer('approve')).toEqual({ ok: true });
});

/** Draws its screen for a narrower pane, with a hint in place of the suggestion. */
function narrow({ session, adapter }: FakeTerminal): void {
  // One row may become several here, each cut from at most 24 characters of the old one.
  const wrapped = adapter.readRows(60).flatMap((row) => {
    if (/^─+$/.test(row)) return [row.slice(0, 24)];
    if (row.startsWith('❯ Add tests')) return ['❯ '];
    // The continuation rows are indented as far as the text of the first, with the marker counted
    // as a blank.
    const margin = /^[ ❯]*/.exec(row)?.[0].length ?? 0;
    // An empty row has no match, and the default keeps it as an empty row.
    const [first = '', ...rest] = row.match(/.{1,24}/g) ?? [];
    return [first, ...rest.map((piece) => ' '.repeat(margin) + piece)];
  });
  const hint = '         ◐ low · /effort';
  // The hint goes right above the first full rule. Where there is none, indexOf gives -1 and
  // splice puts it before the last row.
  wrapped.splice(wrapped.indexOf('─'.repeat(24)), 0, hint);
  // The two sequences move the cursor home and clear the screen, so that nothing of the wide
  // drawing is left.
  session.monitor.onData(`\x1b[H\x1b[2J${wrapped.join('\r\n')}`);
}

test('a prompt that is drawn for another width keeps its card, which answers it', async () => {
  const { bench, a, run, cards, answer } = await atWork();
  // The command has 48 characters and so cannot stand in one row of 24.
  a.agent.askPermission('sudo make install --prefix=build/of/the/shop all');
  await bench.pass(5000);
  const [id, alerts] = [cards()[0]?.id, a.alerts.length];
  narrow(a);
  await bench.pass(60_000);
  // The same id and an unchanged number of alerts show that the redrawn prompt was not taken for a
  // new one.
  expect([cards(), a.alerts.length]).toMatchObject([[{ id }], alerts]);
  expect(run.commands.filter(({ kind }) => kind === 'user_escalation')).toHaveLength(1);
  expect(await answer('deny')).toEqual({ ok: true });
});

test('a question that is drawn for another width takes its reply, and costs no second call', async () => {
  const { bench, a, cards, answer } = await asked();
  narrow(a);
  await bench.pass(60_000);
  expect([cards().length, bench.timesAsked('turn')]).toEqual([1, 1]);
  expect(await answer('reply', 'SQLite')).toEqual({ ok: true });
});

test('a dialog that has no keys for Approve keeps its card', async () => {
  const { bench, a, cards, answer } = await atWork();
  a.agent.showDialog('Sign in with your browser', 'Waiting for the code');
  await bench.pass(300);
  // With the signature of the present screen the card passes the check for a changed prompt, so
  // the refusal comes from the missing question.
  const screenSignature = signature(a.adapter.readRows(120));
  createUserDecision(bench.controller.autopilot, a.adapter, {
    kind: 'permission',
    triggerSource: 'tui_dialog',
    screenSignature,
  });
  expect(await answer('approve')).toEqual({
    ok: false,
    error: 'This prompt must be answered in the terminal.',
  });
  expect(cards()).toHaveLength(1);
});

test('a reply is typed and submitted once', async () => {
  const { bench, a, run, cards, answer } = await asked();
  expect(await answer('reply', ' \n')).toMatchObject({ error: 'Please enter a reply to send to the agent.' });
  // This answers once the text is typed, with the Enter still to come, and so the next reply finds
  // it under way.
  expect(await answer('reply', 'Use\nSQLite')).toEqual({ ok: true });
  expect(await answer('reply', 'Use Postgres')).toMatchObject({
    error: 'Reply submission is already in progress.',
  });
  await bench.pass(5000);
  // The line break reached the agent as a blank, and did not submit the text halfway.
  expect([a.agent.submitted, cards()]).toEqual([['Use SQLite'], []]);
  expect(run.commands.at(-1)).toMatchObject({ kind: 'user_resolution', delivery: 'sent' });
});

const NEEDS_KEY = 'I need your Stripe API key to go on. What is it?';

// Each row holds the agent's question, the reply, the part to look for and whether files may hold
// it. A path with a digit stays readable even after a question for a key, and a picture size after
// a harmless one. A reply that looks like a key is hidden although the question about settings
// speaks of no secret.
test.each([
  [NEEDS_KEY, 'sk-live-4eC39HqLyjWDarjtT1zdp7dc', 'sk-live-4eC39HqLyjWDarjtT1zdp7dc', false],
  [NEEDS_KEY, 'Take STRIPE_KEY=sk-live-7aB12cD34.', 'sk-live-7aB12cD34', false],
  [NEEDS_KEY, 'The password is tr0ub4dor', 'tr0ub4dor', false],
  [NEEDS_KEY, 'It stands in src/auth/jwt2.ts', 'src/auth/jwt2.ts', true],
  [NEEDS_KEY, 'Only with Google', 'Only with Google', true],
  ['Which access key should the bucket have?', 'Use 7aB12cD34eF5', '7aB12cD34eF5', false],
  ['Which channelSecret does the bot have?', '7aB12cD34eF6', '7aB12cD34eF6', false],
  ['LINE 的權杖是什麼？', '7aB12cD34eF7', '7aB12cD34eF7', false],
  ['What should stand in the settings?', 'sk-proj-7aB12cD34', 'sk-proj-7aB12cD34', false],
  ['Which size should the banner have?', 'Draw it with 1200x630', '1200x630', true],
])('after %j, %j reaches agent and model, and files hold %j: %s', async (question, text, part, isStored) => {
  const folder = mkdtempSync(join(tmpdir(), 'pelm-answers-'));
  // Registered at once, so the folder goes even if the test fails.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const { bench, a, answer } = await atWork(folder);
  bench.answers.turn = () => ({ action: 'ask_user', question, reason: 'Only they have it' });
  a.agent.finish(question);
  await bench.pass(5000);
  expect(await answer('reply', text)).toEqual({ ok: true });
  await bench.pass(1000);
  // The agent now shows the part on its own screen, a second way by which it could get into the
  // files.
  a.agent.askPermission(`login --with "${part}"`);
  await bench.pass(5000);
  expect(a.agent.submitted).toEqual([text]);
  expect(bench.model.requests.at(-1)?.userText).toContain(part);
  // Files are written in the background, and reading them sooner could miss what was stored.
  await bench.controller.written();
  const files = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  // The parts hold no quote or backslash, so JSON leaves them as they are and the search finds
  // them.
  expect(JSON.stringify([files, bench.entries]).includes(part)).toBe(isStored);
});

test('an answer of one word to who asks for a password is known to later reviews, but stands in no file', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'pelm-answers-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const { bench, a, answer } = await atWork(folder);
  // The model is ready to answer by itself, yet the question for a password still reaches the
  // user.
  bench.answers.turn = () => ({ action: 'answer', answer: 'Use any', reason: 'Next' });
  a.agent.finish('What is your password for the registry?');
  await bench.pass(5000);
  await answer('reply', 'swordfish');
  await bench.pass(1000);
  const [context] = bench.controller.autopilot.sharedContexts.values();
  // In memory the instruction keeps the real word; the placeholder is for what gets written.
  expect(context?.instructions.at(-1)?.text).toBe('swordfish');
  await bench.controller.written();
  const files = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  expect(files.join('')).not.toContain('swordfish');
  expect(files.join('').match(/\[answered\]/g)?.length).toBeGreaterThan(1);
});

// In the second case another menu follows at once, and a stray Enter would answer it: the count of
// answers below would then be two.
test.each([
  ['works on', () => {}],
  ['asks again', (agent: FakeAgent) => agent.showDialog(...MENU.with(0, ' Which server?'))],
])('a menu takes a digit without Enter, and the agent %s', async (_, goOn) => {
  const { bench, a, run, cards, answer } = await atWork();
  // Leaves the menu to the user, which brings up the card.
  bench.answers.attention = () => [['finish_decision', { outcome: 'left_to_user', reason: 'Their choice' }]];
  a.agent.onAnswer = () => goOn(a.agent);
  a.agent.showDialog(...MENU);
  await bench.pass(5000);
  const [card] = cards();
  expect(await answer('reply', '2')).toEqual({ ok: true });
  await bench.pass(1000);
  // The digit alone, with no Enter behind it.
  expect([a.agent.typedByAutopilot, a.agent.answers.length]).toEqual([['2'], 1]);
  expect(run.commands.filter(({ kind }) => kind === 'user_resolution')).toMatchObject([{ promptSent: '2' }]);
  expect(bench.controller.autopilot.pendingDecisions.get(card?.id ?? '')).toMatchObject({
    status: 'resolved_by_user',
    resolutionSummary: 'Replied: 2',
  });
});

const PASSWORD = ['[sudo] password for anna:'];
const NOTICE = [' Your password stays here.', ' Which password?', ' enter to stay · esc to cancel'];
const CODE = [' Paste the code here', ' >', ' esc to cancel'];
/**
 * Longer than the 30 characters at which a row below breaks it, so its end stands in a second row.
 */
const LONG = 'No, take a plain file, since the shop sells a dozen things';

// Each row holds a name, the dialog, the reply, the screen after typing and whether Enter may
// follow. In the moved menu a row ends with "Postgres", but without its marker it is an old row
// and proves nothing. The code field shows "D34eF5", the last six characters, which is enough. The
// hidden password passes with no change on the screen because a program asks, while the login
// notice is the agent's own dialog.
test.each([
  ['a menu that ignores it', MENU, 'no', ['* Canoodling (no tokens)', ...MENU], false],
  [
    'a menu that has only moved',
    MENU,
    'Postgres',
    MENU.with(1, '   1. SQLite').with(2, ' ❯ 2. Postgres'),
    false,
  ],
  ['a menu about a login', MENU.with(0, ' Which password?'), 'none', MENU.with(0, ' Which password?'), false],
  ['a notice about a login', NOTICE, 'none', NOTICE, false],
  ['a field that shows the end of a code', CODE, '7aB12cD34eF5', CODE.with(1, ' > ******D34eF5'), true],
  [
    'a field in a menu',
    MENU,
    LONG,
    MENU.with(2, ` ❯ 2. ${LONG.slice(0, 30)}\r\n      ${LONG.slice(30)}`),
    true,
  ],
  ['a program', [' Name of the shop:'], 'Corner', [' Name of the shop: Corner'], true],
  ['a program that hides a password', PASSWORD, 'swordfish', PASSWORD, true],
])('%s gets an Enter only if it has taken the text', async (_, dialog, text, after, isTaken) => {
  const { bench, a, cards, answer } = await atWork();
  bench.answers.attention = () => [['finish_decision', { outcome: 'left_to_user', reason: 'Their choice' }]];
  a.agent.showDialog(...dialog);
  await bench.pass(5000);
  // The Enter is left out, or it would bring the dialog back to the screen.
  a.agent.onWritten = ({ data }) => data !== '\r' && a.agent.showDialog(...after);
  expect(await answer('reply', text)).toEqual({ ok: true });
  // Longer than the 200 ms before the Enter and the second or so that a dialog gets to show the
  // text.
  await bench.pass(1500);
  expect(a.agent.typedByAutopilot.includes('\r')).toBe(isTaken);
  const stays = { autopilotReason: 'This prompt must be answered in the terminal.' };
  expect(cards()).toMatchObject(isTaken ? [] : [stays]);
});

test('a reply that the input box does not show whole gets no Enter, and the next one goes out alone', async () => {
  const { bench, a, cards, answer } = await asked();
  await answer('reply', 'Use SQLite');
  // The box loses the end of the text before the Enter is due. What is left is part of the reply,
  // but not all of it.
  a.agent.box = 'Use SQL';
  a.agent.show();
  await bench.pass(3000);
  expect(cards()).toMatchObject([{ autopilotReason: expect.stringContaining('Reply not submitted') }]);
  // The rest of the first reply must be cleared before this one is typed, and that takes timed
  // waits. So it is awaited only after time has passed.
  const second = answer('reply', 'Use Postgres');
  await bench.pass(3000);
  expect([await second, a.agent.submitted]).toEqual([{ ok: true }, ['Use Postgres']]);
});

test('the end of a run closes its cards, and takes back a reply that was on its way', async () => {
  const { bench, a, run, cards, answer } = await asked();
  await answer('reply', 'Use SQLite');
  // Not awaited, so that the stop falls into the delay before the Enter. The closed card then
  // makes mayGoOn fail, and the typed text is removed.
  void bench.controller.stopGoalRun(run.id);
  await bench.pass(3000);
  expect([cards(), a.agent.submitted, a.agent.box]).toEqual([[], [], '']);
});
