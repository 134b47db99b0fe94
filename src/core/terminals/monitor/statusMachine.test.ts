/*
 * Plays a table of timed scenarios against a real AgentOutputMonitor and compares the status
 * changes it announces with an expected list. A scenario mixes functions, which feed output, keys,
 * hook events or reports to the monitor, with numbers, which let fake time pass. One runner takes
 * the steps in order on a fresh monitor. It drops what was announced before the last function
 * step, so the expected list covers just that step and the waits after it, while earlier steps
 * only set the scene.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentType } from '../../../shared/terminals/records';
import { AgentOutputMonitor } from './agentMonitor';
import type { AgentHookEvent, AgentHookEventName } from './signals/hookEvent';

/**
 * A number is a wait in fake milliseconds. Functions with no number between them run at the same
 * clock time, so a wait of 9 is enough to put two signals in order.
 */
type Step = number | ((monitor: AgentOutputMonitor, agentType: AgentType) => void);

/**
 * Names for the app field of a report. A row that uses reports() with an agent missing here would
 * send "app=undefined", and the Partial type does not catch that.
 */
const APPS: Partial<Record<AgentType, string>> = { claude: 'claude-code', codex: 'codex', pi: 'pi' };

/**
 * The table is built while the module loads, before any monitor exists, so each helper returns a
 * function that the runner calls later.
 */
const prints =
  (text: string): Step =>
  (monitor) =>
    monitor.onData(text);
/**
 * Goes in as user input, so it also carries what a terminal sends by itself, such as the mouse and
 * focus sequences in the row about a moved mouse.
 */
const types =
  (text: string): Step =>
  (monitor) =>
    monitor.onUserInput(text);
/** A number of milliseconds ago: a post that was held up. */
const posts =
  (event: AgentHookEventName, ago = 0, more: Partial<AgentHookEvent> = {}): Step =>
  (monitor, agentType) => {
    // The time is taken when the step runs, not when the table is built. In the row with an old
    // tool event, Stop is posted, 2000 ms pass, and an event 3000 ms old is stamped 1000 ms before
    // that Stop. The spread comes last, so a row can override any field.
    monitor.onHookEvent({ sessionId: 'sess_1', agentType, event, at: Date.now() - ago, ...more });
  };
/**
 * The state is inserted as it stands and may bring further fields: 'blocked:kind=question' becomes
 * "state=blocked:kind=question:app=pi". A report travels inside the output, hence onData.
 */
const reports =
  (state: string): Step =>
  (monitor, agentType) =>
    monitor.onData(`\x1b]7501;state=${state}:app=${APPS[agentType]}\x07`);

/**
 * Erases the screen and moves the cursor home, so a later frame replaces an earlier one and no old
 * question stays in the rows.
 */
const CLEAR = '\x1b[2J\x1b[H';
const OPTIONS = '\r\n❯ 1. Yes\r\n  2. No\r\n';
/**
 * Printing it again redraws the same question in the same place, which the flicker row relies on.
 */
const MENU = `${CLEAR}Do you want to proceed?${OPTIONS}`;
const PI_WORKS = `${CLEAR}── ⠙ Working ──`;
/** It ends with the lower rule of pi's input box. */
const drawsInPi = (...rows: string[]): Step => prints(`${CLEAR}${[...rows, '─'.repeat(16)].join('\r\n')}`);
/**
 * Passed to the monitor and printed by the exit rows, so both must use this constant. The exit
 * code follows the colon: 130 counts as a normal end, while 2 is an error and notifies.
 */
const EXIT = 'pane-exit-1';

