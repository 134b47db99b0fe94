/*
 * Types a text into an agent's terminal without a review having led to it. Under the project's
 * steering lock it asks `beforeSend`, lets `findTarget` check run, agent and worktree, and hands
 * over to `send`. `announce` then records the instruction as 'prepared' before a key is typed, and
 * the same records turn 'sent' or 'uncertain' afterwards. A refusal before `send` leaves no
 * record; a failure within it ends in `giveUp`.
 */
import type { ContextInstruction } from '../../../shared/autopilot/context';
import type { GoalCommand, GoalCommandKind, GoalRun, Refused } from '../../../shared/autopilot/goalRuns';
import { say } from '../../../shared/language';
import { sanitizeAnswer } from '../../models/answers/text';
import { markDelivery, recordInstruction, setWorkMessage, syncSession } from '../context/sharedContext';
import { draftInTheWay } from '../runs/continueRun';
import { getBlockingWorktreePeer, wakeWorktreePeers } from '../runs/worktreePeers';
import { type Autopilot, hasEnded, isIdle, refused, type Terminal } from '../state/autopilot';
import { autoResolveDecisionsForSession } from '../state/decisions';
import { participantOf } from '../state/registry';
import { type Submission, submitText } from '../typing/submit';
import { worktreeInUse } from '../userAnswers/refusals';

export const emptyInstruction = () => refused(say('Instruction text cannot be empty.'));
export const notRunning = () => refused(say('Only an active running Goal can execute actions.'));

export interface DirectInstructionOptions
  extends Pick<GoalCommand, 'questionFromAgent' | 'reason' | 'reviewer'> {
  text: string;
  source: 'user' | 'autopilot';
  commandKind: GoalCommandKind;
  /** Of the chat's card that it comes from. */
  proposalId?: string;
  supersedeAutopilot?: boolean;
  /** Asked first when the project's turn has come. */
  beforeSend?(): Refused | undefined;
}

export type DirectInstructionResult =
  | { ok: true; delivery: 'sent'; command: GoalCommand }
  /** `terminalFailure`: another try is of no use, or the text may have reached the terminal. */
  | (Refused & { terminalFailure?: boolean; delivery?: 'uncertain'; command?: GoalCommand });

/** An instruction on its way. */
interface Delivery {
  run: GoalRun;
  session: Terminal;
  instruction: ContextInstruction;
  command: GoalCommand;
  /**
   * Read once the machine has been told of the instruction, and handed back with
   * `EnterDelayFired`.
   */
  epoch: number;
}

/** Types an instruction that no review has led to. Takes the project's turn: never call it while holding that. */
export async function dispatchDirectInstructionToParticipant(
  autopilot: Autopilot,
  run: GoalRun,
  sessionId: string,
  options: DirectInstructionOptions,
): Promise<DirectInstructionResult> {
  // Cleaned before the lock is asked for, so an empty text is refused without waiting.
  const text = sanitizeAnswer(options.text);
  if (!text) return emptyInstruction();
  return autopilot.withProjectSteeringLock(run.projectKey, async () => {
    // Everything is checked inside the lock, as run and terminal may have changed during the wait.
    // A refusal from `beforeSend` skips the search for a target. The promise of `send` is returned
    // to the lock, so it settles only when the typing is over.
    const target = options.beforeSend?.() ?? findTarget(autopilot, run, sessionId);
    return target.ok ? send(autopilot, run, target.session, { ...options, text }) : target;
  });
}

