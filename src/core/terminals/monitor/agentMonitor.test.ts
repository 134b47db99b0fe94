/*
 * Feeds raw terminal output to an AgentOutputMonitor and checks what it makes of the screen: open
 * prompts, the text in the input box, terminal modes and status. The helper show builds a monitor
 * and returns draw, which waits until the output has been processed, so that the next line can
 * look at the result. Keys that the monitor wants typed are collected in an array instead of
 * reaching a program. The polls are for prompts, which are announced only some time after they are
 * drawn.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { AgentType } from '../../../shared/terminals/records';
import { AgentOutputMonitor } from './agentMonitor';

async function show(agentType: AgentType, ...chunks: string[]) {
  const monitor = new AgentOutputMonitor({
    agentType,
    cols: 60,
    rows: 12,
    onStatusDetected: () => undefined,
  });
  const draw = async (text: string) => {
    monitor.onData(text);
    await monitor.flush();
  };
  for (const chunk of chunks) await draw(chunk);
  return { monitor, draw };
}

/**
 * Erases the screen and moves the cursor home, so that the next text replaces the old screen
 * instead of following it.
 */
const CLEAR = '\x1b[2J\x1b[H';
const trust = (first: string, second: string) =>
  `${CLEAR}Trust this folder?\r\n\r\n${first}\r\n${second}\r\n\r\nenter to confirm · esc to cancel`;
const ON_NO = trust(' ❯ No, exit', '   Yes, I trust this folder');
const ON_YES = trust('   No, exit', ' ❯ Yes, I trust this folder');

test('a menu without numbers gets its Enter once the cursor is seen on the option', async () => {
  const { monitor, draw } = await show('claude', ON_NO);
  const typed: string[] = [];
  expect(monitor.answerPrompt('approve', (keys) => typed.push(keys))).toBe(true);
  // The menu is drawn again with its cursor unmoved, which must bring neither a second arrow key
  // nor an early Enter.
  await draw(ON_NO);
  expect(typed).toEqual(['\x1b[B']);
  await draw(ON_YES);
  // Seeing the cursor on the option twice still gives a single Enter.
  await draw(ON_YES);
  expect(typed).toEqual(['\x1b[B', '\r']);
});

test('a reply that quotes a menu asks nothing while it is half drawn', async () => {
  const { monitor, draw } = await show('pi', 'Hello');
  // Holds the frame of the input box and ends the synchronized update that the next line opens
  // with 2026h.
  const rest = `\r\n${RULE}\r\n\r\n${RULE}\r\n~/shop\x1b[?2026l`;
  monitor.onData(`\x1b[?2026h${CLEAR}It asks:\r\nDo you want to proceed?\r\n❯ 1. Yes\r\n  2. No\r\n`);
  // Long enough for a half-drawn menu to be noticed, if the monitor looked at the screen before
  // the update ended.
  await sleep(300);
  expect([monitor.getStatus(), monitor.promptQuestion()]).toEqual(['running', null]);
  await draw(rest);
  expect([monitor.readScreen()[0], monitor.promptQuestion()]).toEqual(['It asks:', null]);
});

test('an answer does not reach what shows after its prompt', async () => {
  const { monitor, draw } = await show('claude', ON_NO);
  const typed: string[] = [];
  monitor.answerPrompt('approve', (keys) => typed.push(keys));
  // The cursor is on the wanted option, but under another question, so the Enter is held back.
  await draw(ON_YES.replace('Trust this folder?', 'Delete this folder?'));
  // The first question is back with the cursor in place, and still no Enter follows: the answer
  // was given up when the question changed.
  await draw(ON_YES);
  expect(typed).toEqual(['\x1b[B']);
  await draw(`${CLEAR}gone`);
  expect(monitor.answerPrompt('deny', (keys) => typed.push(keys))).toBe(false);
  expect(monitor.keysForDecision('deny')).toBeNull();
});

test('every announced prompt has a number that is open until it is answered', async () => {
  const { monitor, draw } = await show('claude', ON_NO);
  // The number is given when the prompt is announced, which is later than the drawing, hence the
  // poll.
  await expect.poll(() => monitor.getPromptId()).toBe(1);
  expect([monitor.isPromptOpen(1), monitor.isPromptOpen(2)]).toEqual([true, false]);
  monitor.onUserInput('1');
  expect(monitor.isPromptOpen(1)).toBe(false);
  // The input closed the first prompt, but the menu is still on the screen, so it is announced
  // again under a new number.
  await expect.poll(() => monitor.isPromptOpen(2)).toBe(true);
  // The tool was slow; now the next question stands where the answered one did.
  await draw(ON_NO.replace('folder?\r\n', 'folder?\r\n /home/dev/other'));
  // Only the blank row under the question has changed, to a path. The options stand where they
  // were, yet this counts as another prompt.
  await expect.poll(() => monitor.isPromptOpen(3)).toBe(true);
  monitor.dispose();
});

