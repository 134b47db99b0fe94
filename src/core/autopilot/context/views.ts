/*
 * Turns the stored shared contexts into what others may read of an agent: a list of views for a
 * whole project, or one agent in detail with rows of its terminal. Both lay the live state of the
 * terminal over the record first, through `asItIsNow`, and then copy out named fields with `pick`.
 * Nothing here writes to the records.
 */
import type { ContextInstruction, ContextResult } from '../../../shared/autopilot/context';
import { trimRows } from '../screen/excerpts';
import type { Autopilot } from '../state/autopilot';
import type { Clarification, SharedContext } from '../state/records';
import { activeClarificationForTarget } from './clarifications';
import { liveFactsOf } from './sharedContext';

/**
 * `usual` applies when the caller names no number; the other two bound what it may ask for.
 */
export const INSPECTED_ROWS = { least: 10, usual: 50, most: 120 };

/** One agent, as its peers' reviewers and the dashboard see it. */
export interface AgentStatusView
  extends Omit<
    SharedContext,
    'persona' | 'cancelled' | 'instructions' | 'results' | 'clarificationAttempts' | 'updatedAt'
  > {
  latestInstruction?: ContextInstruction;
  pendingClarification?: Pick<
    Clarification,
    'id' | 'question' | 'status' | 'createdAt' | 'sentAt' | 'attempts'
  >;
  latestResult?: ContextResult;
  /**
   * Counts what the record still keeps, which `recordInstruction` and `recordResult` cut to a
   * maximum, not everything that ever happened.
   */
  recentInstructionsCount: number;
  recentResultsCount: number;
}

/** The agents of a project, in the order in which they became known. */
export function getAgentsStatus(
  autopilot: Autopilot,
  projectKey: string,
  { includeExited = false } = {},
): AgentStatusView[] {
  const isListed = (view: AgentStatusView) => {
    if (includeExited || (view.status !== 'exited' && view.status !== 'agent_exited')) return true;
    // An exited agent stays listed only while its terminal is still known and it has something to
    // show: no instructions and one result make 1, which is enough.
    const hasHistory = view.recentInstructionsCount + view.recentResultsCount > 0;
    return hasHistory && autopilot.liveSessions.has(view.sessionId);
  };
  // The live state is laid over before `isListed` runs, since that judges by status. Syncing a
  // known terminal again does not move it, as a Map keeps a key's first place.
  return [...autopilot.sharedContexts.values()]
    .filter((context) => context.projectKey === projectKey && context.agentType !== 'shell')
    .map((context) => viewOf(autopilot, asItIsNow(autopilot, context)))
    .filter(isListed);
}

function viewOf(autopilot: Autopilot, context: SharedContext): AgentStatusView {
  const asked = activeClarificationForTarget(autopilot, context.sessionId);
  // Instruction and result are cloned because `markDelivery` changes stored instructions in place,
  // and a view should not change with them. A field added to `SharedContext` also enters
  // `AgentStatusView` unless omitted there, and then has to be picked here.
  return {
    ...pick(context, 'sessionId', 'generation', 'title', 'agentType', 'projectKey', 'projectId', 'cwd'),
    ...pick(
      context,
      'worktreeLabel',
      'status',
      'statusAt',
      'autopilotEnabled',
      'activeDraft',
      'pendingSubmit',
    ),
    ...pick(context, 'needsRevalidation', 'workMessage', 'workSummary', 'workSummarySource', 'workSummaryAt'),
    latestInstruction: structuredClone(context.instructions.at(-1)),
    pendingClarification: asked && pick(asked, 'id', 'question', 'status', 'createdAt', 'sentAt', 'attempts'),
    latestResult: structuredClone(context.results.at(-1)),
    recentInstructionsCount: context.instructions.length,
    recentResultsCount: context.results.length,
  };
}

/** All that is known of one agent, with the last rows of its terminal. */
export function inspectAgent(
  autopilot: Autopilot,
  sessionId: string,
  requesterProjectKey?: string,
  maxRows = INSPECTED_ROWS.usual,
) {
  const stored = autopilot.sharedContexts.get(sessionId);
  if (!stored) return { ok: false, error: `Unknown agent session "${sessionId}".` } as const;
  // Without a requester's project key this check is skipped, and any known agent can be inspected.
  if (requesterProjectKey && requesterProjectKey !== stored.projectKey) {
    const error = `Agent "${sessionId}" belongs to a different project and cannot be inspected here.`;
    return { ok: false, error } as const;
  }
  const context = asItIsNow(autopilot, stored);
  // Rounded down, then held within the bounds: 5 gives 10, 50.9 gives 50 and 500 gives 120.
  const count = Math.min(Math.max(Math.floor(maxRows), INSPECTED_ROWS.least), INSPECTED_ROWS.most);
  // The instructions and results are the stored arrays themselves, not clones as in `viewOf`, so a
  // caller must not change them.
  return {
    ok: true,
    ...pick(context, 'sessionId', 'generation', 'title', 'agentType', 'projectKey', 'cwd', 'status'),
    ...pick(context, 'activeDraft', 'needsRevalidation', 'cancelled'),
    ...pick(context, 'workSummary', 'workSummarySource', 'workSummaryAt'),
    recentInstructions: context.instructions,
    recentResults: context.results,
    pendingClarification: activeClarificationForTarget(autopilot, sessionId) ?? null,
    recentTerminalRows: trimRows(autopilot.liveSessions.get(sessionId)?.readRows(count) ?? []).slice(-count),
  } as const;
}

function asItIsNow({ liveSessions }: Autopilot, context: SharedContext): SharedContext {
  const session = liveSessions.get(context.sessionId);
  // A shallow copy, so the stored record keeps its old values. Only the facts of `liveFactsOf` are
  // fresh; title, generation and folder date from the last `syncSession`. Without a terminal the
  // record's last known state stands.
  return session ? { ...context, ...liveFactsOf(session) } : context;
}

/** In this order, which is the one that a model reads. */
export function pick<T, Name extends keyof T>(record: T, ...names: Name[]): Pick<T, Name>;
export function pick(record: Record<string, unknown>, ...names: string[]): unknown {
  // A name that the record lacks still becomes a key, with the value undefined.
  return Object.fromEntries(names.map((name) => [name, record[name]]));
}
