/*
 * Answers a press on a card in a run's chat: it finds the card, refuses one that is decided or
 * under way, and otherwise runs the action for its kind. Actions write their outcome on the card
 * through `close`, and the caller gets a copy of card and run. Two marks keep a card from acting
 * twice: its `status`, which must still be 'pending', and its id in `answersUnderWay`, held while
 * an action waits. A wait can outlast the run, so `updateGoal` asks `goesOn` again after each one.
 */
import type { DecisionAnswer, GoalChatConfirmResult } from '../../../shared/autopilot/answers';
import type { GoalChatConfirmRequest, GoalChatProposal } from '../../../shared/autopilot/chat';
import { type GoalRun, MAX_GOAL_CHARS, type Refused } from '../../../shared/autopilot/goalRuns';
import { say } from '../../../shared/language';
import { sanitizeAnswer } from '../../models/answers/text';
import { extractGoalReferences } from '../context/goalReferences';
import { findGoalFault } from '../context/goalText';
import { continueGoalRun, findHeld, resumeGoalRunFromContinue } from '../runs/continueRun';
import { finalizeGoalRun } from '../runs/finalize';
import { type Autopilot, refused } from '../state/autopilot';
import { copyOfRun, participantOf } from '../state/registry';
import { dispatchDirectInstructionToParticipant, emptyInstruction, notRunning } from './directInstruction';

/** A card of the chat, with its text as the user has left it. */
interface Card {
  run: GoalRun;
  proposal: GoalChatProposal;
  text: string;
}

/**
 * A kind without an entry is refused in `decide` and its card stays pending. The compiler does not
 * ask for missing entries in a Map, so a new kind has to be added here by hand.
 */
const ACTIONS = new Map<
  GoalChatProposal['kind'],
  (autopilot: Autopilot, card: Card) => Promise<DecisionAnswer>
>([
  ['stop_goal', stopGoal],
  ['update_goal', updateGoal],
  ['resume_goal', resumeGoal],
  ['steer_agent', steerAgent],
]);

/**
 * Functions, so that `say` picks the wording when a press is refused and not when the module
 * loads.
 */
const DECIDED = {
  executed: () => say('This proposed action is already executed.'),
  cancelled: () => say('This proposed action is already cancelled.'),
  failed: () => say('This proposed action is already failed.'),
};

/** Carries out or cancels what the chat has proposed. A card acts once, however often it is pressed. */
export async function confirmGoalChatProposal(
  autopilot: Autopilot,
  { goalRunId, messageId, proposalId, decision, editedText }: GoalChatConfirmRequest,
): Promise<GoalChatConfirmResult> {
  const run = autopilot.runs.find(goalRunId);
  if (!run) return refused(say('Autopilot Goal Run not found.'));
  const proposal = run.chatMessages
    ?.find(({ id }) => id === messageId)
    ?.proposals?.find(({ id }) => id === proposalId);
  if (!proposal) return refused(say('Proposed action not found.'));
  // An edited text counts even when it is empty; only a missing one falls back to the card's own.
  // So '' is refused as an instruction or a goal, while `resumeGoal` puts the reason in its place.
  const card = {
    run,
    proposal,
    text: (typeof editedText === 'string' ? editedText : (proposal.text ?? '')).trim(),
  };
  const answer = alreadyDecided(autopilot, card) ?? (await decide(autopilot, card, decision === 'cancel'));
  // Copied after the action, so the answer shows the card's final state, for refusals too, and
  // later changes to the card's fields do not reach it.
  return { ...answer, proposal: { ...proposal }, goalRun: copyOfRun(run) };
}

/**
 * Asked at the press, and again by `steerAgent` when the project's turn has come, since another
 * press may have decided the card in between.
 */
function alreadyDecided({ answersUnderWay }: Autopilot, { proposal }: Card): Refused | undefined {
  if (proposal.status !== 'pending') return refused(DECIDED[proposal.status]());
  return answersUnderWay.has(proposal.id)
    ? refused(say('This proposed action is already being processed.'))
    : undefined;
}

