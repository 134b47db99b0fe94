/*
 * Tests how a text gets into an agent's input box and is submitted, called off or cleared away.
 * The `Tool` plays the agent: what the adapter writes changes its box, and each change is drawn as
 * a screen that the real session monitor reads. So the code under test sees only what a terminal
 * would show. Time is faked, and a test steps in through `onTyped`, at the moment between the text
 * and its Enter.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PASTE_END, PASTE_START } from '../../../shared/terminals/paste';
import { AutopilotSession } from '../../terminals/autopilot/autopilotSession';
import { LiveSessions } from '../../terminals/session/ptySession';
import { ScriptedAgent } from '../../terminals/testing/scriptedAgent';
import { SessionSteeringState } from '../state/steeringState';
import { type SubmitOptions, submitText } from './submit';

const RULE = '─'.repeat(40);
/**
 * 251 characters, so seven rows of 38. The box shows the last three under "↑ 4 more", and the text
 * can never be read from the screen as a whole.
 */
const LONG = 'Add a discount to the cart. '.repeat(9).trim();

/** A tool whose input box scrolls at three rows, and whose Ctrl-U clears one row. */
class Tool {
  readonly session = new ScriptedAgent(new LiveSessions(), 'a').session;
  readonly s = new SessionSteeringState();
  readonly written: string[] = [];
  readonly submitted: string[] = [];
  box = '';
  ignoresKeys = false;
  /** Its last turn has ended in an error. */
  hasFailed = false;
  private asks = false;

  readonly adapter = new AutopilotSession(this.session, {
    isLive: () => true,
    writeInternal: (_, data) => this.read(data),
    // Keys held back while the Autopilot was sending go to `written` but not into the box, so
    // their place among the writes can be checked.
    flushHeldHumanInput: ({ inputGate }) => this.written.push(...inputGate.endAgentSend()),
    draftKept: () => {},
    alertUser: () => {},
  });

  async submit(text: string, options: Partial<SubmitOptions> = {}): Promise<string> {
    // Lets what was drawn before settle on the fake clock.
    await vi.advanceTimersByTimeAsync(2000);
    const submission = submitText(this.adapter, this.s, text, { mayGoOn: () => true, ...options });
    // The submission waits on timers that move only here; awaiting it first would hang.
    await vi.advanceTimersByTimeAsync(5000);
    return (await submission).outcome;
  }

  /**
   * Without an argument it redraws whatever was shown last, so a write during a question keeps the
   * question on the screen.
   */
  show(asks = this.asks): void {
    this.asks = asks;
    const [first = '', ...rest] = this.rows().slice(-3);
    const top = this.rows().length > 3 ? `─── ↑ ${this.rows().length - 3} more ───` : RULE;
    const screen = asks
      ? [RULE, ' sudo ls', ' Do you want to proceed?', ' ❯ 1. Yes', '   2. No']
      : [
          `${this.box ? '∷' : '●'} API Error: 400`,
          top,
          `❯ ${first}`,
          ...rest.map((row) => `  ${row}`),
          RULE,
          '  ? for shortcuts',
        ];
    const rests = this.hasFailed ? 'error' : 'idle';
    const report = `\x1b]7501;state=${asks ? 'blocked:kind=permission' : rests}:app=claude-code\x07`;
    // Turns bracketed paste on, goes to the top left and erases the screen before drawing, so
    // nothing of the last picture remains.
    this.session.monitor.onData(`${report}\x1b[?2004h\x1b[H\x1b[2J${screen.join('\r\n')}`);
  }

  private rows(): string[] {
    // An empty box matches nothing and has no rows.
    return this.box.match(/.{1,38}/g) ?? [];
  }

  private read(data: string): void {
    // Noted even when the tool ignores its keys, so that a test can see vain attempts.
    this.written.push(data);
    if (this.ignoresKeys) return;
    // Enter records the box and leaves its content. Ctrl-U takes the last row, so seven are needed
    // for `LONG`; a run of deletes takes as many characters as it has bytes.
    if (data === '\r') this.submitted.push(this.box);
    else if (data === '\x15') this.box = this.rows().slice(0, -1).join('');
    else if (data.startsWith('\x7f')) this.box = this.box.slice(0, -data.length);
    else this.box += data.replace(PASTE_START, '').replace(PASTE_END, '');
    this.show();
  }
}