/** What happens with which program, and the changes that follow the last step or wait. */
const CASES: [string, AgentType, Step[], string[]][] = [
  ['a late working report', 'claude', [posts('Stop'), 300, reports('working'), 200], []],
  ['a working report of the next turn', 'claude', [posts('Stop'), 700, reports('working'), 9], ['running']],
  ['a late tool event', 'claude', [posts('Stop'), 1000, posts('PreToolUse'), 9], []],
  ['an old tool event', 'claude', [posts('Stop'), 2000, posts('PostToolUse', 3000), 9], []],
  ['a prompt right after a turn', 'claude', [posts('Stop'), 500, posts('UserPromptSubmit')], ['running']],
  ['a tool event with a question', 'pi', [reports('blocked:kind=question'), 9, posts('PreToolUse'), 9], []],
  ['a prompt that its question overtook', 'pi', [reports('blocked'), 9, posts('UserPromptSubmit', 20)], []],
  ['a try that its failure overtook', 'pi', [reports('error'), 9, posts('UserPromptSubmit', 20)], []],
  ['a try after a failure', 'pi', [reports('error'), 9, posts('UserPromptSubmit')], ['running']],
  ['a tool event that was held up', 'pi', [reports('blocked'), 900, posts('PreToolUse', 910)], []],
  ['a tool event after the answer', 'pi', [reports('blocked'), 400, posts('PreToolUse')], ['running']],
  ['a turn that its report has ended', 'codex', [reports('done'), 60, posts('Stop'), 9], []],
  ['the end of another conversation', 'codex', [reports('working'), 900, posts('Stop'), 500], []],
  [
    'the end of a turn whose reply looks like work',
    'pi',
    [reports('working'), 200, prints('⠙ Building the shop\r\n'), 200, reports('done'), 900],
    ['completed'],
  ],
  [
    'the end of a turn that pi draws after it has told it',
    'pi',
    [
      reports('working'),
      9,
      drawsInPi('── ⠙ Working ───', ''),
      200,
      posts('Stop'),
      200,
      reports('done'),
      900,
      drawsInPi('Shall I go on?', '─────', ''),
      200,
    ],
    ['completed'],
  ],
  [
    'a copy of its frame in its input box',
    'pi',
    [reports('working'), 9, reports('done'), 200, drawsInPi('─────', '── ⠙ Working ──', ''), 900],
    [],
  ],
  [
    'the start of an earlier conversation whose reply looks like work',
    'pi',
    [reports('idle'), 200, posts('SessionStart'), 200, prints('⠙ Building the shop'), 900],
    [],
  ],
  [
    'work that looked like rest for a moment',
    'pi',
    [
      reports('working'),
      9,
      prints(PI_WORKS),
      900,
      (monitor) => monitor.calibrateIdle(),
      9,
      prints(PI_WORKS),
      900,
    ],
    ['running'],
  ],
  [
    'a command of its user',
    'pi',
    [reports('done'), 200, prints('⠙ Running... (escape to cancel)'), 900],
    ['running'],
  ],
  [
    'work of one that does not report, in front of another',
    'pi',
    [reports('done'), 200, reports('clear'), 200, prints('── ⠙ Working ──'), 900],
    ['running'],
  ],
  ['an unknown word', 'codex', [reports('idle'), 9, reports('resting'), 200], ['unknown']],
  ['a report without a word on the state', 'codex', [reports('done'), 9, reports('clear'), 200], []],

  ['a warning before the tool is ready', 'codex', [prints('WARNING: no ripgrep'), 3000], []],
  ['a question before the tool is ready', 'agy', [prints('Which theme?'), 3000], ['unknown']],

  ['a question', 'claude', [prints(MENU), 200], ['waiting_permission!']],
  ['a question that flickers', 'claude', [prints(MENU), 200, prints(CLEAR), 300, prints(MENU), 400], []],
  ['a tool event during a question', 'claude', [prints(MENU), 200, posts('PreToolUse'), 200], []],
  [
    'a question that stays after a key',
    'claude',
    [prints(MENU), 200, types('x'), 1700],
    ['waiting_permission!'],
  ],
  ['an answer that a busy tool has yet to take', 'claude', [prints(MENU), 200, types('1'), 1200], []],
  [
    'a key of the kitty protocol',
    'claude',
    [prints(MENU), 200, types('\x1b[13u'), 1700],
    ['waiting_permission!'],
  ],
  ['a moved mouse', 'claude', [prints(MENU), 200, types('\x1b[<35;4;7M\x1b[I'), 200], []],
  [
    'a request that comes after its answer',
    'claude',
    [prints(MENU), 200, types('1'), prints(CLEAR), reports('working'), 200, posts('PermissionRequest'), 300],
    [],
  ],
  [
    'a request that comes after its denial',
    'claude',
    [reports('working'), 200, reports('idle'), 600, posts('PermissionRequest'), 300],
    [],
  ],
  ['a request that no screen explains', 'claude', [posts('PermissionRequest'), 300], ['needs_attention!']],

  ['the end of a session', 'claude', [reports('idle'), 9, posts('SessionEnd'), 1600], ['agent_exited']],
  [
    'a session that follows another',
    'claude',
    [posts('SessionEnd'), 100, posts('SessionStart'), 2000],
    ['waiting_input'],
  ],
  [
    'a session that another follows late',
    'claude',
    [posts('SessionEnd', 0, { beginsAnother: true }), 5000, posts('SessionStart'), 9],
    ['waiting_input'],
  ],
  [
    'an exit',
    'claude',
    [posts('SessionEnd'), 9, prints(`\x1b]633;${EXIT}:130\x07`), 2000],
    ['agent_exited 130'],
  ],
  ['an exit with an error', 'claude', [prints(`\x1b]633;${EXIT}:2\x07`), 9], ['agent_exited 2!']],
  [
    'a last turn whose end is told after the exit',
    'codex',
    [reports('idle'), 9, prints(`\x1b]633;${EXIT}:0\x07`), 9, posts('Stop'), 2000],
    [],
  ],
  [
    'an agent that comes back',
    'claude',
    [prints(`\x1b]633;${EXIT}:\x07`), 9, reports('idle'), 9],
    ['starting'],
  ],

  [
    'a question that an ended agent has left on the screen',
    'claude',
    [
      prints(MENU),
      200,
      prints(`\x1b]633;${EXIT}:1\x07$ `),
      9,
      (monitor) => monitor.startAgent('claude'),
      prints('claude\r\n'),
      300,
    ],
    [],
  ],
  [
    'a question that is cut off in a smaller pane',
    'codex',
    [prints(MENU), 200, (monitor) => monitor.resize(20, 8), prints(`${CLEAR}$ npm test${OPTIONS}`), 200],
    [],
  ],

  ['a first prompt mark', 'shell', [prints('$ echo\r\n> '), 2600], ['running', 'waiting_input']],
  ['its own prompt', 'shell', [prints('ok\r\nada@desk:~/app$ '), 2600], ['running', 'waiting_input']],
  ["PowerShell's", 'shell', [prints('PS C:\\Program Files\\app> '), 2600], ['running', 'waiting_input']],
  ['the end of a page', 'shell', [prints('PS C:\\app> type a.html\r\n</html>'), 3000], ['running']],
  ['a command that works on', 'shell', [prints('ada@desk:~/app$ sleep 9\r\n'), 3000], ['running']],
  ['settled output', 'shell', [prints('building 45%'), 3000], ['running']],
  ['settled output', 'pi', [prints('building'), 3000], ['running', 'waiting_input']],
  ['a finished task', 'pi', [prints('✓ Done'), 3000], ['running', 'completed']],
  ['a finished command', 'shell', [prints('ok'), 9, prints('\x1b]133;D;0\x07'), 9], ['completed']],
  ['a notification', 'shell', [prints('ok'), 9, prints('\x1b]777;notify;Build;done\x07'), 9], ['completed']],
  ['a progress bar', 'shell', [prints('ok'), 9, prints('\x1b]9;4;1;50\x07'), 9], []],
  ['a bell', 'pi', [prints('ok'), 9, prints('\x07'), 9], ['waiting_input']],
  ['a submitted line', 'pi', [prints('ready'), 3000, types('go\r')], ['running']],
  ['moves of the cursor', 'pi', [prints('ready'), 3000, types('\x1b[A\x1bOB')], []],
];

