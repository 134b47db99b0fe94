/*
 * Carries a free-text reply from a card into the agent's terminal. The checks come first, then the
 * reply is recorded as an instruction, and the caller gets its answer as soon as the text is
 * typed, while the wait, the check of the screen and the Enter still go on. Their outcome shows on
 * the card: a sent reply closes it and moves the run on, and another outcome leaves a pending card
 * open with a reason. The set of answers under way keeps a second reply out until then.
 */
import type { DecisionAnswer } from '../../../shared/autopilot/answers';
import type { ContextInstruction } from '../../../shared/autopilot/context';
import type { UserDecision } from '../../../shared/autopilot/decisions';
import { say } from '../../../shared/language';
import { sanitizeAnswer, truncateText } from '../../models/answers/text';
import { markDelivery, recordInstruction, syncSession } from '../context/sharedContext';
import { getBlockingWorktreePeerForSession } from '../runs/worktreePeers';
import { QUESTION_MAX_ROWS, trimRows } from '../screen/excerpts';
import { asksForSecret } from '../screen/questions';
import { asksForSecretOrAccount } from '../screen/secretRequest';
import { signature } from '../screen/signature';
import { type Autopilot, hasEnded, refused, type Terminal } from '../state/autopilot';
import { closeDecision, MAX_DECISION_REASON_CHARS, showsPromptOf } from '../state/decisions';
import { ANSWERED, noteKeys, notePassword } from '../state/givenKeys';
import { type Submission, submitText } from '../typing/submit';
import { closeAsStale, stale, worktreeInUse, worktreeOf } from './refusals';

/** In a card's question, and in doubt: an answer that looks like a key then stands in no file. */
const SECRET_RE =
  /(?:key|token|secret|password|passphrase|credential|\b(?:log|sign)[ -]?in|connection string)s?\b(?! (?:page|form|button|screen|field|view)s?\b)|密鑰|權杖|連線字串/i;

interface Reply {
  session: Terminal;
  decision: UserDecision;
  text: string;
  /** For the run's record. */
  shown: string;
  instruction: ContextInstruction;
  mayBeHidden: boolean;
}

/** Answers when the text is typed. Should its Enter be called off, the card stays and says why. */
export async function replyToDecision(
  autopilot: Autopilot,
  session: Terminal,
  decision: UserDecision,
  replyText: unknown,
): Promise<DecisionAnswer> {
  // A reply that is no string, or of which cleaning leaves nothing, such as a blank and a line
  // break, is refused before any state changes.
  const text = typeof replyText === 'string' ? sanitizeAnswer(replyText) : '';
  if (!text) return refused(say('Please enter a reply to send to the agent.'));
  // The id joins this set only in deliver, but nothing is awaited between here and there, so two
  // replies to one card cannot both pass.
  if (autopilot.answersUnderWay.has(decision.id))
    return refused(say('Reply submission is already in progress.'));
  if (!session.canOperateTerminal()) return stale(say('Terminal has an active draft or pending submit.'));
  if (decision.screenSignature && !showsPromptOf(session, decision)) {
    return closeAsStale(autopilot, decision, say('The terminal screen changed before your reply.'));
  }
  const peer = getBlockingWorktreePeerForSession(autopilot, session);
  if (peer) return worktreeInUse(peer, session.title);

  // The screen is read as it is now, besides the card's own text, since either may be what shows
  // that a secret is wanted.
  const asksNow = asksForSecret(trimRows(session.readRows(QUESTION_MAX_ROWS)));
  const isForSecret = asksNow || asksForSecretOn(decision);
  // The wider pattern counts here only. It has no word boundary before "secret", so
  // "channelSecret" matches too, but a match does not make the whole reply a password.
  noteKeys(text, isForSecret || SECRET_RE.test(decision.promptQuestion));
  // One word such as "swordfish" is taken for a password as a whole. "The password is ..." has
  // blanks and is left to noteKeys.
  const mayBePassword = isForSecret && !text.includes(' ');
  // What the tool takes for its prompt must not take the place of what is recorded.
  autopilot.state(session.id).awaitsPrompt = false;
  // Recorded as prepared before a key is typed; noteSent or defer later sets what became of it.
  const instruction = recordInstruction(syncSession(autopilot, session), {
    source: 'user',
    kind: 'work',
    text,
    delivery: 'prepared',
    inputRevision: session.inputRevision(),
    supersedeAutopilot: true,
  });
  if (mayBePassword) notePassword(instruction);
  const shown = mayBePassword ? ANSWERED : text;
  // submitText heeds this only while the agent shows no dialog of its own, so a dialog must still
  // show the text.
  const mayBeHidden = asksNow || mayBePassword;
  // The promise settles once: with ok when the text is typed, or with the refusal if it never was.
  // What deliver returns after the typing is dropped, which is why defer writes the reason on the
  // card.
  return new Promise((answer, fail) => {
    deliver(autopilot, { session, decision, text, shown, instruction, mayBeHidden }, () =>
      answer({ ok: true }),
    ).then(answer, fail);
  });
}

function asksForSecretOn({ promptQuestion, promptExcerpt }: UserDecision): boolean {
  const asked = `${promptQuestion}\n\n${promptExcerpt}`;
  return asksForSecretOrAccount(asked, asked);
}

