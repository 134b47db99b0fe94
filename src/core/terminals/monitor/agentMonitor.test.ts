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

const CLEAR = '\x1b[2J\x1b[H';
const trust = (first: string, second: string) =>
  `${CLEAR}Trust this folder?\r\n\r\n${first}\r\n${second}\r\n\r\nenter to confirm · esc to cancel`;
const ON_NO = trust(' ❯ No, exit', '   Yes, I trust this folder');
const ON_YES = trust('   No, exit', ' ❯ Yes, I trust this folder');

test('a menu without numbers gets its Enter once the cursor is seen on the option', async () => {
  const { monitor, draw } = await show('claude', ON_NO);
  const typed: string[] = [];
  expect(monitor.answerPrompt('approve', (keys) => typed.push(keys))).toBe(true);
  await draw(ON_NO);
  expect(typed).toEqual(['\x1b[B']);
  await draw(ON_YES);
  await draw(ON_YES);
  expect(typed).toEqual(['\x1b[B', '\r']);
});

test('an answer does not reach what shows after its prompt', async () => {
  const { monitor, draw } = await show('claude', ON_NO);
  const typed: string[] = [];
  monitor.answerPrompt('approve', (keys) => typed.push(keys));
  await draw(ON_YES.replace('Trust this folder?', 'Delete this folder?'));
  await draw(ON_YES);
  expect(typed).toEqual(['\x1b[B']);
  await draw(`${CLEAR}gone`);
  expect(monitor.answerPrompt('deny', (keys) => typed.push(keys))).toBe(false);
  expect(monitor.keysForDecision('deny')).toBeNull();
});

test('every announced prompt has a number that is open until it is answered', async () => {
  const { monitor, draw } = await show('claude', ON_NO);
  await expect.poll(() => monitor.getPromptId()).toBe(1);
  expect([monitor.isPromptOpen(1), monitor.isPromptOpen(2)]).toEqual([true, false]);
  monitor.onUserInput('1');
  expect(monitor.isPromptOpen(1)).toBe(false);
  await expect.poll(() => monitor.isPromptOpen(2)).toBe(true);
  // The tool was slow; now the next question stands where the answered one did.
  await draw(ON_NO.replace('folder?\r\n', 'folder?\r\n /home/dev/other'));
  await expect.poll(() => monitor.isPromptOpen(3)).toBe(true);
  monitor.dispose();
});

const RULE = '─'.repeat(40);

/** The screen, whether the input box is empty, and a text that it shows. */
const COMPOSERS: [AgentType, string[], boolean, string][] = [
  ['claude', [RULE, '❯ ', RULE, '  ? for shortcuts'], true, ''],
  ['claude', [RULE, '❯ fix the', '  total', RULE, '  ⏸ manual mode on'], false, 'fix the total'],
  ['codex', ['› fix the', '  total', '', '  GPT-6 · ~/shop'], false, 'fix the total'],
  ['codex', ['›', '', '  GPT-6 · ~/shop'], true, ''],
  ['agy', [RULE, '>', RULE], true, ''],
  ['pi', [RULE, '', RULE, '~/shop'], true, ''],
  ['pi', [RULE, ' fix it', RULE, '~/shop'], false, 'fix it'],
  ['pi', ['no frame'], false, ''],
];

test.each(COMPOSERS)('%s input box %j', async (agentType, rows, isEmpty, text) => {
  const { monitor } = await show(agentType, rows.join('\r\n'));
  expect(monitor.composerIsEmpty()).toBe(isEmpty);
  expect(monitor.composerShows('fix the \n total')).toBe(text === 'fix the total');
});

test.each([
  ['claude', '────\r\n❯ [Pasted text #1 +8 lines]\r\n────'],
  ['codex', '› [Pasted Content 2000 chars] and more'],
  ['pi', '────\r\n[paste #1 +40 lines]\r\n────'],
] as const)('a long paste stands in the input box of %s as a note', async (agentType, rows) => {
  const { monitor } = await show(agentType, rows);
  expect([monitor.composerShows('a long text'), monitor.composerShows('')]).toEqual([true, false]);
});

test('the placeholder of an idle agent is not typed text', async () => {
  const { monitor, draw } = await show('codex', '› Ask Codex to do anything\r\n\r\n  GPT-6 · ~/shop');
  expect(monitor.composerIsEmpty()).toBe(false);
  await draw('\x1b]7501;state=idle:app=codex\x07');
  expect(monitor.composerIsEmpty()).toBe(true);
  await draw('\x1b[1;3Hx');
  expect(monitor.composerIsEmpty()).toBe(false);
});

test('text that stood there before the agent was idle is no placeholder', async () => {
  const { monitor, draw } = await show('codex', `${RULE}\r\n! ls\r\n${RULE}`);
  monitor.onUserInput('!ls');
  await draw('\x1b]7501;state=idle:app=codex\x07');
  expect([monitor.composerIsEmpty(), monitor.composerShows('!ls')]).toEqual([false, true]);
});

test('what an ended agent has left on the screen is not the next one’s', async () => {
  const { monitor, draw } = await show('claude', `● Done.\r\n${RULE}\r\n❯ fix it\r\n${RULE}\r\n`);
  monitor.startAgent('claude');
  await draw('claude\r\n');
  expect(monitor.composerShows('fix it')).toBe(false);
  expect(monitor.getRecentContentChanges().changes.flatMap(({ addedLines }) => addedLines)).toEqual([
    'claude',
  ]);
});

test('restores the modes of a program in a fresh widget', async () => {
  const { monitor, draw } = await show('claude');
  expect(monitor.modeRestoreSequence()).toBe('');
  await draw('\x1b[?1049h\x1b[?1003h\x1b[?2004h\x1b[?1006h\x1b[?1h');
  expect(monitor.modeRestoreSequence()).toBe('\x1b[?1h\x1b[?2004h\x1b[?1003h\x1b[?1006h');
  expect(monitor.acceptsPaste()).toBe(true);
  await draw(ON_NO);
  expect(monitor.acceptsPaste()).toBe(false);
  await draw('\x1bc\x1b[?1000h');
  expect(monitor.modeRestoreSequence()).toBe('\x1b[?1000h');
});

test('a calibration applies only where it says something new', async () => {
  const { monitor } = await show('codex');
  expect(monitor.calibrateRunning()).toBe(true);
  expect([monitor.calibrateRunning(), monitor.calibrateIdle(), monitor.calibrateIdle()]).toEqual([
    false,
    true,
    false,
  ]);
  expect([monitor.calibrateAttention(), monitor.calibrateAttention()]).toEqual([true, false]);
  monitor.markExited();
  expect([monitor.calibrateAttention(), monitor.markAgentReturnedToShell()]).toEqual([false, false]);
});

test('answers quietly after its end', async () => {
  const { monitor } = await show('claude', ON_NO);
  monitor.onData('more');
  monitor.dispose();
  await monitor.flush();
  monitor.onData('late');
  monitor.resize(20, 5);
  expect(monitor.getTerminalSnapshot()).toMatchObject({ rows: [], promptQuestion: null });
  expect(monitor.modeRestoreSequence()).toBe('');
});
