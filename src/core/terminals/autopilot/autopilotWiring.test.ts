/*
 * Drives the wiring with fake timers and a scripted controller that counts its sweeps. Each row
 * goes through the same steps: a minute without a goal, a minute with one, then a change of
 * configuration.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import { LiveSessions } from '../session/ptySession';
import { ScriptedAutopilot, withoutChat } from '../testing/scriptedAutopilot';
import { AutopilotGoals } from './autopilotGoals';
import { AutopilotWiring } from './autopilotWiring';

const idle = () => {};
const terminal = {
  isLive: () => true,
  writeInternal: idle,
  flushHeldHumanInput: idle,
  draftKept: idle,
  alertUser: idle,
};

/**
 * A missing interval becomes null in the settings, so the sweep falls back to its usual 60
 * seconds, which the upper limit cuts to 15.
 */
function wire(controller: ScriptedAutopilot, interval?: number) {
  const experimental = {
    ...DEFAULT_SETTINGS_JSON.experimental,
    autopilot_check_interval_seconds: interval ?? null,
  };
  return new AutopilotWiring({
    terminal,
    sessions: new LiveSessions(),
    getSettings: () => ({ ...DEFAULT_SETTINGS_JSON, experimental }),
    checkBareShellExits: async () => {},
    create: withoutChat(() => controller),
  });
}

describe('the sweep', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  test.each([
    [30, 15],
    [2, 5],
    [undefined, 15],
    [0, undefined],
  ])('an interval of %s seconds looks at the terminals of a goal every %s', async (interval, seconds) => {
    const controller = new ScriptedAutopilot();
    const wiring = wire(controller, interval);
    wiring.sweepTimer.scheduleAutopilotSweep();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(controller.sweeps).toBe(0);

    controller.pursuesGoal = true;
    const card = { goalRunId: 'a', messageId: 'b', proposalId: 'c', decision: 'confirm' } as const;
    await new AutopilotGoals(wiring).confirmAutopilotGoalChatProposal(card);
    await vi.advanceTimersByTimeAsync(60_000);
    // An interval of 2 must give 60 / 5 = 12 sweeps. That needs the timer to restart when the goal
    // is confirmed: the resting timer would first look after 10 seconds and reach only 11.
    expect(controller.sweeps).toBe(seconds ? 60 / seconds : 0);
    wiring.sweepTimer.notifyAutopilotConfigChanged();
    await vi.advanceTimersByTimeAsync(1500);
    // The early look comes before the next regular one and adds one sweep, even where an interval
    // of 0 turned the regular ones off.
    expect(controller.sweeps).toBe(seconds ? 60 / seconds + 1 : 1);
    wiring.shutDown();
  });
});
