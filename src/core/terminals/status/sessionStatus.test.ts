/*
 * Drives SessionStatus.take with chosen statuses and checks the session's fields and who was told
 * what. The autopilot, the capture and the window are small fakes, so the order of their calls can
 * be read from one list. Work counts from the session's sawWork flag, which the tests set by hand
 * where the story needs it.
 */
import { expect, test, vi } from 'vitest';
import type { PtyStatus } from '../../../shared/terminals/records';
import { LiveSessions } from '../session/ptySession';
import { noteOverprinting } from '../session/reattach';
import { ScriptedAgent } from '../testing/scriptedAgent';
import { SessionStatus } from './sessionStatus';

test('neither the line that launches pi nor what it prints before its first prompt is work', () => {
  const { session } = new ScriptedAgent(new LiveSessions(), 'a', 'pi');
  const heard: string[] = [];
  // push returns the new length, at least 1, so the comparison with 0 below is false and the
  // autopilot claims no request for review.
  const note = (who: string, what = '') => heard.push(`${who} ${what}`.trim());
  const statuses = new SessionStatus(
    { statusChanged: (_, { status }) => note('autopilot', status) < 0 },
    { cancel: () => {}, scheduleResultCapture: () => note('capture') },
    { emitStatus: (_id, _title, { status }) => note('window', status) },
  );
  // splice(0) hands over what was heard and empties the list, so each expectation sees only its
  // own changes.
  const take = (...changes: PtyStatus[]) => {
    for (const status of changes) statuses.take(session, { status, reason: '', snippet: '' }, false);
    return heard.splice(0);
  };

  // Set first to prove that 'starting' clears it; left at true, the next 'running' would count as
  // work.
  session.sawWork = true;
  take('starting');
  // The same change reaches the two differently: the autopilot hears 'starting', the window the
  // status as detected.
  expect(take('running')).toEqual(['autopilot starting', 'window running']);
  expect(session.dashboardRunningSince).toBeUndefined();
  expect(take('waiting_input')).not.toContain('capture');
  session.sawWork = true;
  expect(take('running')).toContain('autopilot running');
  expect(session.dashboardRunningSince).toBeDefined();
  expect(take('waiting_input')).toContain('capture');
});

const quietly = () =>
  new SessionStatus(
    { statusChanged: () => false },
    { cancel: () => {}, scheduleResultCapture: () => {} },
    { emitStatus: () => {} },
  );

test.each([
  [true, 'Done.'],
  [false, undefined],
])('where the tool runs a command of its own (%s) the last reply is %j', (runsOwnCommand, reply) => {
  const { session } = new ScriptedAgent(new LiveSessions(), 'a');
  session.toldReply = 'Done.';
  session.runsOwnCommand = runsOwnCommand;
  // 'running' is the step that may drop the reply; 'completed' leaves it as it is.
  for (const status of ['running', 'completed'] as const)
    quietly().take(session, { status, reason: '', snippet: '' }, false);
  expect(session.toldReply).toBe(reply);
});

test('Codex draws anew, once, what it has printed over its input line', () => {
  vi.useFakeTimers();
  const { session } = new ScriptedAgent(new LiveSessions(), 'a', 'codex');
  const resize = vi.spyOn(session.ptyProcess, 'resize');
  const statuses = quietly();
  const take = (status: PtyStatus) => statuses.take(session, { status, reason: '', snippet: '' }, false);
  noteOverprinting(session, 'state db backfill is running at ~/.codex; waiting up to 30s');
  take('running');
  expect(resize).not.toHaveBeenCalled();
  // Two settled statuses follow, but the first clears the note of overprinting, so the second
  // finds nothing to redraw.
  take('waiting_input');
  take('waiting_input');
  vi.runAllTimers();
  // The fake terminal is 100 by 30, so the one resize asks for one more column. The timers have
  // run out before, so a late second call would show up too.
  expect(resize.mock.calls).toEqual([[101, 30]]);
  vi.restoreAllMocks();
  vi.useRealTimers();
});