async function decide(autopilot: Autopilot, card: Card, cancels: boolean): Promise<DecisionAnswer> {
  // Comes before the check of the run, so a card can still be cancelled after its run has ended;
  // confirming it then would mark it failed.
  if (cancels) return close(autopilot, card, 'cancelled', 'Cancelled by user.');
  if (!autopilot.runs.goesOn(card.run)) return failAsEnded(autopilot, card);
  const { kind } = card.proposal;
  return ACTIONS.get(kind)?.(autopilot, card) ?? refused(`Unsupported proposed action "${kind}".`);
}

async function stopGoal(autopilot: Autopilot, card: Card): Promise<DecisionAnswer> {
  // First, since the end of a run cancels its open cards.
  const answer = close(autopilot, card, 'executed', 'Stopped Goal Run.');
  await finalizeGoalRun(
    autopilot,
    card.run,
    'stopped',
    card.proposal.reason || 'Stopped via Autopilot Goal Chat.',
  );
  return answer;
}

async function updateGoal(autopilot: Autopilot, card: Card): Promise<DecisionAnswer> {
  const { run, proposal, text } = card;
  if (!text) return refused(say('Updated goal text cannot be empty.'));
  const appends = proposal.updateMode === 'append';
  // Any mode but 'append', a missing one included, replaces the whole goal.
  const goal = appends ? `${run.goal.trim()}\n\n${text}` : text;
  // Taken from the goal before it changes. The new names are read from the cut text, as a file
  // named beyond the limit never gets into the goal.
  const known = extractGoalReferences(run.goal);
  // What it has named before, its agents may have deleted as they were told.
  const named = extractGoalReferences(goal.slice(0, MAX_GOAL_CHARS)).filter((name) => !known.includes(name));
  if (named.length > 0) {
    // Agents that have exited will not read the goal, so what they can reach does not matter.
    const readers = run.participants
      .filter(({ state }) => state !== 'exited')
      .map(({ title, cwd }) => ({ title, cwd }));
    const files = named.map((name) => (name.includes(' ') ? `@"${name}"` : `@${name}`)).join(' ');
    // Nothing has been changed yet, so a fault leaves the goal as it was and the card pending, to
    // be edited and pressed again.
    const fault = await whileUnderWay(autopilot, card, findGoalFault(files, readers));
    if (fault) return refused(fault);
    if (!autopilot.runs.goesOn(run)) return failAsEnded(autopilot, card);
  }
  proposal.text = text;
  // In place before `reconfirmScope` gets the run, so that it works from the new goal.
  run.goal = goal.slice(0, MAX_GOAL_CHARS);
  if (run.advancedState) {
    await whileUnderWay(autopilot, card, autopilot.flows.advanced.reconfirmScope(run));
    if (!autopilot.runs.goesOn(run)) return failAsEnded(autopilot, card);
  }
  logUpdate(autopilot, card, appends);
  autopilot.dispatchGoalFsm({ type: 'ChatProposalConfirmed', runId: run.id, kind: 'update_goal' });
  const done = appends
    ? 'Appended guidance to Goal and notified participants.'
    : 'Replaced Goal text and notified participants.';
  // A goal of exactly the limit is whole and gets no note.
  const cut =
    goal.length > MAX_GOAL_CHARS ? ` The Goal was cut to its first ${MAX_GOAL_CHARS} characters.` : '';
  const answer = close(autopilot, card, 'executed', done + cut);
  resumeGoalRunFromContinue(
    autopilot,
    run,
    `User updated Goal via Goal Chat: ${proposal.reason || text.slice(0, 140)}`,
  );
  return answer;
}

/**
 * `work` has already started when it is passed in, but the id is added before anything else can
 * run, so no press slips in between. `finally` takes it out again when the work fails, or the card
 * could not be pressed any more.
 */
function whileUnderWay<T>({ answersUnderWay }: Autopilot, { proposal }: Card, work: Promise<T>): Promise<T> {
  answersUnderWay.add(proposal.id);
  return work.finally(() => answersUnderWay.delete(proposal.id));
}

