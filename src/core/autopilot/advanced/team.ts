/*
 * Drafts a plan for a primary agent and its peers, and later turns a locked draft into the plan
 * and state with which a run starts. Both steps describe the team through advancedTeam, which
 * refuses peers that have exited or work in another project or worktree. lockPlan answers
 * synchronously, while readAtStart goes on in the background and adds the first snapshot to the
 * state object already handed out.
 */
import type { GoalStartRequest, Refused } from '../../../shared/autopilot/goalRuns';
import type {
  AdvancedPlan,
  AdvancedState,
  PlanDraftRequest,
  PlanDraftResult,
} from '../../../shared/autopilot/plans';
import { say } from '../../../shared/language';
import { lookAgainAt, resolveWorktreeRootSync } from '../../git/projectGroup';
import type { PlanTeam } from '../../planner/drafts';
import { findGoalFault } from '../context/goalText';
import { type Autopilot, hasEnded, refused, sessionProjectKey, type Terminal } from '../state/autopilot';
import type { AdvancedRun } from './advancedRun';
import { takeLiveSnapshot } from './delivery';

export async function draftAdvancedPlan(
  autopilot: Autopilot,
  request: PlanDraftRequest,
): Promise<PlanDraftResult> {
  const primary = autopilot.liveSessions.get(request.sessionId);
  if (!primary || primary.agentType === 'shell')
    return refused(say('Select a live coding agent for Advanced Mode.'));
  if (hasEnded(primary)) return refused(say('Agent "{title}" has already exited.', { title: primary.title }));
  // Drops duplicates and the primary itself: with primary "a", the peers "a", "b", "b" become just
  // "b".
  const peerIds = [...new Set(request.peerSessionIds)].filter((id) => id !== primary.id);
  // Sessions that are gone vanish from the list, so a shorter list than that of the ids means that
  // at least one is missing.
  const peers = peerIds.flatMap((id) => autopilot.liveSessions.get(id) ?? []);
  if (peers.length < peerIds.length)
    return refused(say('A selected coding terminal is no longer available.'));
  // Awaited before advancedTeam, which resolves the worktree roots of these same folders
  // synchronously.
  await Promise.all([primary, ...peers].map(({ cwd }) => lookAgainAt(cwd)));
  const fault = await findGoalFault(request.goal, [primary, ...peers]);
  if (fault) return refused(fault);
  const team = advancedTeam(autopilot, primary, peers);
  if ('error' in team) return team;
  return autopilot.planner.draftAdvancedPlan(request, {
    ...team,
    title: primary.title,
    agentType: primary.agentType,
  });
}

/** What a run that starts with this request has beyond a simple one. */
export function lockPlan(
  autopilot: Autopilot,
  { advancedLock, projectId, goal }: GoalStartRequest,
  primary: Terminal,
  peers: Terminal[],
): ({ ok: true } & Pick<AdvancedRun, 'advancedPlan' | 'advancedState'>) | Refused {
  const team = advancedTeam(autopilot, primary, peers);
  if ('error' in team) return team;
  if (!advancedLock) {
    return refused(
      say('Advanced Mode requires a confirmed plan lock reference. Draft and lock the plan first.'),
    );
  }
  const { requireOsSandbox } = autopilot.services.getConfig();
  // Comes after the checks of the team and the lock reference, so a refusal there leaves the draft
  // untouched.
  const locked = autopilot.planner.drafts.consumeLockedDraft(advancedLock, {
    ...team,
    projectId,
    goal,
    requireOsSandbox,
  });
  if (!locked.ok) return locked;

  const advancedState: AdvancedState = {
    phase: 'idle',
    activeMilestoneIndex: 0,
    turnsSinceCheckpoint: 0,
    gateRepairAttempts: 0,
    consecutiveSnapshotInvalidations: 0,
    scopeReconfirmRequired: false,
    initialWorkSeq: primary.workSeq(),
    gateHistory: [],
  };
  // The start of the run does not wait for this. The catch keeps a failed snapshot from becoming
  // an unhandled rejection.
  void readAtStart(locked.plan, advancedState).catch(() => {});
  return { ok: true, advancedPlan: locked.plan, advancedState };
}

async function readAtStart(advancedPlan: AdvancedPlan, state: AdvancedState): Promise<void> {
  // Stored with the run's next change. Without it, diffs are taken against HEAD.
  state.initialSnapshot = await takeLiveSnapshot({ advancedPlan }, false);
  // The first verification then reads the packages only if one has changed since.
  if (advancedPlan.effectiveIsolationMode !== 'host_env_only') await takeLiveSnapshot({ advancedPlan }, true);
}

/** A plan is checked in one worktree, so all its agents have to work there. */
function advancedTeam(autopilot: Autopilot, primary: Terminal, peers: Terminal[]): PlanTeam | Refused {
  const worktreeRoot = resolveWorktreeRootSync(primary.cwd);
  if (!worktreeRoot) return refused(say('Select a coding terminal with a delivery worktree.'));
  for (const peer of peers) {
    if (peer.agentType === 'shell' || hasEnded(peer)) {
      return refused(say('Select a live coding agent in place of "{title}".', { title: peer.title }));
    }
    // Comparing each peer with the primary is enough: if all match it, they match one another.
    if (
      sessionProjectKey(peer) !== sessionProjectKey(primary) ||
      resolveWorktreeRootSync(peer.cwd) !== worktreeRoot
    ) {
      return refused(say('Advanced Mode participants must share one project and delivery worktree.'));
    }
  }
  // Falls back from the session's own generation to that of its shared context, then to a fixed
  // first value, so the team has a generation for each member.
  const generationOf = (session: Terminal) =>
    session.generation() || autopilot.sharedContexts.get(session.id)?.generation || 'gen-0';
  // An agent working alone gets no peerGenerations key at all, rather than an empty object.
  return {
    sessionId: primary.id,
    generation: generationOf(primary),
    worktreeRoot,
    ...(peers.length > 0 && {
      peerGenerations: Object.fromEntries(peers.map((peer) => [peer.id, generationOf(peer)])),
    }),
  };
}
