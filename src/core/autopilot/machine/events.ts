/*
 * Defines what goes into the state machine and what comes out of it. The two interfaces map an
 * event's name to its payload, and the mapped types further down turn them into unions told apart
 * by `type`, so a handler can name the payload of its event as `GoalEvents['GoalStarted']`. Events
 * that answer work begun earlier, such as timers and verdicts, bring back the epoch or goal
 * revision of that work, by which a late one can be recognised. Effects carry the session that
 * they concern and, where an answer is expected, the run and epoch to send back.
 */
import type { DecisionAction, DecisionKind } from '../../../shared/autopilot/decisions';
import type { GoalEnding, GoalMode } from '../../../shared/autopilot/goalRuns';
import type { AdvancedPhase } from '../../../shared/autopilot/plans';
import type { PtyStatus } from '../../../shared/terminals/records';
import type { ReviewKind, ReviewTrigger } from './state';

/** What happens to one terminal. It concerns the running run in which the terminal takes part. */
export interface SessionEvents {
  /**
   * `object` means no payload: such an event consists of its `type` and `sessionId`.
   */
  SessionExited: object;
  TerminalRunning: { workSeq?: number };
  TerminalIdle: {
    userCancelled?: boolean;
    /** Whether the turn has answered the clarification that it was sent. */
    clarificationCorrelated?: boolean;
    /** Whatever it was waiting for is given up. */
    restarted?: boolean;
    backoffMs?: number;
  };
  TerminalPermissionPrompt: object;
  TerminalNeedsAttention: object;
  /**
   * The epoch that came with the `ScheduleSettleTimer` effect, handed back unchanged.
   */
  SettleTimerFired: { epoch: number };
  BeginReview: { reviewKind: ReviewKind; trigger: ReviewTrigger };
  ReviewVerdict: { epoch: number; verdict: Verdict; backoffMs?: number };
  EnterDelayFired: { epoch: number; failed: boolean };
  ConfirmTimerFired: { epoch: number; workObserved?: boolean; promptClosed?: boolean };
  WatchdogVerdict: {
    epoch: number;
    status: 'working' | 'stalled' | 'actually_idle';
    fromStuckState?: boolean;
    screenChangedDuringCall?: boolean;
  };
  UserInput: {
    inputKind: 'ctrl_c' | 'submitted' | 'draft_started' | 'draft_cleared';
    hasTrailingDraft?: boolean;
  };
  ParticipantEscalated: { decisionId: string; decisionKind: DecisionKind };
  UserDecisionResolved: { decisionId: string; action: DecisionAction };
  ClarificationDispatched: { clarificationId: string; requesterSessionId?: string };
}

/** What a review has come to. */
export interface Verdict {
  /** It has come to nothing. */
  transientError?: boolean;
  decision?: 'approve' | 'deny';
  action?: 'none' | 'wait' | 'ask_agent' | 'answer' | 'type_text' | 'send_keys';
  /**
   * The text to type into the terminal when `action` is 'answer'.
   */
  answer?: string;
  /**
   * The peer to be asked when `action` is 'ask_agent'.
   */
  targetSessionId?: string;
}

/** What happens to a run as a whole, or to all. */
export interface GoalEvents {
  /**
   * What is left out gets its default in `goalStarted`: mode 'simple', no automatic denying, 3
   * answers, 50 steps, and the first participant's worktree for the delivery.
   */
  GoalStarted: {
    runId: string;
    mode?: GoalMode;
    deliveryWorktreeRoot?: string;
    allowAutoDeny?: boolean;
    answerLimit?: number;
    stepCeiling?: number;
    participants: StartingParticipant[];
  };
  /**
   * Left out, the watchdog interval is 300,000 ms and the timeout for deliveries is 0, which
   * switches that timeout off.
   */
  SweepTick: { watchdogIntervalMs?: number; deliveringTimeoutMs?: number };
  /**
   * `kind` decides the rest of the payload: steering needs a `sessionId`, the other two concern
   * the whole run.
   */
  ChatProposalConfirmed: { runId: string } & (
    | { kind: 'update_goal' | 'resume_goal' }
    | { kind: 'steer_agent'; sessionId: string; text?: string }
  );
  /**
   * If both are given, `runId` decides. With a `sessionId` alone it is the run of that member.
   */
  GoalProgressBumped: { runId?: string; sessionId?: string };
  CompletionVerdict: {
    runId: string;
    /**
     * The goal revision at which the check began. A verdict whose revision is not that of the
     * check under way is refused.
     */
    atGoalRev: number;
    status: 'completed' | 'blocked' | 'continue' | 'malformed';
  };
  GoalFinalized: { runId: string; status: GoalEnding };
  AdvancedPhaseChanged: { runId: string; phase: AdvancedPhase };
  /**
   * Without `finalizeStatus` the run keeps the status that it has.
   */
  GateAbortCompleted: { runId: string; finalizeStatus?: 'stopped' | 'blocked' };
  AdvancedSnapshotDrifted: { runId: string; maxInvalidations?: number };
}

export interface StartingParticipant {
  sessionId: string;
  worktreeRoot: string;
  initialStatus: PtyStatus;
  workSeq?: number;
  hasActiveDraft?: boolean;
}

/**
 * Builds one object type for each name and then indexes the map by those names, which gives their
 * union. `SessionEvent<'SettleTimerFired'>` is `{ type: 'SettleTimerFired'; sessionId: string } &
 * { epoch: number }`; without an argument it is the union of all session events.
 */
export type SessionEvent<Type extends keyof SessionEvents = keyof SessionEvents> = {
  [T in Type]: { type: T; sessionId: string } & SessionEvents[T];
}[Type];

/**
 * Adds no `sessionId`, unlike the type above: events that concern a member name it in their own
 * payload.
 */
export type GoalEvent<Type extends keyof GoalEvents = keyof GoalEvents> = {
  [T in Type]: { type: T } & GoalEvents[T];
}[Type];

export type ControllerEvent = SessionEvent | GoalEvent;

/** What the machine wants done. */
export type ControllerEffect = { sessionId: string } & (
  | { type: 'CancelParticipantTimers' | 'ClearPendingSubmit' | 'CalibrateMonitorRunning' }
  | ({ type: 'ResolveDecision' } & DecisionExit)
  | { type: 'ScheduleSettleTimer' | 'RunWatchdog'; runId: string; epoch: number }
  | { type: 'RunReview'; runId: string; epoch: number; reviewKind: ReviewKind; trigger: ReviewTrigger }
);

/** How a decision ends that the user has not answered. */
export interface DecisionExit {
  /**
   * A terminal that exits while its decision is open gives 'expired'.
   */
  status: 'expired' | 'resolved_in_terminal';
  reason: string;
}
