/*
 * Feeds parsed strokes to a ChordDispatcher under fake timers and checks what it consumes, runs
 * and shows. Command ids and status texts go into one log, so the tests also see their order; null
 * in it means that the status was cleared. Each test begins with a fresh dispatcher in which a
 * chord of three strokes runs autopilot.toggle and the other commands keep their default keys.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resolveKeybindings } from './bindings';
import { ChordDispatcher } from './chordDispatcher';
import { parseKeyStroke } from './strokes';

let log: (string | null)[];
let dispatcher: ChordDispatcher;

beforeEach(() => {
  vi.useFakeTimers();
  log = [];
  dispatcher = new ChordDispatcher({
    isMac: false,
    onExecute: (commandId) => log.push(commandId),
    onStatusChange: (text) => log.push(text),
  });
  dispatcher.setBindings(resolveKeybindings({ 'autopilot.toggle': 'ctrl+k ctrl+o ctrl+p' }, false));
  // Setting the bindings resets the pending chord, which reports a null status; that entry must
  // not show up in the tests.
  log = [];
});
afterEach(() => vi.useRealTimers());

function press(text: string, isTextInput = false): boolean {
  const stroke = parseKeyStroke(text, false);
  if (!stroke) throw new Error(`${text} is no stroke`);
  return dispatcher.handleStroke(stroke, { isTextInput }).consumed;
}

const waiting = (keys: string) => `(${keys}) was pressed. Waiting for second key of chord...`;

it('runs a chord, each stroke of which may take its time', () => {
  expect(press('ctrl+k')).toBe(true);
  // Each stroke starts the wait of 1500 ms anew, so the chord survives 2998 ms in total.
  vi.advanceTimersByTime(1499);
  press('ctrl+o');
  vi.advanceTimersByTime(1499);
  press('ctrl+p');
  // The null comes before the id because the chord is reset before its command runs.
  expect(log).toEqual([waiting('Ctrl+K'), waiting('Ctrl+K Ctrl+O'), null, 'autopilot.toggle']);
});

it('drops a chord that is not continued in time, or ended with Escape', () => {
  press('ctrl+k');
  vi.advanceTimersByTime(1500);
  expect(press('ctrl+s')).toBe(false);
  press('ctrl+k');
  expect(press('escape')).toBe(true);
  expect(press('escape')).toBe(false);
  expect(log).toEqual([waiting('Ctrl+K'), null, waiting('Ctrl+K'), null]);
});

it('swallows the stroke that breaks a chord and says so for a while', () => {
  press('ctrl+k');
  // Text fields keep typed keys only while no chord is pending, so this "x" is swallowed; the next
  // one passes.
  expect(press('x', true)).toBe(true);
  expect(press('x')).toBe(false);
  vi.advanceTimersByTime(1199);
  expect(log).toEqual([waiting('Ctrl+K'), '(Ctrl+K, X) is not a bound command.']);
  vi.advanceTimersByTime(1);
  expect(log.at(-1)).toBeNull();
});

// "s" and "ctrl+v" are bound below, yet the field keeps them; "shift+f5" passes because nothing is
// bound to it.
it.each([
  ['s', false],
  ['shift+home', false],
  ['ctrl+v', false],
  ['ctrl+b', true],
  ['f2', true],
  ['shift+f5', false],
])('in a text field, %s is taken: %s', (key, taken) => {
  dispatcher.setBindings(
    resolveKeybindings({ 'autopilot.toggle': 's', 'agent.copyLastReply': 'ctrl+v' }, false),
  );
  expect(press(key, true)).toBe(taken);
});

it('lets every key pass while suspended', () => {
  press('ctrl+k');
  dispatcher.setSuspended(true);
  // Suspending drops the begun chord, hence the null; "ctrl+s" no longer completes it.
  expect([press('ctrl+s'), press('ctrl+b'), log.at(-1)]).toEqual([false, false, null]);
  dispatcher.setSuspended(false);
  expect(press('ctrl+b')).toBe(true);
});