function findTarget(
  autopilot: Autopilot,
  run: GoalRun,
  sessionId: string,
): { ok: true; session: Terminal } | (Refused & { terminalFailure?: boolean }) {
  // Marks what waiting cannot mend: an ended run, a missing agent, a closed terminal. The other
  // refusals go without the mark, and a chat card then stays open for another press.
  const forGood = (refusal: Refused) => ({ ...refusal, terminalFailure: true });
  if (run.status !== 'running') return forGood(notRunning());
  const phase = run.advancedState?.phase;
  if (phase === 'verifying_gates' || phase === 'aborting_gates') {
    return refused(
      say(
        'Deterministic verification gates are currently running for {tag}. Wait for them to finish before sending a new instruction.',
        { tag: run.tag },
      ),
    );
  }
  const title = participantOf(run, sessionId)?.title;
  // Compared with undefined, as a participant with an empty title is still a participant.
  if (title === undefined)
    return forGood(refused(say('Target agent is not participating in this Goal Run.')));
  const session = autopilot.liveSessions.get(sessionId);
  if (!session || hasEnded(session))
    return forGood(refused(say('Agent {title} is no longer running.', { title })));
  const obstacle = obstacleIn(autopilot, session, title);
  if (obstacle) return refused(obstacle);
  // Asked last, when the agent itself is free: another agent may be at work in the same worktree.
  const peer = getBlockingWorktreePeer(autopilot, run, sessionId);
  return peer ? worktreeInUse(peer, title, 'steering') : { ok: true, session };
}

/**
 * The order decides which reason the user reads: a draft is named before a running agent, and that
 * before the general "not idle". An agent idle at its prompt can still be under review, hence the
 * last check.
 */
function obstacleIn(autopilot: Autopilot, session: Terminal, title: string): string | undefined {
  const status = session.status();
  if (!session.canOperateTerminal()) return draftInTheWay(title);
  if (status === 'running')
    return say(
      '{title} is currently running. Wait for it to finish or stop it before sending a new instruction.',
      { title },
    );
  if (!isIdle(session)) {
    return say(
      '{title} is not at an idle input prompt ({status}). Resolve its active prompt or wait until it is idle before sending a new instruction.',
      { title, status },
    );
  }
  return autopilot.state(session.id).busy
    ? say('{title} is currently being reviewed by Autopilot. Retry in a moment.', { title })
    : undefined;
}

async function send(
  autopilot: Autopilot,
  run: GoalRun,
  session: Terminal,
  options: DirectInstructionOptions,
): Promise<DirectInstructionResult> {
  const { text } = options;
  const sessionId = session.id;
  const s = autopilot.state(sessionId);
  s.callOff();
  s.noteUserInstruction();
  s.lastAnswer = text;
  s.lastWorkBaselineSeq = session.workSeq();
  // Kept in constants after the calls above: `stillOwns` is asked about this `seq` during the
  // typing, and the follow-up check gets the same two numbers even if `s` has moved on by then.
  const { inputSeq: seq, lastWorkBaselineSeq: baselineWorkSeq } = s;
  const delivery = announce(autopilot, run, session, options);
  const { instruction, command, epoch } = delivery;

  // `mayGoOn` lets the submission stop when anything has changed since `announce`: the run, who
  // owns the input, the instruction's delivery, the context or the worktree. If the run is stopped
  // before Enter, the first condition fails and nothing is submitted.
  const submission = await submitText(session, s, text, {
    mayGoOn: () =>
      run.status === 'running' &&
      autopilot.stillOwns(session, s, seq) &&
      instruction.delivery === 'prepared' &&
      !autopilot.sharedContexts.get(sessionId)?.cancelled &&
      !getBlockingWorktreePeer(autopilot, run, sessionId),
  });
  // Anything short of 'sent' counts as uncertain, even a submission called off in time, since some
  // of the text may have been typed. Command and instruction get the same value, so log and
  // context agree.
  command.delivery = submission.outcome === 'sent' ? 'sent' : 'uncertain';
  markDelivery([instruction], command.delivery);
  autopilot.runs.emitGoalRunsChanged(run);
  autopilot.changed.sharedContexts();
  if (submission.outcome !== 'sent') return giveUp(autopilot, delivery, submission);

  autopilot.dispatchGoalFsm({ type: 'EnterDelayFired', sessionId, epoch, failed: false });
  const by = options.proposalId ? 'confirmed Goal Chat instruction' : 'direct steering instruction';
  // Only after Enter, so that a failed delivery leaves the agent's open decisions alone.
  autoResolveDecisionsForSession(autopilot, sessionId, 'resolved_in_terminal', `Superseded by ${by}`);
  // The baseline dates from before the typing, so work that follows can be told from earlier work.
  // An epoch of 0 is passed on as none.
  autopilot.flows.schedulePostActionConfirm(session, s, {
    seq,
    kind: 'goal',
    decision: 'answer',
    typedAnswer: text,
    actionSummary: `Sent instruction "${text}"`,
    baselineWorkSeq,
    instructionId: instruction.id,
    fsmEpoch: epoch || undefined,
  });
  return { ok: true, delivery: 'sent', command };
}