// Must come before the monitor is built, because the status machine reads Date.now() as soon as it
// is constructed.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// The agent belongs in the title because names repeat: 'settled output' stands there for both
// shell and pi.
test.each(CASES)('%s (%s)', async (_, agentType, steps, expected) => {
  const changes: string[] = [];
  const monitor = new AgentOutputMonitor({
    agentType,
    exitMarker: EXIT,
    // Writes a change as status, exit code if there is one, and "!" if the user is to be notified,
    // as in 'agent_exited 2!'. A repeated announcement of the same status is recorded too.
    onStatusDetected: ({ status, exitCode }, notify) =>
      changes.push(`${status}${exitCode === undefined ? '' : ` ${exitCode}`}${notify ? '!' : ''}`),
  });
  // For [posts('Stop'), 700, reports('working'), 9] this is 2, so the final 9 still counts towards
  // the result.
  const lastAction = steps.findLastIndex((step) => typeof step !== 'number');
  for (const [index, step] of steps.entries()) {
    // Clears before the step runs, so changes it makes at once are kept. Rows without a final wait
    // depend on this.
    if (index === lastAction) changes.length = 0;
    // The async form also lets promises settle. After a Stop or SessionStart the machine evaluates
    // only once the terminal's flush has resolved.
    if (typeof step === 'number') await vi.advanceTimersByTimeAsync(step);
    else step(monitor, agentType);
  }
  // Comes before the comparison, so a failed expectation does not leave the monitor undisposed.
  monitor.dispose();
  // Order and number both count: an extra or repeated change fails the row, and an empty list
  // demands silence.
  expect(changes).toEqual(expected);
});
