import { expect, test } from 'vitest';
import type { PtyStatus } from '../../../shared/terminals/records';
import { LiveSessions } from '../session/ptySession';
import { ScriptedAgent } from '../testing/scriptedAgent';
import { SessionStatus } from './sessionStatus';

test('what pi prints before its first prompt is no work', () => {
  const { session } = new ScriptedAgent(new LiveSessions(), 'a', 'pi');
  const heard: string[] = [];
  const note = (who: string, what = '') => heard.push(`${who} ${what}`.trim());
  const statuses = new SessionStatus(
    { statusChanged: (_, { status }) => note('autopilot', status) < 0 },
    { cancel: () => {}, scheduleResultCapture: () => note('capture') },
    { emitStatus: (_id, _title, { status }) => note('window', status) },
  );
  const take = (...changes: PtyStatus[]) => {
    for (const status of changes) statuses.take(session, { status, reason: '', snippet: '' }, false);
    return heard.splice(0);
  };

  expect(take('running')).toEqual(['autopilot starting', 'window running']);
  expect(session.dashboardRunningSince).toBeUndefined();
  expect(take('waiting_input')).not.toContain('capture');
  session.sawWork = true;
  expect(take('running')).toContain('autopilot running');
  expect(session.dashboardRunningSince).toBeDefined();
  expect(take('waiting_input')).toContain('capture');
});
