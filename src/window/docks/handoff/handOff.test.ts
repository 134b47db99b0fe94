/*
 * Drives `handOff` through a test window in which focus and the running program change while the
 * line is still being written. `send` sets up the sessions, starts the hand-off, lets the timers
 * run out and collects three results: the answer, what was typed and what the status line said.
 * The tests vary the session's facts, the programs that run, the target and what else is known of
 * the terminal's program.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentType, TerminalProgram } from '../../../shared/terminals/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import { activeSessionIdAtom, sessionsAtom } from '../../state/cells';
import { projectsAtom } from '../../state/projects/projects';
import { project, session, testWindow } from '../../state/testWindow';
import { handOff } from './handOff';
import { catLine, code, debugContextPath } from './promptText';

// `send` runs all timers out, which needs fake ones. `void` drops the returned value, since vitest
// would take a function returned by this hook as its cleanup.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** `runs` is what the core says at the click, and after the work that takes its time. */
async function send(
  facts: Partial<WorkspaceSession> | undefined,
  runs: AgentType[],
  targetId = 'app',
  program: Partial<TerminalProgram> = {},
) {
  // Read anew at each question, so the change inside the callback shows in later answers. With a
  // single entry in `runs`, first and last are the same and nothing changes.
  let now = runs[0];
  const { window, called } = testWindow({ core: { getTerminalProgram: () => ({ ...program, runs: now }) } });
  window.store.set(projectsAtom, [project('p')]);
  const sessions = [session('other', 'p'), session('used', 'p', { agentType: 'claude', ...facts })];
  window.store.set(sessionsAtom, facts ? sessions : []);
  window.store.set(activeSessionIdAtom, 'used');
  const announce = vi.fn();
  const done = handOff(window, announce, ({ isShell, pathOf }) => {
    window.store.set(activeSessionIdAtom, 'other');
    now = runs.at(-1);
    const line = isShell
      ? catLine(pathOf(debugContextPath(targetId)))
      : `Fix ${code('a`$(touch x)`\r\u0003 b')}`;
    return { line, said: 'Sent' };
  });
  // Comes before `done` is awaited, as fake time does not move by itself and a timer inside the
  // hand-off would never end.
  await vi.runAllTimersAsync();
  return { sent: await done, typed: called('writePty'), said: announce.mock.calls };
}

// The focus moves to `other` during the writing, yet both writes go to `used`. The backquotes in
// the value become apostrophes, and the run of carriage return, control character and space
// becomes one space. Enter is a write of its own.
test('one clean line goes to the terminal that was focused at the click', async () => {
  expect(await send({}, ['claude'])).toEqual({
    sent: true,
    typed: [
      ['used', "Fix `a'$(touch x)' b`"],
      ['used', '\r'],
    ],
    said: [['Sent', 'ok']],
  });
});

// `$(id)` has characters outside the set that `catLine` leaves bare, so the whole path is quoted
// and the shell runs no part of it.
test('the shell that an agent has left is shown the file, whatever the target is called', async () => {
  const { typed, said } = await send({}, ['shell'], '$(id)');
  expect(typed[0]?.[1]).toBe("cat '.agents/runtime/targets/$(id)/debug-context.json'");
  expect(said).toEqual([[expect.stringContaining('No agent runs in used')]]);
});

test('a shell that has moved is shown the file in full, and one that a pager holds gets nothing', async () => {
  const moved = await send({}, ['shell'], 'app', { folder: '/work/p/src' });
  expect(moved.typed[0]?.[1]).toBe('cat /work/p/.agents/runtime/targets/app/debug-context.json');
  const { typed, said } = await send({}, ['shell'], 'app', { isBusy: true });
  expect([typed, said]).toEqual([[], [[expect.stringContaining('nothing was typed'), 'err']]]);
});

// In the last row the agent still runs when the terminal is chosen and is gone before the line
// would be typed.
test.each<[string, Partial<WorkspaceSession> | undefined, AgentType[]]>([
  ['there is no terminal', undefined, ['claude']],
  ['the terminal has exited', { lastStatus: 'exited' }, ['claude']],
  ['the agent ends meanwhile', {}, ['claude', 'shell']],
])('when %s, nothing is typed and that is said', async (_, facts, runs) => {
  const said = [[expect.stringMatching(/^(Nothing was typed|Not submitted): /), 'err']];
  expect(await send(facts, runs)).toEqual({ sent: false, typed: [], said });
});
