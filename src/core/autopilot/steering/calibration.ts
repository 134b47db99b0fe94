import type { Autopilot } from '../state/autopilot';
import type { HeldIntake } from '../state/steeringState';

/**
 * A monitor that is told its status reports it at once. That report is taken in when the calibration is over. True
 * when there was one for this terminal.
 */
export function runNonReentrantCalibration(
  autopilot: Autopilot,
  sessionId: string,
  calibrate: () => void,
): boolean {
  const outer = autopilot.heldIntakes;
  const held: HeldIntake[] = [];
  autopilot.heldIntakes = held;
  try {
    calibrate();
  } finally {
    autopilot.heldIntakes = outer;
    if (outer) outer.push(...held);
    else for (const intake of held) intake.takeIn();
  }
  return held.some((intake) => intake.sessionId === sessionId);
}