/**
 * Tests further up may use this since their bodies run after the module has loaded; a use outside
 * a function up there would throw.
 */
const RULE = '─'.repeat(40);

/** The screen, and what is written in its input box. */
const COMPOSERS: [AgentType, string[], string | undefined][] = [
  ['claude', [RULE, '❯ ', RULE, '  ? for shortcuts'], ''],
  ['claude', [RULE, '❯ \x1b[7mS\x1b[27;2mend a message\x1b[22m', RULE], ''],
  ['claude', [RULE, '❯ /ex\x1b[7mi\x1b[27;2mt\x1b[22m', RULE], '/ex'],
  ['claude', [RULE, '❯ fix the', '  total', RULE, '  ⏸ manual mode on'], 'fixthetotal'],
  ['codex', ['› fix the', '  total', '', '  GPT-6 · ~/shop'], 'fixthetotal'],
  ['codex', ['› \x1b[2mAsk Codex to do anything\x1b[22m', '', '  GPT-6 · ~/shop'], ''],
  ['codex', ['\x1b[2m› \x1b[22mfix the total', '', '• On it.'], undefined],
  ['codex', ['Pick one', '› 1. Red', '  2. Blue', '', 'enter to select · ↑/↓ to navigate'], undefined],
  ['codex', ['› base16-dark', '', '  fn greet() {', '', '  enter select · esc back'], undefined],
  ['codex', ['› [x] Colors', '  [ ] Model', '', '  space toggle · enter save · esc', '  cancel'], undefined],
  ['codex', ['! ls', '', '  GPT-6 · ~/shop', '  Shell mode · f2 to view'], '!ls'],
  ['claude', [RULE, '❯ Press up to edit queued messages', RULE], ''],
  ['claude', [RULE, '❯ Once fixed, send a message', RULE], ''],
  ['claude', [RULE, '❯ Send a message to try again', RULE], ''],
  ['claude', [RULE, '❯ Run /rewind to go back', RULE], ''],
  ['claude', [RULE, '❯ Once fixed, send a message to Kim', RULE], 'Oncefixed,sendamessagetoKim'],
  ['claude', [RULE, '❯ fix the total', RULE, '  ~/shop', '  no matching prompt: fix'], undefined],
  ['claude', [RULE, '❯ ', RULE, '  ⏵⏵ auto mode · enter to return · space to reply'], undefined],
  ['claude', [RULE, '❯ ', RULE, '  ⏸ manual mode on · 1 shell · enter to view tasks'], ''],
  ['agy', [RULE, '>', RULE], ''],
  ['pi', [RULE, '', RULE, '~/shop'], ''],
  ['pi', [RULE, ' fix it', RULE, '~/shop'], 'fixit'],
  ['pi', [RULE, '› • user: fix it', '  (1/1)', RULE, '~/shop'], undefined],
  ['pi', [RULE, '> shop', '  No matching models', '  Enter to select · Escape to cancel', RULE], undefined],
  ['pi', ['no frame'], undefined],
];

// White space is left out of the text, so the rows "fix the" and "total" give "fixthetotal". An
// empty string means an empty box, undefined that no box was recognized. Faint letters are a
// suggestion, not input: "/ex" followed by an inverse "i" and a faint "t" counts as "/ex".
test.each(COMPOSERS)('%s input box %j', async (agentType, rows, text) => {
  const { monitor } = await show(agentType, rows.join('\r\n'));
  expect(monitor.inputBox()?.text).toBe(text);
});

test.each([
  ['\x1b[2mAsk Codex to do anything\x1b[22m', ''],
  ['fix it', 'fixit'],
])(
  'the input box of Codex holds %j also while the user selects text, which makes it faint',
  async (shown, text) => {
    const { monitor, draw } = await show('codex', `› ${shown}\r\n\r\n  ? for shortcuts`);
    expect(monitor.inputBox()?.text).toBe(text);
    // Now the input line is faint in both cases, so faintness no longer tells a placeholder from
    // typed text. The result has to stay what it was before the selection.
    await draw(`${CLEAR}\x1b[2m› ${shown}\r\n\r\n  ^c copy · enter copy & follow · esc clear\x1b[22m`);
    expect(monitor.inputBox()?.text).toBe(text);
  },
);

