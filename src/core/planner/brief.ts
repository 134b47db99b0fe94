/*
 * Asks a model for a short checkpoint summary and falls back to a fixed sentence when none comes.
 * The facts are turned into one text of labelled sections, each cut to a length so that a large
 * diff cannot crowd out the rest. The gate results serve twice: as a section for the model and as
 * the sole source of the fallback.
 */
import type { GateResultRecord } from '../../shared/autopilot/gates';
import type { DoneWhenCriterion } from '../../shared/autopilot/plans';
import { truncateAtWordBoundary, truncateText } from '../models/answers/text';
import type { PlannerModels } from './modelCall';

export interface BriefFacts {
  goal: string;
  /** Each is undefined when git has failed, which is not the same as "nothing has changed". */
  diffStat: string | undefined;
  gitStatus: string | undefined;
  gateResults: GateResultRecord[];
  doneWhen: DoneWhenCriterion[];
}

const SYSTEM_PROMPT = [
  'Write a crisp 2-sentence engineering checkpoint summary in English based strictly on the supplied goal, diff stat, git status, done criteria, and gate results. Plain text only.',
  'Claim that a file, subsystem or criterion was modified or created only when the diff stat, the git status or the gate results support it. New untracked files appear in the git status (as ??), not in the diff stat; deleted untracked files are absent from both (trust passing clean-up gates when present). If tracked files named in the goal or the criteria are missing from both, say so.',
].join('\n');

/** Two sentences for the card on which the user decides how to go on. */
export async function buildCheckpointBrief(
  models: PlannerModels,
  facts: BriefFacts,
  signal?: AbortSignal,
): Promise<string> {
  const { ok, text } = await models.complete({
    tier: models.getConfig().tier,
    systemPrompt: SYSTEM_PROMPT,
    userText: describe(facts),
    maxTokens: 200,
    timeoutMs: 15_000,
    signal,
  });
  // A failed call, a missing text and an empty one all end in the fallback, so the card is never
  // left blank.
  return (ok && truncateAtWordBoundary(text ?? '', 480)) || fallbackBrief(facts.gateResults);
}

function describe({ goal, diffStat, gitStatus, gateResults, doneWhen }: BriefFacts): string {
  // One line for each criterion, such as `- [pending] (human_review) The page looks right`.
  const criteria = doneWhen.map(
    ({ status, verification, text }) =>
      `- [${status}] (${verification}) ${truncateAtWordBoundary(text, 160)}`,
  );
  const gates = gateResults.map(
    ({ gateLabel, passed, durationMs }) => `- ${gateLabel}: ${passed ? 'PASS' : 'FAIL'} (${durationMs}ms)`,
  );
  // The two git sections tell three cases apart: undefined becomes "(not available)", an empty
  // string becomes the note that nothing has changed, and other text is shown. `??` has to come
  // before `||` for this, or a failed git would read as a clean tree. Sections without entries are
  // false and get filtered out.
  return [
    `Goal: ${truncateText(goal, 400)}`,
    `Diff stat:\n${truncateText(diffStat ?? '(not available)', 1200) || '(no uncommitted tracked diff)'}`,
    `Git status (--short):\n${truncateText(gitStatus ?? '(not available)', 1000) || '(clean working tree)'}`,
    criteria.length > 0 && ['Done criteria:', ...criteria].join('\n'),
    gates.length > 0 && ['Gates:', ...gates].join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n');
}

function fallbackBrief(results: GateResultRecord[]): string {
  // Without this case the sentence below would report "0/0 passed".
  if (results.length === 0) {
    return 'Progress checkpoint reached. Review the git diff summary and choose whether to continue or steer the agent.';
  }
  // Counts optional gates too: two passes among three results read "2/3 passed".
  const passed = results.filter((result) => result.passed).length;
  return `Deterministic checks: ${passed}/${results.length} passed. Review diff summary and decide whether to continue or accept.`;
}
