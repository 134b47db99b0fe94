import type { ContextResult } from '../../../shared/autopilot/context';
import type { GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';

/** What the terminals' shared contexts hold, by session id. */
export type ResultsBySession = ReadonlyMap<string, readonly ContextResult[]>;

/** What a participant has reported during the run, each result once. A time that cannot be read excludes nothing. */
export function resultsOf(
  participant: GoalParticipant,
  run: GoalRun,
  recorded: ResultsBySession,
): ContextResult[] {
  const all = [...(participant.verifiedResults ?? []), ...(recorded.get(participant.sessionId) ?? [])];
  const keys = all.map(({ id, at, summary }) => id || `${at}:${summary}`);
  return all.filter(
    ({ at }, index) =>
      keys.indexOf(keys[index] ?? '') === index && !(Date.parse(at) < Date.parse(run.startedAt)),
  );
}
