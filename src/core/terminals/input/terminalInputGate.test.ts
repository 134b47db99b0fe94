/*
 * Feeds chunks of terminal input to a `TerminalInputGate` and checks what it makes of them: drafts
 * and submitted lines, answers of the terminal itself, and chunks that wait during an agent send.
 * A new gate under fake timers stands before each test, because the gate measures the age of a
 * draft with `Date.now()`. The gate remembers whether a draft is active but not its text, so
 * `type` hands the text of one verdict to the next call.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { formatTerminalPaste, PASTE_END, PASTE_START } from '../../../shared/terminals/paste';
import { TerminalInputGate } from './terminalInputGate';
import { isTerminalReport } from './terminalReport';

let gate: TerminalInputGate;
beforeEach(() => {
  vi.useFakeTimers();
  gate = new TerminalInputGate();
});
afterEach(() => vi.useRealTimers());

/** Feeds the chunks one after the other, as the session does, and answers the last verdict. */
function type(...chunks: string[]) {
  let draftText = '';
  // An empty chunk presses no key, so this only gives a verdict to a call without chunks. The text
  // starts empty on each call of `type`, even when the gate still has an active draft.
  let verdict = gate.classifyAndTrackHumanInput('', { permissionShowing: false, draftText });
  for (const chunk of chunks) {
    verdict = gate.classifyAndTrackHumanInput(chunk, { permissionShowing: false, draftText });
    draftText = verdict.draftText;
  }
  return verdict;
}

describe('what the user typed', () => {
  // In the cut paste, the first chunk adds `a` and keeps `\x1b[2` as a cut marker. The second is
  // read as `\x1b[201~b\r`, which ends the paste, adds `b` and submits `ab`. In `rm\x03ls\r`, the
  // later Enter sets `clearedByControl` back to false.
  test.each([
    { name: 'a submitted line', keys: ['ls\r'], submissions: ['ls'], draft: '' },
    { name: 'a cancelled line', keys: ['rm\x03'], submissions: [], draft: '', clearedByControl: true },
    { name: 'a new line after a cancelled one', keys: ['rm\x03ls\r'], submissions: ['ls'], draft: '' },
    { name: 'Ctrl+W', keys: ['one two  \x17'], draft: 'one ' },
    { name: 'Alt+Backspace', keys: ['one two  \x1b\x7f'], draft: 'one ' },
    { name: 'Backspace after an emoji', keys: ['a😀\x7f'], draft: 'a' },
    { name: 'a paste with line breaks', keys: [`${PASTE_START}a\rb${PASTE_END}`], draft: 'a\rb' },
    {
      name: 'a paste cut within its end',
      keys: [`${PASTE_START}a\x1b[2`, '01~b\r'],
      submissions: ['ab'],
      draft: '',
    },
    {
      name: 'Ctrl+U in a pasted text',
      keys: [`${PASTE_START}a\nb${PASTE_END}\x15`],
      draft: 'a\n',
      lineCleared: true,
    },
    { name: 'cursor keys in a draft', keys: ['ls', '\x1b[A\x1bOB'], draft: 'ls' },
    { name: 'Alt+] before more typing', keys: ['\x1b]', 'ls'], draft: 'ls' },
    { name: 'Alt+Shift+P before more typing', keys: ['\x1bP', 'ls'], draft: 'ls' },
    { name: 'kitty: Enter', keys: ['ls\x1b[13u'], submissions: ['ls'], draft: '' },
    { name: 'kitty: Shift+Enter', keys: ['a\x1b[13;2ub'], draft: 'a\nb' },
    { name: 'kitty: Ctrl+C', keys: ['a\x1b[99;5u'], draft: '', clearedByControl: true },
    {
      name: 'kitty: pressed, repeated, released',
      keys: ['\x1b[97;1:1u\x1b[97;1:2u\x1b[97;1:3u'],
      draft: 'aa',
    },
  ])('$name', ({ keys, submissions = [], draft, clearedByControl = false, lineCleared = false }) => {
    // This holds for these rows: Enter and Ctrl+C empty the text and lower the flag together, and
    // the other rows leave some text.
    const endsWithDraft = draft !== '';
    const expected = { submissions, draftText: draft, clearedByControl, lineCleared, endsWithDraft };
    expect(type(...keys)).toEqual({ ...expected, isTerminalReplyOnly: false });
  });

  test('keys that answer a prompt write no draft', () => {
    // While a prompt shows, the line starts empty instead of with `old`, and typed letters are
    // dropped, so Enter submits an empty text.
    const verdict = gate.classifyAndTrackHumanInput('yes\r', { permissionShowing: true, draftText: 'old' });
    expect(verdict).toMatchObject({ submissions: [''], draftText: '', endsWithDraft: false });
  });

  test('a draft counts as abandoned after a minute without a key', () => {
    type('half a sent');
    vi.advanceTimersByTime(59_999);
    expect(gate.hasActiveDraft()).toBe(true);
    // The limit is 60,000 ms and counts as reached at exactly that age.
    vi.advanceTimersByTime(1);
    expect([gate.isDraftExpired(), gate.hasActiveDraft()]).toEqual([true, false]);
  });
});

