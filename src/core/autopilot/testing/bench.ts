import { onTestFinished, vi } from 'vitest';
import type { AutopilotEntry } from '../../../shared/autopilot/goalRuns';
import type { AutopilotConfig, AutopilotServices } from '../../terminals/autopilot/autopilotServices';
import { FakeTerminal, type Steering, type TerminalOptions } from './fakeTerminal';
import { ScriptedModel } from './scriptedModel';

const SWEEP_MS = 15_000;
/** Until a monitor has made up its mind about a screen. */
const SEEN_MS = 500;

/** An Autopilot between fake terminals and a scripted model, on a fake clock, for the time of one test. */
export class Bench<Controller extends Steering> {
  readonly model = new ScriptedModel();
  readonly entries: AutopilotEntry[] = [];
  readonly terminals: FakeTerminal[] = [];
  readonly config: AutopilotConfig = {
    allowAutoDeny: false,
    requireOsSandbox: false,
    tier: 'medium',
    maxAnswers: 3,
  };
  readonly controller: Controller;
  private sweepTimer: NodeJS.Timeout | undefined;

  constructor(create: (services: AutopilotServices) => Controller, dataFolder?: string) {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    this.controller = create({
      getConfig: () => this.config,
      complete: (request) => this.model.complete(request),
      runToolLoop: (request) => this.model.runToolLoop(request),
      record: (entry) => this.entries.push(entry),
      dataFolder,
      onDecisionCreated: () => {},
    });
  }

  /** A terminal whose agent waits for its first prompt. */
  async open(id: string, options?: TerminalOptions): Promise<FakeTerminal> {
    const terminal = new FakeTerminal(id, this.controller, () => this.sweep(), options);
    this.terminals.push(terminal);
    await this.pass();
    return terminal;
  }

  adapters() {
    return this.terminals.filter(({ isOpen }) => isOpen).map(({ adapter }) => adapter);
  }

  sweep(): void {
    this.controller.sweep(this.adapters());
  }

  /** From now on, as the application does while a goal runs. */
  keepSweeping(everyMs = SWEEP_MS): void {
    clearInterval(this.sweepTimer);
    this.sweepTimer = setInterval(() => this.sweep(), everyMs);
  }

  /** Without a time, for as long as it takes the terminals to notice what their agents have done. */
  async pass(ms = SEEN_MS): Promise<void> {
    await vi.advanceTimersByTimeAsync(ms);
  }
}
