/*
 * Turns the text of a model's reply into a goal report, or into undefined so that the caller can
 * fall back on the rules. Each list is cut to a limit and each entry is read field by field, with
 * other key names accepted for some fields. A completed item counts as verified only if a recorded
 * result supports it. Exits missing from the blocks are added before the next steps are settled,
 * because the default step depends on whether blocks exist.
 */
import type { ContextResult } from '../../../shared/autopilot/context';
import type {
  GoalReport,
  GoalReportBlock,
  GoalReportItem,
  GoalReportNextStep,
  GoalRun,
} from '../../../shared/autopilot/goalRuns';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { readJsonAnswer } from '../../models/answers/jsonAnswer';
import { str } from '../../models/answers/text';
import { MAX_EVIDENCE_CHARS } from './claims';
import { exitedBlock } from './fallbackReport';
import { type ResultsBySession, resultsOf } from './recordedResults';
import { findSupportingVerificationCheck } from './supportingCheck';

type Entry = Record<string, unknown>;

/**
 * The empty first choice also drops a step without an action. Since the whole text must match,
 * "None." is dropped but "Nothing to merge but the docs" stays.
 */
const NO_STEP_RE = /^(?:|(?:none|n\/a|nothing|no\s+further\s+action)\.?)$/i;

/** A model's report, with nothing in it taken on trust. Nothing when it has no summary. */
export function parseGoalReportJson(
  text: string,
  run: GoalRun,
  reviewer: string,
  recordedResultsBySession: ResultsBySession = new Map(),
  hasNothingToCommit = false,
): GoalReport | undefined {
  const reply = readJsonAnswer(text) ?? {};
  const executiveSummary = str(reply.executiveSummary ?? reply.summary, 600);
  if (!executiveSummary) return undefined;
  // Binds the run and its records, so that readItem needs to pass only the title the model gave.
  const resultsFor = (agentTitle?: string) => verifiedResults(run, recordedResultsBySession, agentTitle);
  const blocks = withExits(entries(reply.blocks, 10).flatMap(readBlock), run);
  const nextSteps = entries(reply.nextSteps, 8).flatMap(readNextStep);
  return {
    generatedAt: new Date().toISOString(),
    reviewer,
    source: 'model',
    executiveSummary,
    completed: entries(reply.completed, 12).flatMap((entry) => readItem(entry, resultsFor)),
    blocks,
    nextSteps: nextSteps.length > 0 ? nextSteps : [defaultNextStep(run, blocks, hasNothingToCommit)],
  };
}

function entries(list: unknown, most: number): Entry[] {
  // The cut comes before the filter, so malformed entries use up places: if 3 of the first 8 steps
  // are plain strings, at most 5 are read, however many follow.
  return Array.isArray(list) ? list.slice(0, most).filter(isPlainObject) : [];
}

/** Those of the agent with that title; without a title, everybody's. */
function verifiedResults(run: GoalRun, recorded: ResultsBySession, agentTitle?: string): ContextResult[] {
  // A title that fits no participant gives an empty list, so a claim made in an unknown agent's
  // name stays unverified.
  return run.participants
    .filter(({ title }) => !agentTitle || title.trim().toLowerCase() === agentTitle.toLowerCase())
    .flatMap((participant) => resultsOf(participant, run, recorded))
    .filter(({ verified, outcome }) => verified && (outcome === 'completed' || outcome === 'partial'));
}

function readItem(entry: Entry, resultsFor: (agentTitle?: string) => ContextResult[]): GoalReportItem[] {
  const texts = readTexts(entry, entry.summary);
  if (!texts) return [];
  const claim = { ...texts, evidence: str(entry.evidence, MAX_EVIDENCE_CHARS) || undefined };
  // Only the boolean true starts a search; the string "true" leaves the item unverified.
  const check =
    entry.verified === true
      ? findSupportingVerificationCheck(claim, resultsFor(claim.agentTitle))
      : undefined;
  // The recorded evidence replaces the model's wording when a check is found. Without one the
  // model's evidence is kept, but the item is marked unverified.
  return [{ ...claim, evidence: check?.evidence ?? claim.evidence, verified: check !== undefined }];
}

function readBlock(entry: Entry): GoalReportBlock[] {
  const texts = readTexts(entry, entry.reason);
  // An unknown or absent severity becomes the graver 'blocker', and an unknown source becomes
  // 'agent'.
  const severity = entry.severity === 'warning' ? 'warning' : 'blocker';
  return texts ? [{ ...texts, severity, source: entry.source === 'system' ? 'system' : 'agent' }] : [];
}

function readTexts(entry: Entry, otherDetail: unknown) {
  const [title, detail] = [str(entry.title, 160), str(entry.detail ?? otherDetail, 400)];
  if (!title && !detail) return undefined;
  const agentTitle = str(entry.agentTitle ?? entry.agent, 80) || undefined;
  // Title and detail stand in for each other, so an entry needs only one of them; a title taken
  // from the detail is cut to 80 characters.
  return { title: title || detail.slice(0, 80), detail: detail || title, agentTitle };
}

/** An exit is reported whether the model mentions it or not. */
function withExits(blocks: GoalReportBlock[], { participants }: GoalRun): GoalReportBlock[] {
  const all = [...blocks];
  for (const participant of participants.filter(({ state }) => state === 'exited')) {
    // A block from an agent about the same participant does not count as the exit; source and
    // exact title must both fit. Because the growing list is searched, exited participants with
    // equal titles share one block.
    const isKnown = all.some(
      ({ source, agentTitle }) => source === 'system' && agentTitle === participant.title,
    );
    if (!isKnown) all.push(exitedBlock(participant));
  }
  return all;
}

function readNextStep(entry: Entry): GoalReportNextStep[] {
  const action = str(entry.action ?? entry.title, 200);
  if (NO_STEP_RE.test(action)) return [];
  return [
    {
      action,
      rationale:
        str(entry.rationale ?? entry.detail, 320) || 'Recommended follow-up based on Goal Run output.',
      suggestedPrompt: str(entry.suggestedPrompt ?? entry.prompt, 400) || undefined,
      targetAgentTitle: str(entry.targetAgentTitle ?? entry.agent, 80) || undefined,
    },
  ];
}

function defaultNextStep(
  run: GoalRun,
  blocks: GoalReportBlock[],
  hasNothingToCommit: boolean,
): GoalReportNextStep {
  // The blocks already include the exits, so a single exited participant leads to this advice even
  // when the run's status is completed.
  if (blocks.length > 0 || run.status === 'blocked' || run.status === 'stopped') {
    return {
      action: 'Inspect open blockers and decide whether to resume or hand off remaining tasks',
      rationale:
        run.statusReason ||
        'Goal Run ended before all follow-up work was finalized; review terminal state before restarting.',
    };
  }
  // Empty roots are left out, so a run without worktrees has size 0 and is treated below like a
  // run with one.
  const worktrees = new Set(run.participants.flatMap(({ worktreeRoot }) => worktreeRoot || []));
  // With several worktrees the advice is to integrate them, even when each is clean.
  if (hasNothingToCommit && worktrees.size <= 1) {
    return {
      action: 'Review what this Goal has changed, and merge or push it',
      rationale: 'All participating agents settled, and nothing is left to commit.',
    };
  }
  return {
    action:
      worktrees.size > 1
        ? 'Review git diffs across participating worktrees and integrate verified changes'
        : 'Review git diff and commit the verified changes',
    rationale:
      'All participating agents settled; a final human diff review ensures changes are ready to merge or commit.',
  };
}
