import { vi } from 'vitest';
import type { PtyStatus } from '../../../../shared/terminals/records';
import { AgentOutputMonitor } from '../agentMonitor';
import type { DetectedStatus } from '../detectedStatus';
import { OSC_7501_REPLY } from '../osc7501';
import type { Recording } from './recording';

const EXIT_MARKER = 'pane-exit-6f1d2c3b-0000-4000-8000-000000000001';

export interface SeenStatus extends DetectedStatus {
  /** Milliseconds since the start of the recording. */
  at: number;
  notify: boolean;
}

export interface ReplayOptions {
  /** Called at the recorded moment of each event, after the monitor has seen it. */
  onMoment?: (monitor: AgentOutputMonitor, at: number) => void;
  /** What the tool is said not to have sent, to see what the screen alone gives. */
  without?: 'hooks' | 'reports';
}

/** Replays a recording through a monitor with its real timing, in fake time. */
export async function replay(recording: Recording, options: ReplayOptions = {}): Promise<SeenStatus[]> {
  vi.useFakeTimers();
  const start = Date.now();
  const seen: SeenStatus[] = [{ at: 0, status: 'starting', reason: '', snippet: '', notify: false }];
  const { agentType, cols, rows } = recording;
  const monitor = new AgentOutputMonitor({
    agentType,
    cols,
    rows,
    exitMarker: EXIT_MARKER,
    onStatusDetected: (change, notify) => seen.push({ ...change, notify, at: Date.now() - start }),
  });
  const reportsExit = recording.events.some(
    (event) => event.kind === 'output' && event.data.includes(EXIT_MARKER),
  );
  try {
    for (const event of recording.events) {
      await vi.advanceTimersByTimeAsync(Math.max(0, event.at - (Date.now() - start)));
      if (event.kind === 'output')
        monitor.onData(options.without === 'reports' ? dropReports(event.data) : event.data);
      else if (event.kind === 'input' && event.data !== OSC_7501_REPLY) monitor.onUserInput(event.data);
      else if (event.kind === 'resize') monitor.resize(event.cols, event.rows);
      else if (event.kind === 'hook' && options.without !== 'hooks')
        monitor.onHookEvent({ ...event.hook, at: Date.now() });
      // A shell that ends together with the tool reports nothing; its process ends.
      else if (event.kind === 'truth' && event.state === 'exited' && !reportsExit) monitor.markExited(1);
      options.onMoment?.(monitor, event.at);
    }
    await vi.advanceTimersByTimeAsync(1000);
    return seen;
  } finally {
    monitor.dispose();
    vi.useRealTimers();
  }
}

function dropReports(data: string): string {
  return data.replace(/\x1b\]7501;[^\x07\x1b]*(?:\x07|\x1b\\)/g, '');
}

export interface Deviation {
  truth: PtyStatus;
  seen: PtyStatus;
  from: number;
  until: number;
}

const ACCEPTED: Partial<Record<PtyStatus, readonly PtyStatus[]>> = {
  waiting_permission: ['waiting_permission', 'needs_attention'],
  waiting_input: ['waiting_input', 'completed'],
  completed: ['completed', 'waiting_input'],
  exited: ['agent_exited', 'exited'],
};

/** Every stretch of time in which the monitor said something else than the truth. */
export function findDeviations(
  recording: Recording,
  seen: readonly SeenStatus[],
  isStrict = false,
): Deviation[] {
  const truths = recording.events.filter((event) => event.kind === 'truth');
  const end = recording.events.at(-1)?.at ?? 0;
  return truths.flatMap((truth, index) => {
    const until = truths[index + 1]?.at ?? end;
    const accepted = (!isStrict && ACCEPTED[truth.state]) || [
      truth.state === 'exited' ? 'agent_exited' : truth.state,
    ];
    return seen.flatMap((change, position) => {
      const from = Math.max(truth.at, change.at);
      const to = Math.min(until, seen[position + 1]?.at ?? end);
      const isWrong = to > from && !accepted.includes(change.status);
      return isWrong ? [{ truth: truth.state, seen: change.status, from, until: to }] : [];
    });
  });
}
