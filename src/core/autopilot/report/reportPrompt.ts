/*
 * Holds the instructions for the model that writes a report, and lays out a run as the plain text
 * it is to judge. The goal and status come first, then a brief on each participant with its latest
 * results, then the recorded commands and, if there is one, the git snapshot. Lists and long
 * command texts are cut to keep the request within bounds. The text is for a reader only and is
 * never parsed back.
 */
import type { ContextResult, VerificationCheck } from '../../../shared/autopilot/context';
import type { GoalCommand, GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';
import { type ResultsBySession, resultsOf } from './recordedResults';

const MAX_COMMANDS = 40;
const MAX_RESULTS = 3;

/**
 * The keys in the schema are those that parseGoalReportJson reads, so a renamed key must change
 * there too. The rule on `verified` only guides the model; the parser checks each such claim
 * against the recorded results.
 */
export const REPORT_PROMPT = [
  'You synthesize a structured engineering completion report for a finished Kest Autopilot Project Goal Run.',
  'Do NOT invent elapsed times, command counts, or test verification that did not appear in the evidence.',
  'Mark `verified: true` on a completed item ONLY when explicit build/test/command pass output is present in the evidence; otherwise set `verified: false`.',
  'Always include 1-3 concrete, practical `nextSteps` for the developer (e.g., review git diff, merge linked worktree changes, run full regression, or resolve open blocks); never return an empty `nextSteps` array or placeholder "none".',
  'Reply with ONE valid JSON object and nothing else matching this exact schema:',
  '{"executiveSummary":"<1-2 concise sentences>","completed":[{"title":"<short>","detail":"<what changed or finished>","agentTitle":"<optional>","evidence":"<optional short evidence>","verified":false}],"blocks":[{"title":"<short>","detail":"<remaining blocker or risk>","severity":"blocker"|"warning","agentTitle":"<optional>","source":"agent"|"system"}],"nextSteps":[{"action":"<concrete next step>","rationale":"<why>","suggestedPrompt":"<optional prompt to send an agent>","targetAgentTitle":"<optional>"}]}',
].join('\n');

/** The evidence from which the model writes the report. */
export function describeRun(run: GoalRun, recorded: ResultsBySession, gitSnapshot: string): string {
  // The results are filtered by resultsOf, as they are when claims are checked, so the model is
  // not shown results from before the run.
  const participants = run.participants.map((one) => participantBrief(one, resultsOf(one, run, recorded)));
  // Negative slicing keeps the end of the list: of 50 commands the first 10 are left out. Empty
  // lists get a placeholder, whereas an empty git snapshot drops its whole section.
  return [
    `Goal (${run.tag}): ${run.goal}`,
    `Project: ${run.projectName}`,
    `Final status: ${run.status}${run.statusReason ? ` (${run.statusReason})` : ''}`,
    `Autonomy level: ${run.level}/3 | allowAutoDeny: ${run.allowAutoDeny}`,
    'Participants:',
    participants.join('\n') || '(none)',
    'Recorded Autopilot actions:',
    run.commands.slice(-MAX_COMMANDS).map(commandBrief).join('\n') || '(no actions recorded)',
    ...(gitSnapshot ? [`Local git snapshot:\n${gitSnapshot}`] : []),
  ].join('\n\n');
}

function participantBrief(participant: GoalParticipant, results: ContextResult[]): string {
  const { title, agentType, worktreeLabel, cwd, state, dispatchCount, roleHint, lastSummary } = participant;
  // Absent parts come out as undefined, an empty string or false, and the filter removes them so
  // that no blank lines remain. The last join indents each result by four blanks beneath its
  // two-blank heading.
  return [
    `- ${title} (${agentType}, worktree: ${worktreeLabel || cwd}, finalState: ${state}, dispatches: ${dispatchCount})`,
    roleHint && `  role: ${roleHint}`,
    lastSummary && `  lastSummary: ${lastSummary}`,
    results.length > 0 && ['  recentResults:', ...results.slice(-MAX_RESULTS).map(resultLine)].join('\n    '),
  ]
    .filter(Boolean)
    .join('\n');
}

/**
 * Checks may be absent on a result, hence the default; without it the length test would throw.
 */
function resultLine({ outcome, verified, summary, evidence, checks = [] }: ContextResult): string {
  return [
    `[${outcome}${verified ? ', verified' : ''}] ${summary}`,
    evidence ? ` (evidence: ${evidence})` : '',
    checks.length > 0 ? ` [checks: ${checks.map(checkBrief).join(', ')}]` : '',
  ].join('');
}

function checkBrief({ scope, status, passedCount }: VerificationCheck): string {
  // Gives "unit=passed(24)" for 24 passed tests; a count that is absent or 0 is left out along
  // with its brackets.
  return `${scope}=${status}${passedCount ? `(${passedCount})` : ''}`;
}

function commandBrief({
  offsetMs,
  kind,
  sessionTitle,
  questionFromAgent,
  promptSent,
  reason,
}: GoalCommand): string {
  // Offsets are rounded to whole seconds, so 1499 ms reads as +1s and 1500 ms as +2s. The
  // question, prompt and reason have separate limits, so one long text cannot crowd out the
  // others.
  return [
    `[+${Math.round(offsetMs / 1000)}s] ${kind} -> ${sessionTitle}: from_agent="${questionFromAgent.slice(0, 140)}"`,
    `sent="${promptSent.slice(0, 180)}"`,
    ...(reason ? [`reason="${reason.slice(0, 120)}"`] : []),
  ].join(' | ');
}