async function deliver(autopilot: Autopilot, reply: Reply, onTyped: () => void): Promise<DecisionAnswer> {
  const { session, decision, text } = reply;
  const s = autopilot.state(session.id);
  const seq = s.inputSeq;
  // Taken before typing, because the agent may be at work before noteSent runs.
  const baselineWorkSeq = session.workSeq();
  const run = autopilot.runs.getActiveGoalForSession(session.id);
  if (run) autopilot.runs.setParticipantState(run, session.id, 'steering');
  autopilot.answersUnderWay.add(decision.id);
  autopilot.changed.sharedContexts();
  const submission = await submitText(session, s, text, {
    mustShow: true,
    mayBeHidden: reply.mayBeHidden,
    onTyped,
    // Asked again after the waits. The reply is called off if the card was closed, the session's
    // state was dropped or replaced, other input raised inputSeq, or a peer took the worktree.
    mayGoOn: () =>
      decision.status === 'pending' &&
      autopilot.states.get(session.id) === s &&
      s.inputSeq === seq &&
      !getBlockingWorktreePeerForSession(autopilot, session),
  });
  // Freed whatever the outcome, or a deferred card would refuse each further reply.
  autopilot.answersUnderWay.delete(decision.id);
  autopilot.changed.sharedContexts();
  if (submission.outcome !== 'sent') return defer(autopilot, reply, submission);
  noteSent(autopilot, reply, baselineWorkSeq);
  autopilot.bumpProjectSteeringRev(session.id);
  return { ok: true };
}

/** The agent may be at work already, and the card closed for that: a menu needs no Enter. */
function noteSent(
  autopilot: Autopilot,
  { session, decision, text, shown, instruction }: Reply,
  baselineWorkSeq: number,
): void {
  const sessionId = session.id;
  const s = autopilot.state(sessionId);
  markDelivery([instruction], 'sent');
  s.noteUserInstruction();
  s.consecutiveAutoDenies = 0;
  s.lastAttentionSig = '';
  // Uses the shown form, so a password leaves only its placeholder in the summary.
  closeDecision(autopilot, decision, 'resolved_by_user', `Replied: ${shown.slice(0, 120)}`);
  const run = autopilot.runs.getActiveGoalForSession(sessionId);
  if (!run) return;
  s.lastWorkBaselineSeq = baselineWorkSeq;
  autopilot.dispatchGoalFsm({
    type: 'UserDecisionResolved',
    sessionId,
    decisionId: decision.id,
    action: 'reply',
  });
  // Read between the two events, so that the second one and the confirmation carry the epoch that
  // holds once the card is resolved.
  const epoch = autopilot.getFsmEpoch(sessionId);
  // Dispatched without a delay of its own: submitText has already waited, and has pressed Enter or
  // seen a menu take the key.
  autopilot.dispatchGoalFsm({ type: 'EnterDelayFired', sessionId, epoch, failed: false });
  autopilot.runs.setParticipantState(run, sessionId, 'working');
  autopilot.runs.appendGoalCommand(run, session, {
    kind: 'user_resolution',
    questionFromAgent: decision.promptQuestion || decision.promptExcerpt,
    promptSent: shown,
    delivery: 'sent',
    reviewer: 'user',
  });
  autopilot.flows.schedulePostActionConfirm(session, s, {
    seq: s.inputSeq,
    kind: 'goal',
    decision: 'answer',
    typedAnswer: shown === text ? text : undefined,
    actionSummary: `Sent user reply "${shown}"`,
    baselineWorkSeq,
    instructionId: instruction.id,
    fsmEpoch: epoch || undefined,
  });
}

/** The card can be answered again, on the screen as it is now. */
function defer(
  autopilot: Autopilot,
  { session, decision, instruction }: Reply,
  submission: Submission,
): DecisionAnswer {
  // Even a text that was taken back counts as uncertain, not as unsent.
  markDelivery([instruction], 'uncertain');
  const reason = whyDeferred(autopilot, session, submission);
  if (decision.status === 'pending' && !hasEnded(session)) {
    // The screen may have changed since the card was made. Without a fresh signature, the next
    // reply would find another prompt and close the card as stale.
    decision.screenSignature = screenSignatureOf(session);
    if (reason) decision.autopilotReason = truncateText(reason, MAX_DECISION_REASON_CHARS);
    autopilot.changed.decisions();
  }
  autopilot.runs.syncFsmStateToGoalRuns(autopilot.fsmQueue.getState());
  return refused(reason ?? say('Could not submit reply to terminal.'));
}

function whyDeferred(autopilot: Autopilot, session: Terminal, submission: Submission): string | undefined {
  // Asked first, because a peer that became active makes submitText answer "calledOff", which
  // carries no error to show.
  const peer = getBlockingWorktreePeerForSession(autopilot, session);
  if (peer)
    return say(
      'Reply deferred: {peer} became active in the same worktree ({worktree}). Send again once it finishes.',
      { peer: peer.title, worktree: worktreeOf(peer) },
    );
  if (submission.outcome === 'notShown') {
    return say(
      'Reply not submitted: terminal composer text was truncated or did not match the full reply; retry or send directly in terminal.',
    );
  }
  if (submission.outcome === 'notCleared') {
    return say(
      'Could not replace the previous deferred reply draft in the terminal; clear the terminal input and try again.',
    );
  }
  // A reply called off for another cause has no reason: the card keeps the one it had, and the
  // caller gets the general message.
  return 'error' in submission ? submission.error : undefined;
}

function screenSignatureOf(session: Terminal): string {
  return signature(session.readRows(QUESTION_MAX_ROWS));
}
