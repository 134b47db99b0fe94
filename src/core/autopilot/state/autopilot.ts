import { randomUUID } from 'node:crypto';
import type { GoalDecision, UserDecision } from '../../../shared/autopilot/decisions';
import {
  AUTOPILOT_MAX_CRITICAL_LEVEL,
  type AutopilotEntry,
  type CriticalDecisionLevel,
  type GoalEnding,
  type GoalRun,
  type GoalStartRequest,
  type Refused,
} from '../../../shared/autopilot/goalRuns';
import type { AdvancedPlan, AdvancedState } from '../../../shared/autopilot/plans';
import { Turns } from '../../../shared/turns';
import { resolveProjectGroupKey } from '../../git/projectGroup';
import { AutopilotPlannerService } from '../../planner/plannerService';
import type { AutopilotConfig, AutopilotServices } from '../../terminals/autopilot/autopilotServices';
import type { AutopilotSession } from '../../terminals/autopilot/autopilotSession';
import type { ControllerEffect, ControllerEvent } from '../machine/events';
import { MAX_AUTO_DENIES } from '../machine/limits';
import { GoalRunFsmQueue } from '../machine/machine';
import {
  type ControllerState,
  type FsmParticipant,
  findRunForSession,
  type ReviewKind,
  type ReviewTrigger,
} from '../machine/state';
import { withoutKeys } from './givenKeys';
import type { PostActionCheck } from './postActionCheck';
import type { Clarification, SharedContext } from './records';
import { GoalRegistry } from './registry';
import { type HeldIntake, SessionSteeringState } from './steeringState';

export const GOAL_STEP_CEILING = 50;
const MAX_LEVEL_ANSWER_CEILING = 50;

/** A terminal, as far as the Autopilot may read it and type into it. */
export type Terminal = Pick<AutopilotSession, keyof AutopilotSession>;

export const TIMES = {
  /** Between the end of a turn and its review. */
  settleMs: 1500,
  /** Between an action and the look whether it has had an effect. */
  confirmMs: 3000,
  clarificationExpireMs: 300_000,
  runningHealthCheckIntervalMs: 300_000,
  stuckStateCheckIntervalMs: 60_000,
};

/**
 * Steering goes in circles: a review types, the check of that typing reviews again. These are the places where a lower
 * module calls a higher one. The controller joins them.
 */
export interface Flows {
  handleFsmEffects(effects: ControllerEffect[], state: ControllerState): void;
  reviewPermission(session: Terminal, s: SessionSteeringState, question: string): Promise<void>;
  reviewAttention(session: Terminal, s: SessionSteeringState, snippet: string): Promise<void>;
  reviewTurnEnd(
    session: Terminal,
    s: SessionSteeringState,
    trigger: 'end_of_turn' | 'periodic_check' | 'clarification_response',
  ): Promise<void>;
  schedulePostActionConfirm(session: Terminal, s: SessionSteeringState, check: PostActionCheck): void;
  processQueuedClarification(session: Terminal): boolean;
  maybeCheckGoalCompletion(run: GoalRun): void;
  finalizeGoalRun(run: GoalRun, status: GoalEnding, reason: string): Promise<void>;
  endAbandonedRun(run: GoalRun, status: GoalEnding): void;
  advanced: AdvancedFlows;
}

/** What a run with a plan does besides. None of it fails. */
export interface AdvancedFlows {
  lockPlan(
    request: GoalStartRequest,
    primary: Terminal,
    peers: Terminal[],
  ): { ok: true; advancedPlan: AdvancedPlan; advancedState: AdvancedState } | Refused;
  /** In place of the review of that terminal's turn. */
  triggerAdvancedTurnCheckpoint(run: GoalRun, sessionId: string): Promise<void>;
  /** All have settled. */
  runCompletionFlow(run: GoalRun): Promise<void>;
  /** The goal's text has changed. */
  reconfirmScope(run: GoalRun): Promise<void>;
  /** The user has steered an agent from the chat. */
  noteChatSteer(run: GoalRun): void;
  /** Before the run ends: its goal decisions expire, and its gates are aborted. */
  windDown(run: GoalRun, status: GoalEnding): Promise<void>;
}

/** Who stores what has changed, and tells the windows. None of it fails. */
export interface Changes {
  goalRuns(changed?: GoalRun): void;
  decisions(): void;
  goalDecisions(): void;
  sharedContexts(): void;
}

/** All that the Autopilot knows, and the small questions that every part of it asks. Its modules take it first. */
export class Autopilot {
  readonly runs = new GoalRegistry((run) => this.changed.goalRuns(run));
  readonly fsmQueue = new GoalRunFsmQueue((effects, state) => this.flows.handleFsmEffects(effects, state));
  private readonly projectLocks = new Turns();
  shuttingDown = false;
  /** Set while a monitor is calibrated. */
  heldIntakes: HeldIntake[] | undefined;

  // By session id
  readonly states = new Map<string, SessionSteeringState>();
  readonly liveSessions = new Map<string, Terminal>();
  readonly sharedContexts = new Map<string, SharedContext>();
  readonly permissionReviewInFlight = new Set<string>();

  // By their own ids, oldest first
  readonly clarifications = new Map<string, Clarification>();
  readonly pendingDecisions = new Map<string, UserDecision>();
  readonly pendingGoalDecisions = new Map<string, GoalDecision>();
  /** Decisions and cards of the chat whose answer is being carried out. */
  readonly answersUnderWay = new Set<string>();

