/*
 * Makes reproducible random events for the state machine and compares the states before and after
 * a reduction. A terminal is drawn first; if it has no run, the event starts one, otherwise the
 * event is built from the current phase, epoch and work number of its participant, at times
 * slightly off. The check returns one message per breach, so an empty list means that none was
 * found. The draws share one sequence, so adding, removing or reordering a draw changes the later
 * events of the same seed.
 */
import type { ControllerEvent } from './events';
import { type ControllerState, findRunForSession, runningRuns } from './state';

/** Numbers from 0 to 1 that are the same for the same seed. */
export function seededRandom(seed: number): () => number {
  let last = seed;
  return () => {
    // Math.imul keeps the low 32 bits of the product, and the shift by zero makes the sum an
    // unsigned 32-bit number. Seed 0 gives 1013904223 first, which is returned as about 0.236.
    last = (Math.imul(last, 1_664_525) + 1_013_904_223) >>> 0;
    return last / 2 ** 32;
  };
}

const TERMINALS = ['a', 'b', 'c', 'd', 'e'];

/** Any event, mostly with the epoch, decision or revision that makes it count. */
export function randomEvent(state: ControllerState, random: () => number): ControllerEvent {
  // A value that is listed more than once is drawn more often: one(0, 0, 0, 1) gives 1 in a
  // quarter of the cases.
  const one = <const T>(...values: [T, ...T[]]): T =>
    values[Math.floor(random() * values.length)] ?? values[0];
  const maybe = () => one(true, false, undefined);
  // With a listed twice among six values, a third of the draws fall on it.
  const sessionId = one('a', ...TERMINALS);
  const run = findRunForSession(state, sessionId);
  const participant = run?.participants.get(sessionId);
  if (!run || !participant) return start(state, sessionId, one);

  const { phase, workSeq } = participant;
  const runId = run.id;
  // A quarter of the events carry the epoch before the current one, which transitions that compare
  // epochs must refuse.
  const epoch = participant.epoch - one(0, 0, 0, 1);
  // An open decision is named by its own id; otherwise the id comes from the epoch drawn above,
  // such as d4 for epoch 4.
  const decisionId = phase.kind === 'waiting_user' ? phase.decisionId : `d${epoch}`;
  const action = one('none', 'wait', 'ask_agent', 'answer', 'type_text');
  const verdict = {
    action,
    answer: one('x', 'y'),
    decision: one('approve', 'deny'),
    targetSessionId: one('a', 'b', 'c'),
  };
  // About one event in fifty comes from this list, which holds the exit of a session and the stop
  // of a run.
  if (random() < 0.02) {
    return one<ControllerEvent>(
      { type: 'SessionExited', sessionId },
      { type: 'GoalFinalized', runId, status: 'stopped' },
      { type: 'AdvancedPhaseChanged', runId, phase: one('verifying_gates', 'waiting_goal_decision') },
      { type: 'AdvancedSnapshotDrifted', runId },
    );
  }
  // All candidates are built before one is chosen, so their inner draws are used up whichever
  // event wins.
  return one<ControllerEvent>(
    { type: 'TerminalRunning', sessionId, workSeq: workSeq + one(-1, 0, 1) },
    { type: 'TerminalIdle', sessionId },
    {
      type: 'TerminalIdle',
      sessionId,
      userCancelled: maybe(),
      restarted: maybe(),
      clarificationCorrelated: maybe(),
    },
    { type: one('TerminalPermissionPrompt', 'TerminalNeedsAttention'), sessionId },
    { type: 'SettleTimerFired', sessionId, epoch },
    { type: 'BeginReview', sessionId, reviewKind: one('turn', 'permission'), trigger: 'periodic_check' },
    { type: 'ReviewVerdict', sessionId, epoch, verdict },
    { type: 'ReviewVerdict', sessionId, epoch, verdict: one({ action: 'none' }, { transientError: true }) },
    { type: 'EnterDelayFired', sessionId, epoch, failed: one(true, false) },
    { type: 'ConfirmTimerFired', sessionId, epoch, workObserved: maybe(), promptClosed: maybe() },
    { type: 'WatchdogVerdict', sessionId, epoch, status: one('working', 'stalled'), fromStuckState: maybe() },
    { type: 'UserInput', sessionId, inputKind: one('ctrl_c', 'submitted', 'draft_started', 'draft_cleared') },
    { type: 'ParticipantEscalated', sessionId, decisionId, decisionKind: one('permission', 'question') },
    { type: 'UserDecisionResolved', sessionId, decisionId, action: one('approve', 'deny', 'reply') },
    { type: 'ClarificationDispatched', sessionId, clarificationId: 'c', requesterSessionId: one('a', 'b') },
    {
      type: 'ChatProposalConfirmed',
      runId,
      kind: one('update_goal', 'resume_goal', 'steer_agent'),
      sessionId,
    },
    {
      type: 'CompletionVerdict',
      runId,
      atGoalRev: run.goalRev,
      status: one('completed', 'continue', 'malformed'),
    },
    { type: 'SweepTick', watchdogIntervalMs: 5000, deliveringTimeoutMs: 3000 },
    { type: one('GoalProgressBumped', 'GateAbortCompleted'), runId },
  );
}

/**
 * The first terminal takes part in any case, and each other one that is free joins on an even
 * draw. A step ceiling of 3 lets a run reach its limit after few steps.
 */
function start(
  state: ControllerState,
  first: string,
  one: <const T>(...values: [T, ...T[]]) => T,
): ControllerEvent {
  const isFree = (id: string) => !findRunForSession(state, id);
  return {
    type: 'GoalStarted',
    runId: `run-${state.runOrder.length}`,
    mode: one('simple', 'advanced'),
    allowAutoDeny: one(true, false),
    stepCeiling: one(3, 50),
    participants: TERMINALS.filter((id) => id === first || (isFree(id) && one(true, false))).map(
      (sessionId) => ({
        sessionId,
        worktreeRoot: one('/one', '/two'),
        initialStatus: one('running', 'waiting_permission', 'needs_attention', 'waiting_input'),
      }),
    ),
  };
}

/** What must hold over every reduction and does not. */
export function brokenInvariants(before: ControllerState, after: ControllerState): string[] {
  const broken: string[] = [];
  for (const run of runningRuns(after)) {
    // A run that has just started is compared with itself, so the checks against the past hold for
    // it.
    const old = before.runs.get(run.id) ?? run;
    if (old.status !== 'running') broken.push('an ended run runs again');
    // The order is compared by identity: even a copy with the same ids counts as a breach.
    if (run.goalRev < old.goalRev || run.participantOrder !== old.participantOrder)
      broken.push('a run went back');
    for (const now of run.participants.values()) {
      const then = old.participants.get(now.sessionId) ?? now;
      // Effects are stamped with the participant's epoch but answers are compared with the
      // phase's, so the two must agree or a fitting answer would be refused.
      if ('epoch' in now.phase && now.phase.epoch !== now.epoch) broken.push('a phase has an old epoch');
      if (now.epoch < then.epoch || now.workSeq < then.workSeq) broken.push('a participant went back');
      if (now.worktreeRoot !== then.worktreeRoot) broken.push('a participant has moved');
      if (then.phase.kind === 'exited' && now.phase.kind !== 'exited') broken.push('an agent is back');
    }
  }
  return broken;
}
