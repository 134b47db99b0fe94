import { atom } from 'jotai';
import { type HostRunnerState, LONGEST_TASK_MS } from '../../../../shared/answers/host';
import { isSameJson } from '../../../../shared/jsonValues';
import { say } from '../../../../shared/language';
import { duringProcessAction } from '../../desktop/panelCache';
import { Fetcher } from '../../polling';
import type { InspectTab } from '../inspectTab';

export const RUNNER_POLL_MS = 2000;

interface ProgramView {
  running: boolean;
  command: string;
  /** Of its server, while that runs. */
  address?: string;
  /** While it runs, and after it has failed. */
  log?: string;
  /** It runs, and only serves what the build before its start has made. */
  servesBuild: boolean;
  /** Changes when a run or a check has ended: either may have built the page. */
  lastWork?: string;
}

/** A program under the backend's runner, as the inspect tab follows it. */
export class HostProgram {
  readonly viewAtom = atom<ProgramView>({ running: false, command: '', servesBuild: false });
  readonly poll = new Fetcher(async (signal) => {
    const answer = await this.tab.window.backend.ask('GET /api/host/state', this.tab.scope, signal);
    if (answer.ok) this.take(answer);
  });
  private state: HostRunnerState | undefined;

  constructor(private readonly tab: InspectTab) {}

  toggle(): Promise<{ ok: boolean; error?: string }> {
    const { window, scope, project } = this.tab;
    return duringProcessAction(window.store, project.key, async () => {
      const answer = await (this.state?.running
        ? window.backend.ask('POST /api/host/stop', scope)
        : this.start());
      await this.poll.now();
      return answer;
    });
  }

  /** Makes what a start needs, as in the run tab. */
  async build(): Promise<{ ok: boolean; error?: string }> {
    const { window, scope } = this.tab;
    const state = await window.backend.ask('GET /api/host/state', scope);
    if (!state.ok || !state.commands.run_needs_build) return { ok: true };
    const task = { ...scope, kind: 'build', timeout_ms: LONGEST_TASK_MS };
    return window.backend.ask('POST /api/host/task', task);
  }

  private async start() {
    const build = await this.build();
    return build.ok ? this.tab.window.backend.ask('POST /api/host/start', this.tab.scope) : build;
  }

  private take(state: HostRunnerState): void {
    const { store } = this.tab.window;
    const before = this.state;
    this.state = state;
    const view = viewOf(state);
    if (!isSameJson(view, store.get(this.viewAtom))) store.set(this.viewAtom, view);
    if (!before) return;
    const isNewRun = state.started_at !== before.started_at;
    // What was said of the last run no longer holds.
    if (isNewRun && state.running) this.tab.announce('');
    // A short run begins and ends between two answers.
    else if (isNewRun || before.running) this.tellOfEnd(state);
  }

  /** Else a press on the button would seem to have done nothing. */
  private tellOfEnd({ status, command, exit_code }: HostRunnerState): void {
    if (status === 'exited')
      this.tab.announce(say('{command} has ended by itself, without an error.', { command }));
    if (status !== 'error') return;
    this.tab.announce(
      exit_code === null
        ? say('{command} has failed. The logs tab may say why.', { command })
        : say('{command} has failed (exit {code}).', { command, code: exit_code }),
      'err',
    );
  }
}

function viewOf(state: HostRunnerState): ProgramView {
  const { running, status, command, commands, detected_url, log_tail, started_at, last_task } = state;
  return {
    running,
    command,
    address: (running && detected_url) || undefined,
    servesBuild: running && commands.run_needs_build && command === commands.run,
    log: running || status === 'error' ? log_tail : undefined,
    lastWork: `${running ? '' : started_at} ${last_task?.finished_at}`,
  };
}