/**
 * A log entry belongs to a session, while a new goal concerns the whole run; it is filed under the
 * first participant. A run without participants gets no entry.
 */
function logUpdate({ runs }: Autopilot, { run, proposal, text }: Card, appends: boolean): void {
  const [first] = run.participants;
  if (!first) return;
  runs.appendGoalCommand(
    run,
    { ...first, id: first.sessionId },
    {
      kind: 'goal_updated',
      questionFromAgent: 'Updated via Goal Chat',
      promptSent: `${appends ? '[Appended to Goal]' : '[Replaced Goal]'} ${text}`,
      delivery: 'confirmed',
      reason: proposal.reason,
      reviewer: 'user',
    },
  );
}

async function resumeGoal(autopilot: Autopilot, card: Card): Promise<DecisionAnswer> {
  const { run, proposal, text } = card;
  // The user's text, else the reason, else a fixed sentence, so the agents are not continued with
  // an empty message.
  proposal.text = text || proposal.reason || 'User requested Autopilot to continue via Goal Chat.';
  const answer = continueGoalRun(autopilot, run.id, proposal.text);
  if (answer.ok) return close(autopilot, card, 'executed', 'Resumed Goal Run and woke available agents.');
  // They can press it again once they have sent or cleared their text.
  if (!findHeld(autopilot, run)) close(autopilot, card, 'failed', answer.error);
  return answer;
}

/** It may wait long for the project's turn, and can be cancelled until then. */
async function steerAgent(autopilot: Autopilot, card: Card): Promise<DecisionAnswer> {
  const { run, proposal } = card;
  const { sessionId = '', reason, id: proposalId } = proposal;
  const text = sanitizeAnswer(card.text);
  if (!text) return emptyInstruction();
  // Tells the press that took the card from one that was refused in `beforeSend`. Without it, the
  // refused press would remove the mark that the other one still needs.
  let isMine = false;
  const result = await dispatchDirectInstructionToParticipant(autopilot, run, sessionId, {
    text,
    source: 'user',
    commandKind: 'user_chat_steer',
    questionFromAgent: 'Confirmed instruction from Goal Chat',
    reason,
    reviewer: 'user',
    proposalId,
    supersedeAutopilot: true,
    // Two presses can both be waiting here. The first to get its turn marks the card and sends;
    // the second then finds it executed and is refused. Until the mark is set, a cancel still goes
    // through.
    beforeSend: () => {
      const refusal = alreadyDecided(autopilot, card);
      if (refusal) return refusal;
      isMine = true;
      autopilot.answersUnderWay.add(proposalId);
      proposal.text = text;
      return undefined;
    },
  });
  if (isMine) autopilot.answersUnderWay.delete(proposalId);
  if (!result.ok) {
    // A passing obstacle, such as a running agent, leaves the card pending for another try. A
    // refusal from `beforeSend` is not terminal either, so it does not overwrite what the other
    // press has decided.
    if (result.terminalFailure) close(autopilot, card, 'failed', result.error);
    return refused(result.error);
  }
  autopilot.flows.advanced.noteChatSteer(run);
  return close(
    autopilot,
    card,
    'executed',
    `Sent instruction to ${participantOf(run, sessionId)?.title ?? sessionId}.`,
  );
}

function failAsEnded(autopilot: Autopilot, card: Card): Refused {
  close(autopilot, card, 'failed', 'Goal Run is no longer running.');
  return notRunning();
}

/**
 * Sets the status whatever it was before, so callers must have made sure that the card is still
 * open. The change is announced last, when all three fields are set.
 */
function close(
  { runs }: Autopilot,
  { run, proposal }: Card,
  status: GoalChatProposal['status'],
  resultNote: string,
): { ok: true } {
  proposal.status = status;
  proposal.executedAt = new Date().toISOString();
  proposal.resultNote = resultNote;
  runs.emitGoalRunsChanged(run);
  return { ok: true };
}
