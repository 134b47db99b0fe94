/*
 * Turns one controller event into a new state and a list of effects, and runs such events strictly
 * in sequence. An event is routed by its type through one of two tables: session events go to the
 * participant that the terminal has in a running run, the others to the reduction as a whole.
 * Unless the transition refuses, goals are then reconciled on the changed state. The queue keeps
 * the state between events and passes effects to its callback, which may dispatch again.
 */
import type {
  ControllerEffect,
  ControllerEvent,
  GoalEvent,
  GoalEvents,
  SessionEvent,
  SessionEvents,
} from './events';
import * as goal from './goalTransitions';
import { reconcileGoals } from './reconcile';
import { type Member, type Outcome, REFUSED, Reduction } from './reduction';
import * as review from './reviewTransitions';
import { type ControllerState, createEmptyControllerState } from './state';
import * as terminal from './terminalTransitions';

/** What an event makes of the goal runs, and what is to be done about it. It reads no clock and does nothing itself. */
export function reduceControllerEvent(
  state: ControllerState,
  event: ControllerEvent,
  now = 0,
): { state: ControllerState; effects: ControllerEffect[] } {
  const reduction = new Reduction(state, now);
  const outcome = isSessionEvent(event) ? applyToMember(reduction, event) : applyToRuns(reduction, event);
  // The caller gets its own state object back, so whatever a transition changed or emitted before
  // it refused is dropped with the reduction.
  if (outcome === REFUSED) return { state, effects: [] };
  reconcileGoals(reduction);
  return { state: reduction.state, effects: reduction.effects };
}

/** Reduces events one after another: one that is sent while effects are handled waits for its turn. */
export class GoalRunFsmQueue {
  private state = createEmptyControllerState();
  /**
   * Each entry keeps the time of its dispatch, so an event that had to wait is still reduced with
   * that time.
   */
  private readonly waiting: { event: ControllerEvent; now: number }[] = [];
  private isDraining = false;

  constructor(private readonly onEffects: (effects: ControllerEffect[], state: ControllerState) => void) {}

  getState(): ControllerState {
    return this.state;
  }

  /** From inside the handler of effects it answers the state without this event. */
  dispatch(event: ControllerEvent, now = Date.now()): ControllerState {
    this.waiting.push({ event, now });
    // The loop further up the call stack will take the event; a second loop here would reduce it
    // before the current handler has returned.
    if (this.isDraining) return this.state;
    this.isDraining = true;
    try {
      for (let next = this.waiting.shift(); next; next = this.waiting.shift()) {
        const { state, effects } = reduceControllerEvent(this.state, next.event, next.now);
        // Stored before the handler runs, so that getState and a nested dispatch see the state to
        // which the effects belong.
        this.state = state;
        if (effects.length > 0) this.onEffects(effects, state);
      }
    } finally {
      // A handler that throws leaves the new state in place and the later events waiting; with the
      // flag cleared, the next dispatch reduces those first.
      this.isDraining = false;
    }
    return this.state;
  }
}

/**
 * The mapped type demands an entry for each session event, and isSessionEvent uses the same keys
 * at run time to choose the route.
 */
const SESSION_TRANSITIONS: {
  [T in keyof SessionEvents]: (member: Member, event: SessionEvent<T>) => Outcome;
} = {
  SessionExited: terminal.sessionExited,
  TerminalRunning: terminal.terminalRunning,
  TerminalIdle: terminal.terminalIdle,
  TerminalPermissionPrompt: terminal.terminalPermissionPrompt,
  TerminalNeedsAttention: terminal.terminalNeedsAttention,
  UserInput: terminal.userInput,
  ParticipantEscalated: terminal.participantEscalated,
  UserDecisionResolved: terminal.userDecisionResolved,
  SettleTimerFired: review.settleTimerFired,
  BeginReview: review.beginReview,
  ReviewVerdict: review.reviewVerdict,
  EnterDelayFired: review.enterDelayFired,
  ConfirmTimerFired: review.confirmTimerFired,
  WatchdogVerdict: review.watchdogVerdict,
  ClarificationDispatched: review.clarificationDispatched,
};

const GOAL_TRANSITIONS: { [T in keyof GoalEvents]: (reduction: Reduction, event: GoalEvent<T>) => Outcome } =
  {
    GoalStarted: goal.goalStarted,
    SweepTick: goal.sweepTick,
    ChatProposalConfirmed: goal.chatProposalConfirmed,
    GoalProgressBumped: goal.goalProgressBumped,
    CompletionVerdict: goal.completionVerdict,
    GoalFinalized: goal.goalFinalized,
    AdvancedPhaseChanged: goal.advancedPhaseChanged,
    GateAbortCompleted: goal.gateAbortCompleted,
    AdvancedSnapshotDrifted: goal.advancedSnapshotDrifted,
  };

function isSessionEvent(event: ControllerEvent): event is SessionEvent {
  return Object.hasOwn(SESSION_TRANSITIONS, event.type);
}

/** Nothing happens any more to a participant that has exited. */
function applyToMember<T extends keyof SessionEvents>(reduction: Reduction, event: SessionEvent<T>): Outcome {
  const member = reduction.member(event.sessionId);
  // A terminal without a place in a running run is refused too.
  return !member || member.is('exited') ? REFUSED : SESSION_TRANSITIONS[event.type](member, event);
}

function applyToRuns<T extends keyof GoalEvents>(reduction: Reduction, event: GoalEvent<T>): Outcome {
  return GOAL_TRANSITIONS[event.type]?.(reduction, event);
}
