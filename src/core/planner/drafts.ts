/*
 * Keeps drafted plans until a run takes them, and checks at that moment that the world still
 * matches the draft. Drafts are stored by plan id and cleared of old ones at each access, so no
 * timer is needed. To start a run, the caller brings the lock that the user confirmed and the live
 * state of the terminals; the first objection refuses the start, and without one the draft leaves
 * the store.
 */
import type { Refused } from '../../shared/autopilot/goalRuns';
import type { AdvancedPlan, AdvancedPlanLock } from '../../shared/autopilot/plans';
import { say } from '../../shared/language';
import { validatePlanInvariants } from './plan/invariants';

/**
 * One hour, counted from the last `keep` of the draft.
 */
const DRAFT_TTL_MS = 3_600_000;
const MAX_CACHED_DRAFTS = 30;

/** The agents for whom a plan is made: the first by name, the others in `peerGenerations`. */
export interface PlanTeam {
  sessionId: string;
  generation: string;
  worktreeRoot: string;
  peerGenerations?: Record<string, string>;
}

export interface PlannerSessionInfo extends PlanTeam {
  title: string;
  agentType: string;
}

/** How things stand when the run is to start. */
export interface PlanLiveCheck extends PlanTeam {
  projectId: string;
  goal: string;
  requireOsSandbox: boolean;
}

export interface PlanDraftEntry {
  projectId: string;
  goal: string;
  plan: AdvancedPlan;
  /** Of the last change. */
  createdAtMs: number;
}

/** The plans that no run has taken yet. They live in memory only. */
export class Drafts {
  private readonly entries = new Map<string, PlanDraftEntry>();

  /**
   * Prunes first, so an expired draft is as good as absent. The entry is the stored one, not a
   * copy.
   */
  get(planId: string): PlanDraftEntry | undefined {
    this.prune();
    return this.entries.get(planId);
  }

  /**
   * Stores a deep copy, so later changes to the caller's plan do not reach the draft. Keeping a
   * plan under the same id replaces the old draft and starts its hour anew.
   */
  keep({ projectId, goal }: Pick<PlanDraftEntry, 'projectId' | 'goal'>, plan: AdvancedPlan): void {
    this.prune();
    this.entries.set(plan.planId, { projectId, goal, plan: structuredClone(plan), createdAtMs: Date.now() });
  }

  /** Hands a draft out, once, if it is the one that the user saw and nothing has changed around it. */
  consumeLockedDraft(
    lock: AdvancedPlanLock,
    live: PlanLiveCheck,
  ): { ok: true; plan: AdvancedPlan } | Refused {
    const draft = this.get(lock.planId);
    if (!draft)
      return {
        ok: false,
        error: say('Advanced plan draft not found or expired. Please draft the plan again.'),
      };
    // Takes just the first objection; the generator stops there, and the later checks do not run.
    const [error] = objections(draft, lock, live);
    // A refused draft stays in the store, so the user can confirm again or correct what was
    // objected to.
    if (error) return { ok: false, error };
    // Deleted before it is handed out: a second attempt with the same lock finds nothing, and one
    // draft cannot start two runs.
    this.entries.delete(lock.planId);
    const hostIsolationAcknowledged = lock.hostIsolationAcknowledged === true;
    return {
      ok: true,
      plan: { ...draft.plan, hostIsolationAcknowledged, lockedAt: new Date().toISOString() },
    };
  }

  /**
   * First drops what is older than an hour, then what exceeds the limit. A map lists its keys in
   * the order they were first added, so of 32 drafts `slice(0, -30)` names the first two; with 30
   * or fewer it names none.
   */
  private prune(): void {
    for (const [planId, { createdAtMs }] of this.entries) {
      if (Date.now() - createdAtMs > DRAFT_TTL_MS) this.entries.delete(planId);
    }
    for (const planId of [...this.entries.keys()].slice(0, -MAX_CACHED_DRAFTS)) this.entries.delete(planId);
  }
}

/**
 * The order decides which message the user sees: first the confirmed preview, then project,
 * terminals and worktree, then the plan's own rules, and last the isolation.
 */
function* objections(
  { plan, ...draft }: PlanDraftEntry,
  lock: AdvancedPlanLock,
  live: PlanLiveCheck,
): Generator<string> {
  // Revision and hash must both match, so a confirmation of an earlier preview does not start a
  // plan edited since.
  const isAsShown = lock.draftRevision === plan.draftRevision && lock.planHash === plan.planHash;
  if (!isAsShown || live.goal.trim() !== draft.goal.trim()) {
    yield say('Advanced plan lock hash mismatch. Please re-confirm the latest preview.');
  }
  if (draft.projectId !== live.projectId) yield say('Draft plan belongs to a different project.');
  if (plan.participantSessionId !== live.sessionId)
    yield say('Draft plan was prepared for a different terminal session.');
  if (plan.participantGeneration !== live.generation) {
    yield say('The selected terminal restarted after the plan was drafted. Please re-draft.');
  }
  if (!areSamePeers(plan.peerGenerations, live.peerGenerations)) {
    yield say('The selected team changed or a terminal restarted. Please re-draft the plan.');
  }
  if (plan.deliveryWorktreeRoot !== live.worktreeRoot) {
    yield say('The selected terminal worktree changed after drafting. Please re-draft.');
  }
  const validity = validatePlanInvariants(plan);
  if (!validity.ok) yield validity.error;
  // The two remaining objections concern plans that run without an OS sandbox; any other mode is
  // finished here.
  if (plan.effectiveIsolationMode !== 'host_env_only') return;
  if (live.requireOsSandbox)
    yield say('Strict OS sandbox setting is enabled; unsandboxed host execution is blocked.');
  if (lock.hostIsolationAcknowledged !== true) {
    yield say('Host execution without an OS sandbox requires explicit risk acknowledgment.');
  }
}

/**
 * A missing record counts as empty. Equal sizes plus a match for each drafted id rule out extra
 * peers: `{a: '1'}` differs from `{b: '1'}` because `live.a` is undefined, and from `{a: '2'}`
 * because the generation has changed.
 */
function areSamePeers(drafted: Record<string, string> = {}, live: Record<string, string> = {}): boolean {
  const ids = Object.keys(drafted);
  return ids.length === Object.keys(live).length && ids.every((id) => drafted[id] === live[id]);
}