  // By run id
  readonly goalCompletionInFlight = new Set<string>();
  readonly checkpointInFlight = new Set<string>();
  readonly activeGateAborts = new Map<string, { abort(): Promise<void> }>();

  readonly planner: AutopilotPlannerService;
  gateBatchSeq = 0;

  constructor(
    readonly services: AutopilotServices,
    readonly flows: Flows,
    readonly changed: Changes,
    readonly times = TIMES,
  ) {
    this.planner = new AutopilotPlannerService(services);
  }

  state(sessionId: string): SessionSteeringState {
    const state = this.states.get(sessionId) ?? new SessionSteeringState();
    this.states.set(sessionId, state);
    return state;
  }

  /** Only who takes part in a running goal is steered. */
  isSessionEnabled({ id }: Terminal): boolean {
    return this.runs.getSteeredGoalForSession(id) !== undefined;
  }

  /** Whether what began under that `inputSeq` may still act. After an exit, keys would reach the bare shell. */
  stillOwns(session: Terminal, s: SessionSteeringState, seq: number): boolean {
    return (
      this.states.get(session.id) === s &&
      s.inputSeq === seq &&
      this.isSessionEnabled(session) &&
      !hasEnded(session)
    );
  }

  effectiveLevelForSession({ id }: Terminal): CriticalDecisionLevel {
    return this.runs.getActiveGoalForSession(id)?.level ?? 0;
  }

  canAutoDenyForSession({ id }: Terminal): boolean {
    const isAllowed = this.runs.getActiveGoalForSession(id)?.allowAutoDeny === true;
    return isAllowed && this.state(id).consecutiveAutoDenies < MAX_AUTO_DENIES;
  }

  /** Held through model calls: nothing in `work` may wait without a limit, or for this lock. */
  withProjectSteeringLock<T>(projectKey: string, work: () => Promise<T>): Promise<T> {
    return this.projectLocks.take(projectKey, work);
  }

  dispatchGoalFsm(event: ControllerEvent): ControllerState {
    const state = this.fsmQueue.dispatch(event);
    this.runs.syncFsmStateToGoalRuns(state);
    for (const run of this.runs.running()) {
      const status = state.runs.get(run.id)?.status ?? 'running';
      // Later, so that whoever has sent the event can end the run with a better reason.
      if (status !== 'running') setImmediate(() => this.flows.endAbandonedRun(run, status));
    }
    return state;
  }

  fsmParticipant(sessionId: string): FsmParticipant | undefined {
    return findRunForSession(this.fsmQueue.getState(), sessionId)?.participants.get(sessionId);
  }

  getFsmEpoch(sessionId: string): number {
    return this.fsmParticipant(sessionId)?.epoch ?? 0;
  }

  /** The epoch that the verdict has to carry; nothing when the machine lets no review begin. */
  beginFsmReview(sessionId: string, reviewKind: ReviewKind, trigger: ReviewTrigger): number | undefined {
    this.dispatchGoalFsm({ type: 'BeginReview', sessionId, reviewKind, trigger });
    const participant = this.fsmParticipant(sessionId);
    return participant?.phase.kind === 'reviewing' ? participant.epoch : undefined;
  }

  /** Rises with all that changes a run's situation; 0 outside a run. */
  getGoalSteeringRev(run: GoalRun | undefined): number {
    return (run && this.fsmQueue.getState().runs.get(run.id)?.goalRev) ?? 0;
  }

  /** For a run, or for the run in which that terminal takes part. */
  bumpProjectSteeringRev(of: GoalRun | string): number {
    const run = typeof of === 'string' ? this.runs.getActiveGoalForSession(of) : of;
    if (run?.status !== 'running') return 0;
    this.dispatchGoalFsm({ type: 'GoalProgressBumped', runId: run.id });
    return this.getGoalSteeringRev(run);
  }

  entry(
    { id, title, agentType, cwd }: Pick<Terminal, 'id' | 'title' | 'agentType' | 'cwd'>,
    fields: EntryFields,
  ): void {
    const at = new Date().toISOString();
    const facts = { id: randomUUID(), at, sessionId: id, sessionTitle: title, agentType, cwd };
    this.services.record(withoutKeys({ ...facts, ...fields }));
  }
}

export type EntryFields = Omit<
  AutopilotEntry,
  'id' | 'at' | 'sessionId' | 'sessionTitle' | 'agentType' | 'cwd'
>;

export function refused(error: string): Refused {
  return { ok: false, error };
}

export function isIdle(session: Terminal): boolean {
  return ['completed', 'waiting_input'].includes(session.status());
}

export function hasEnded(session: Terminal): boolean {
  return ['exited', 'agent_exited'].includes(session.status());
}

export function sessionProjectKey(session: Terminal): string {
  return resolveProjectGroupKey({
    cwd: session.cwd,
    projectId: session.projectId(),
    persona: session.persona(),
  });
}

/** How many answers in a row the Autopilot may give before the user has to look. */
export function effectiveAnswerLimit({ maxAnswers }: AutopilotConfig, level: CriticalDecisionLevel): number {
  if (level >= AUTOPILOT_MAX_CRITICAL_LEVEL) return MAX_LEVEL_ANSWER_CEILING;
  if (maxAnswers <= 0) return 0;
  return level === 2 ? Math.max(maxAnswers, 6) : maxAnswers;
}
