/*
 * Draws the parts of a goal run that several views can share: its status tag, the reason it waits,
 * its duration and a stop button. Status and finished durations come straight from the `run` prop,
 * while a running duration also follows a shared clock atom. The stop button goes through
 * `handleStopGoal` and reads the same atom that serves as its lock.
 */
import { atom, useAtomValue } from 'jotai';
import { TriangleAlert } from 'lucide-react';
import type { GoalRun, GoalStatus } from '../../../shared/autopilot/goalRuns';
import { say, t } from '../../../shared/language';
import { Button, Message, StatusGlyph, Tag } from '../../../ui';
import { factsOf, type WordFacts } from '../marks';
import { useAutopilot } from '../state/context';
import { formatDuration } from '../times';
import { handleStopGoal, stoppingIdAtom } from './actions';

export type RunProps = { run: GoalRun };

const STATUSES: Record<GoalStatus, WordFacts> = {
  running: { labelKey: 'autopilot.runStatus.running', tone: 'run', icon: <StatusGlyph status="running" /> },
  completed: {
    labelKey: 'autopilot.runStatus.completed',
    tone: 'ok',
    icon: <StatusGlyph status="completed" />,
  },
  stopped: { labelKey: 'autopilot.runStatus.stopped', tone: 'idle', icon: <StatusGlyph status="exited" /> },
  blocked: { labelKey: 'autopilot.runStatus.blocked', tone: 'ask', icon: <TriangleAlert /> },
  limit_reached: { labelKey: 'autopilot.runStatus.limitReached', tone: 'ask', icon: <TriangleAlert /> },
};

export function RunStatus({ run }: RunProps) {
  const { name, tone, icon } = factsOf(STATUSES, run.status);
  return (
    <Tag tone={tone} icon={icon}>
      {name}
    </Tag>
  );
}

/** Why a running goal waits; nothing while its model answers. */
export function ReviewerFailure({ run: { status, statusReason: reason } }: RunProps) {
  if (status !== 'running' || !reason) return null;
  return <Message tone="ask">{say('The Autopilot waits for its model: {reason}', { reason })}</Message>;
}

export function RunDuration({ run }: RunProps) {
  return run.status === 'running' ? <LiveDuration run={run} /> : formatDuration(run.totalDurationMs);
}

/** Ticks only while a running goal's time is on the screen. */
const nowTickAtom = atom(0);
// Jotai calls this for the first subscriber and the cleanup after the last has gone, so any number
// of live durations share one timer.
nowTickAtom.onMount = (set) => {
  set(Date.now());
  const timer = setInterval(() => set(Date.now()), 1000);
  return () => clearInterval(timer);
};

function LiveDuration({ run }: RunProps) {
  // Until the clock is mounted it may read 0, which makes the difference negative, and an
  // unreadable `startedAt` gives NaN; in both cases the recorded total is shown. With a total of
  // 60000 ms and a start 65 s ago, 65000 wins and reads "01:05".
  const sinceStart = useAtomValue(nowTickAtom) - Date.parse(run.startedAt);
  return formatDuration(Math.max(run.totalDurationMs, sinceStart || 0));
}

export function StopButton({ run, testId }: RunProps & { testId?: string }) {
  const window = useAutopilot();
  // Only the button of the run being stopped is disabled; a click on another one meanwhile is
  // ignored by `handleStopGoal`.
  const isStopping = useAtomValue(stoppingIdAtom) === run.id;
  return (
    <Button
      look="danger"
      size="small"
      data-testid={testId}
      disabled={isStopping}
      onClick={() => handleStopGoal(window, run.id)}
    >
      {t('autopilot.stopGoal')}
    </Button>
  );
}