/** Tells the shared context, the run's log and the state machine, before anything is typed. */
function announce(
  autopilot: Autopilot,
  run: GoalRun,
  session: Terminal,
  options: DirectInstructionOptions,
): Delivery {
  const {
    text,
    source,
    supersedeAutopilot,
    commandKind: kind,
    questionFromAgent,
    reason,
    reviewer,
  } = options;
  const sessionId = session.id;
  autopilot.runs.goalContinueHints.delete(run.id);
  const context = syncSession(autopilot, session);
  // Cleared before the typing starts; a `cancelled` left from earlier would make `mayGoOn` refuse
  // this instruction too.
  context.cancelled = false;
  context.needsRevalidation = false;
  const inputRevision = session.inputRevision();
  const instruction = recordInstruction(context, {
    source,
    kind: 'work',
    text,
    delivery: 'prepared',
    inputRevision,
    supersedeAutopilot,
  });
  setWorkMessage(context, 'dashboard.work.assigned', text);
  autopilot.changed.sharedContexts();
  const facts = { kind, questionFromAgent, reason, reviewer };
  // The log's own entry is kept, since `send` later changes its `delivery` in place.
  const command = autopilot.runs.appendGoalCommand(run, session, {
    ...facts,
    promptSent: text,
    delivery: 'prepared',
  });
  autopilot.dispatchGoalFsm({
    type: 'ChatProposalConfirmed',
    runId: run.id,
    kind: 'steer_agent',
    sessionId,
    text,
  });
  // Only now: any earlier event could start a review of this participant, and the machine would refuse the instruction.
  autopilot.bumpProjectSteeringRev(run);
  autopilot.runs.setParticipantState(run, sessionId, 'working');
  // The epoch is read last, after the event above has been dispatched, so that it belongs to this
  // instruction and not to the state before it.
  return { run, session, instruction, command, epoch: autopilot.getFsmEpoch(sessionId) };
}

function giveUp(
  autopilot: Autopilot,
  { run, session, command, epoch }: Delivery,
  submission: Submission,
): DirectInstructionResult {
  const sessionId = session.id;
  // `mayGoOn` answers only yes or no, so the peer is looked for again to name it. With a peer, the
  // agent is set to wait for the worktree. Without one, the machine learns of the failure and the
  // peers are woken, as this agent no longer holds them up. A run that has ended gets neither.
  const peer = run.status === 'running' ? getBlockingWorktreePeer(autopilot, run, sessionId) : undefined;
  if (peer) {
    autopilot.runs.setParticipantState(run, sessionId, 'waiting_worktree');
  } else if (run.status === 'running') {
    autopilot.dispatchGoalFsm({ type: 'EnterDelayFired', sessionId, epoch, failed: true });
    wakeWorktreePeers(autopilot, run, sessionId);
  }
  const calledOff = peer
    ? say('Submission aborted: {peer} became active in the same worktree.', { peer: peer.title })
    : say('Submission aborted because session or Goal state changed before Enter.');
  // An error of the submission itself says more than the general message, so it goes first.
  const error = 'error' in submission ? submission.error : calledOff;
  // Terminal, because the text may already have reached the agent and a second try could give it
  // twice. `steerAgent` therefore closes its card as failed.
  return { ok: false, error, terminalFailure: true, delivery: 'uncertain', command };
}