test('of a tool without faint letters, the input line of the idle agent is its placeholder', async () => {
  const { monitor, draw } = await show('agy', `${RULE}\r\n> Type a message\r\n${RULE}`);
  expect(monitor.composerIsEmpty()).toBe(false);
  // The agent reports that it is idle, and what its input line shows at that moment is taken for
  // the placeholder.
  await draw('\x1b]7501;state=idle:app=agy\x07');
  expect(monitor.composerIsEmpty()).toBe(true);
  // Writes over the first letter after "> ", at row 2 and column 3. The line no longer equals the
  // placeholder, so it counts as input.
  await draw('\x1b[2;3Hx');
  expect(monitor.composerIsEmpty()).toBe(false);
});

test('text that stood there before the agent was idle is no placeholder', async () => {
  const { monitor, draw } = await show('agy', `${RULE}\r\n> ls\r\n${RULE}`);
  // Typed before the idle report, so the text in the line may be the user's and must not be
  // learned as a placeholder.
  monitor.onUserInput('ls');
  await draw('\x1b]7501;state=idle:app=agy\x07');
  expect(monitor.composerIsEmpty()).toBe(false);
});

test('what an ended agent has left on the screen is not the next one’s', async () => {
  const { monitor, draw } = await show('claude', `● Done.\r\n${RULE}\r\n❯ fix it\r\n${RULE}\r\n`);
  // The old input box stays on the screen, but from here on only later output belongs to the
  // agent.
  monitor.startAgent('claude');
  await draw('claude\r\n');
  expect(monitor.inputBox()).toBeUndefined();
  expect(monitor.getRecentContentChanges().changes.flatMap(({ addedLines }) => addedLines)).toEqual([
    'claude',
  ]);
});

test('restores the modes of a program in a fresh widget', async () => {
  const { monitor, draw } = await show('claude');
  const restoring = (drawsAnew: boolean) => monitor.modeRestoreSequence({ drawsAnew });
  expect(restoring(true)).toBe('');
  await draw('\x1b[?1049h\x1b[?1003h\x1b[?2004h\x1b[?1006h\x1b[?1h');
  // The order is fixed and differs from the one in which the program set the modes. The alternate
  // screen, 1049, is added only for a program that draws anew.
  const modes = '\x1b[?1h\x1b[?2004h\x1b[?1003h\x1b[?1006h';
  expect([restoring(false), restoring(true)]).toEqual([modes, `\x1b[?1049h${modes}`]);
  expect(monitor.acceptsPaste()).toBe(true);
  await draw(ON_NO);
  // Bracketed paste is still on, but an open menu would take pasted text as keys.
  expect(monitor.acceptsPaste()).toBe(false);
  // The full reset in the middle undoes the hidden cursor and all earlier modes; only the mouse
  // mode after it remains.
  await draw('\x1b[?25l\x1bc\x1b[?1000h');
  expect(restoring(true)).toBe('\x1b[?1000h');
  // One sequence may switch several modes: the 25 behind the semicolon counts, and 2026 is not
  // restored.
  await draw('\x1b[?2026;25l');
  expect(restoring(true)).toBe('\x1b[?1000h\x1b[?25l');
  // A soft reset shows the cursor again but leaves the mouse mode on.
  await draw('\x1b[!p');
  expect(restoring(true)).toBe('\x1b[?1000h');
});

test('a calibration applies only where it says something new', async () => {
  const { monitor } = await show('codex');
  // The return value tells whether the status changed, so repeating a call gives false.
  expect(monitor.calibrateRunning()).toBe(true);
  expect([monitor.calibrateRunning(), monitor.calibrateIdle(), monitor.calibrateIdle()]).toEqual([
    false,
    true,
    false,
  ]);
  expect([monitor.calibrateAttention(), monitor.calibrateAttention()]).toEqual([true, false]);
  monitor.markExited();
  // After the exit, no calibration takes effect any more.
  expect([monitor.calibrateAttention(), monitor.markAgentReturnedToShell()]).toEqual([false, false]);
});

test('answers quietly after its end', async () => {
  const { monitor } = await show('claude', ON_NO);
  // Not awaited, so the monitor is disposed with output possibly still pending, and flush must
  // settle all the same.
  monitor.onData('more');
  monitor.dispose();
  await monitor.flush();
  monitor.onData('late');
  monitor.resize(20, 5);
  expect(monitor.getTerminalSnapshot()).toMatchObject({ rows: [], promptQuestion: null });
  expect(monitor.modeRestoreSequence({ drawsAnew: true })).toBe('');
});

test('what a killed program leaves behind is cleaned up once', async () => {
  const { monitor, draw } = await show('codex', '\x1b[?1003h\x1b[?1006h\x1b[?1004h\x1b[?25l');
  // The sequence is fed back as output, so the monitor sees its own modes switched off and has
  // nothing left to clean up or restore.
  await draw(monitor.cleanUpSequence());
  expect(monitor.modeRestoreSequence({ drawsAnew: true })).toBe('');
  expect(monitor.cleanUpSequence()).toBe('');
});
