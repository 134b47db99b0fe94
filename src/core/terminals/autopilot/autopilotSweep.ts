/*
 * Runs a self-renewing timer that calls `sweep` while a goal is pursued, and idles at a resting
 * pace otherwise. Each tick arms the next one, so settings are read anew every round. A change of
 * configuration restarts that timer and adds a single early look on a second timer; `stop` clears
 * both.
 */
import { settingAt } from '../../../shared/settings/keyPaths';
import type { Settings } from '../../../shared/settings/records';

const USUAL_INTERVAL_SECONDS = 60;
const RESTING_PERIOD_MS = 10_000;
const NUDGE_MS = 1500;

export interface SweepParts {
  getSettings(): Settings;
  hasActiveAutopilotGoalRuns(): boolean;
  sweep(): void;
}

/** Lets the Autopilot look over all terminals from time to time while it pursues a goal. */
export class AutopilotSweep {
  private timer: NodeJS.Timeout | undefined;
  private nudge: NodeJS.Timeout | undefined;

  constructor(private readonly parts: SweepParts) {}

  scheduleAutopilotSweep(): void {
    clearTimeout(this.timer);
    const interval = sweepInterval(this.parts.getSettings());
    const isActive = interval > 0 && this.parts.hasActiveAutopilotGoalRuns();
    // Held between 5 and 15 seconds: a setting of 2 gives 5000 ms, and the usual 60 gives 15000
    // ms.
    const period = isActive ? Math.min(Math.max(interval, 5), 15) * 1000 : RESTING_PERIOD_MS;
    this.timer = setTimeout(() => {
      try {
        // Goals are asked about again, as they may have ended or begun while the timer ran.
        if (interval > 0 && this.parts.hasActiveAutopilotGoalRuns()) this.parts.sweep();
      } finally {
        // In `finally`, so that a sweep that throws does not end the chain.
        this.scheduleAutopilotSweep();
      }
    }, period);
    this.timer.unref();
  }

  /** Settings or goals have changed: look soon, whatever the interval. */
  notifyAutopilotConfigChanged(): void {
    this.scheduleAutopilotSweep();
    clearTimeout(this.nudge);
    if (!this.parts.hasActiveAutopilotGoalRuns()) return;
    this.nudge = setTimeout(() => this.parts.sweep(), NUDGE_MS);
    this.nudge.unref();
  }

  stop(): void {
    clearTimeout(this.timer);
    clearTimeout(this.nudge);
  }
}

function sweepInterval(settings: Settings): number {
  const seconds = Number(
    settingAt(settings, 'experimental', 'autopilot_check_interval_seconds') ?? Number.NaN,
  );
  return Number.isFinite(seconds) ? Math.min(Math.max(seconds, 0), 3600) : USUAL_INTERVAL_SECONDS;
}