describe('what the terminal answers by itself', () => {
  // The colour answer opens a skip that lasts over chunks. The second chunk ends in a lone Escape,
  // which is kept and joined with the backslash of the third to complete the end marker.
  test.each([
    ['cursor position', ['\x1b[12;40R']],
    ['focus and mouse', ['\x1b[I\x1b[<0;3;4M\x1b[<0;3;4m']],
    ['keyboard flags and version', ['\x1b[?7u\x1b[>0;1q']],
    ['a colour, cut in two', ['\x1b]11;rgb:1e1e/', '1e1e/2e2e\x1b', '\\']],
    ['a key release', ['\x1b[13;1:3u']],
  ])('%s is no key and leaves the draft alone', (_name, chunks) => {
    type('ls');
    for (const chunk of chunks) {
      const verdict = gate.classifyAndTrackHumanInput(chunk, { permissionShowing: false, draftText: 'ls' });
      expect(verdict).toMatchObject({ isTerminalReplyOnly: true, draftText: 'ls', endsWithDraft: true });
    }
    expect(type('x')).toMatchObject({ isTerminalReplyOnly: false, draftText: 'x' });
  });

  test('whole chunks of reports are recognised without a gate', () => {
    // One letter after the reports spoils the match, and an empty chunk holds no report at all.
    const chunks = ['\x1b[3;4R\x1b[I', '\x1b[3;4R\x1b[Ia', ''];
    expect(chunks.map(isTerminalReport)).toEqual([true, false, false]);
  });
});

describe('while the Autopilot types', () => {
  test('keys wait, in order and within limits; a paste waits whole', () => {
    const paste = `${PASTE_START}${'p'.repeat(50_000)}${PASTE_END}`;
    expect(gate.holdIfBusy('a')).toBe(false);
    gate.beginAgentSend();
    // After `a`, 16,384 more units would make 16,385, so that chunk is dropped, though the answer
    // is still true. The paste counts as length 0, and `c` still fits.
    for (const chunk of ['a', 'b'.repeat(16_384), paste, 'c']) expect(gate.holdIfBusy(chunk)).toBe(true);
    expect(gate.endAgentSend()).toEqual(['a', paste, 'c']);
    expect(gate.holdIfBusy('d')).toBe(false);
  });

  test('no more than 64 chunks wait', () => {
    gate.beginAgentSend();
    for (let i = 0; i < 70; i++) gate.holdIfBusy(String(i));
    expect(gate.endAgentSend()).toHaveLength(64);
  });
});

test('no text can end its own paste', () => {
  // Taking out the inner marker only once would join `\x1b[2` and `01~` into a new one.
  expect(formatTerminalPaste('a\x1b[2\x1b[201~01~b', true)).toBe(`${PASTE_START}ab${PASTE_END}`);
});
