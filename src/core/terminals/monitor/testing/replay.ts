import { vi } from 'vitest';
import type { PtyStatus } from '../../../../shared/terminals/records';
import { AgentOutputMonitor } from '../agentMonitor';
import type { DetectedStatus } from '../detectedStatus';
import { OSC_7501_REPLY } from '../signals/osc7501';
import type { RecordedEvent, Recording } from './recording';

const EXIT_MARKER = 'pane-exit-6f1d2c3b-0000-4000-8000-000000000001';

export interface SeenStatus extends DetectedStatus {
  /** Milliseconds since the start of the recording. */
  at: number;
  notify: boolean;
}

export interface ReplayOptions {
  /** Called at the recorded moment of each event, after the monitor has seen it. */
  onMoment?: (monitor: AgentOutputMonitor, at: number) => void;
  /** As if the tool had not learnt that its reports are understood. */
  withoutReports?: boolean;
  /** As if a busy machine had made the tool react so much later to every key. */
  keysEarlierMs?: number;
}

/** Replays a recording through a monitor with its real timing, in fake time. */
export async function replay(recording: Recording, options: ReplayOptions = {}): Promise<SeenStatus[]> {
  vi.useFakeTimers();
  const start = Date.now();
  const seen: SeenStatus[] = [{ at: 0, status: 'starting', reason: '', snippet: '', notify: false }];
  const { agentType, cols, rows } = recording;
  const events = withEarlierKeys(recording.events, options.keysEarlierMs);
  const monitor = new AgentOutputMonitor({
    agentType,
    cols,
    rows,
    exitMarker: EXIT_MARKER,
    onStatusDetected: (change, notify) => seen.push({ ...change, notify, at: Date.now() - start }),
  });
  for (const event of events) {
    await vi.advanceTimersByTimeAsync(Math.max(0, event.at - (Date.now() - start)));
    if (event.kind === 'output' && options.withoutReports) monitor.onData(event.data.replace(REPORTS, ''));
    else feed(monitor, event);
    options.onMoment?.(monitor, event.at);
  }
  await vi.advanceTimersByTimeAsync(1000);
  monitor.dispose();
  vi.useRealTimers();
  return seen;
}

function withEarlierKeys(events: readonly RecordedEvent[], byMs = 0): RecordedEvent[] {
  const moved = events.map((event) => (event.kind === 'input' ? { ...event, at: event.at - byMs } : event));
  return moved.sort((a, b) => a.at - b.at);
}

const REPORTS = /\x1b\]7501;[^\x07\x1b]*(?:\x07|\x1b\\)/g;

function feed(monitor: AgentOutputMonitor, event: RecordedEvent): void {
  if (event.kind === 'output') monitor.onData(event.data);
  else if (event.kind === 'input' && event.data !== OSC_7501_REPLY) monitor.onUserInput(event.data);
  else if (event.kind === 'resize') monitor.resize(event.cols, event.rows);
  else if (event.kind === 'hook') monitor.onHookEvent({ ...event.hook, at: Date.now() });
  else if (event.kind === 'processExit') monitor.markExited(1);
}

export interface Deviation {
  truth: PtyStatus;
  seen: PtyStatus;
  from: number;
  until: number;
}

/** What else may be said: a tool that reads its first prompt tells early that it is idle or works. */
const ACCEPTED: Partial<Record<PtyStatus, readonly PtyStatus[]>> = {
  starting: ['waiting_input', 'running'],
  waiting_permission: ['needs_attention'],
  waiting_input: ['completed'],
  completed: ['waiting_input'],
  needs_attention: ['waiting_input'],
  exited: ['agent_exited'],
};

/** Every stretch of time in which the monitor said something else than the truth. */
export function findDeviations(recording: Recording, seen: readonly SeenStatus[]): Deviation[] {
  const truths = recording.events.filter((event) => event.kind === 'truth');
  const end = recording.events.at(-1)?.at ?? 0;
  return truths.flatMap((truth, index) => {
    const until = truths[index + 1]?.at ?? end;
    const accepted = [truth.state, ...(ACCEPTED[truth.state] ?? [])];
    return seen.flatMap((change, position) => {
      const from = Math.max(truth.at, change.at);
      const to = Math.min(until, seen[position + 1]?.at ?? end);
      const isWrong = to > from && !accepted.includes(change.status);
      return isWrong ? [{ truth: truth.state, seen: change.status, from, until: to }] : [];
    });
  });
}
