import { AUTOPILOT_MAX_CRITICAL_LEVEL } from '../../../shared/autopilot/goalRuns';

export const REPLY_WITH_JSON = 'Reply with one JSON object and nothing else:';

export function lines(...texts: string[]): string {
  return texts.join('\n');
}

/** A level that is not known counts as the most careful one. */
export function byLevel<T>(level: number, cautious: T, balanced: T, max: T): T {
  if (level >= AUTOPILOT_MAX_CRITICAL_LEVEL) return max;
  return level === 2 ? balanced : cautious;
}