let tool: Tool;
beforeEach(() => {
  // Comes before the `Tool`, so that timers set while it is built are fake as well.
  vi.useFakeTimers();
  tool = new Tool();
  tool.show();
});
afterEach(() => {
  tool.session.monitor.dispose();
  vi.useRealTimers();
});

// A file mention gets a space behind it, a lone digit goes in without paste marks, and a long text
// is pasted whole. The exact list of writes also proves that there is just one Enter.
test.each([
  ['read @README.md', `${PASTE_START}read @README.md ${PASTE_END}`],
  ['1', '1'],
  [LONG, PASTE_START + LONG + PASTE_END],
])('%j is typed so that one Enter submits it', async (text, written) => {
  expect(await tool.submit(text, { mustShow: true })).toBe('sent');
  expect(tool.written).toEqual([written, '\r']);
});

test.each(['y', '好'])('%j is submitted, too, when the last turn has ended in an error', async (letter) => {
  tool.hasFailed = true;
  tool.show();
  await vi.advanceTimersByTimeAsync(1000);
  expect(tool.adapter.rawStatus()).toBe('needs_attention');
  expect(await tool.submit(letter, { mustShow: true })).toBe('sent');
  expect(tool.submitted).toEqual([letter]);
});

test('a text that is called off is gone before the keys arrive that the user has pressed meanwhile', async () => {
  // Plays a user who presses x while the Autopilot is sending; the gate holds the key until the
  // sending ends.
  const onTyped = () => void tool.session.inputGate.holdIfBusy('x');
  expect(await tool.submit(LONG, { mayGoOn: () => false, onTyped })).toBe('calledOff');
  expect([tool.box, tool.submitted, tool.written.at(-1)]).toEqual(['', [], 'x']);
});

// "first" stays in the box behind the question and cannot be removed there. If it were not cleared
// once the question has gone, "firstsecond" would be submitted.
test('a question gets neither text nor Enter, and the text hidden under it goes before the next one', async () => {
  expect(await tool.submit('first', { onTyped: () => tool.show(true) })).toBe('calledOff');
  expect([await tool.submit('no'), tool.adapter.type('\r')]).toEqual(['notTyped', false]);
  // Only "first" itself: no Enter, no clearing key and nothing of "no" went to the question.
  expect(tool.written).toHaveLength(1);
  tool.show(false);
  expect(await tool.submit('second')).toBe('sent');
  expect(tool.submitted).toEqual(['second']);
});

test("the agent's settings get no text", async () => {
  tool.session.monitor.onData(`\x1b[H\x1b[2J${'▔'.repeat(40)}\r\n   Settings  Status   Config`);
  expect([await tool.submit('permission mode'), tool.written]).toEqual(['notTyped', []]);
});

test('of two texts that wait for an old one to go, only one is typed', async () => {
  await tool.submit('Lost');
  // Emptied in place, so that only what follows is counted.
  tool.submitted.length = 0;
  tool.box = 'Lost';
  tool.show();
  tool.adapter.clearPendingSubmit();
  await vi.advanceTimersByTimeAsync(2000);
  // Neither is awaited, so both find "Lost" in the box and wait for its removal at the same time.
  for (const text of ['One', 'Two']) void submitText(tool.adapter, tool.s, text, { mayGoOn: () => true });
  await vi.advanceTimersByTimeAsync(5000);
  expect(tool.submitted).toEqual(['One']);
});

test('nothing is added to a text that cannot be removed', async () => {
  const onTyped = () => {
    // From here on the clearing keys have no effect, and "first" stays where it is.
    tool.ignoresKeys = true;
  };
  await tool.submit('first', { mayGoOn: () => false, onTyped });
  expect(await tool.submit('second')).toBe('notCleared');
  // An Enter would submit the leftover, and "second" would be joined to it; neither may be
  // written.
  expect(tool.written.join('')).not.toMatch(/second|\r/);
});

test('what the user has touched is neither submitted nor erased', async () => {
  // The raised revision stands for a user's key in the box. The single write shows that no Enter
  // and no clearing key followed.
  expect(await tool.submit('first', { onTyped: () => void tool.session.inputRevision++ })).toBe('calledOff');
  expect(tool.written).toHaveLength(1);
});
