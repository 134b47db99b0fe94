/*
 * Takes the user's answer on a card and leads it to the terminal. It first makes sure that the
 * card is still pending and that the same run of the same terminal stands behind it. A reply then
 * goes to the typing code, while an approval or denial is sent here as the key of the permission
 * prompt. After the key, the steering state, the card and the run are brought up to date, in that
 * order and without a wait between them.
 */
import type { DecisionAnswer } from '../../../shared/autopilot/answers';
import type { DecisionResolveRequest, UserDecision } from '../../../shared/autopilot/decisions';
import { say } from '../../../shared/language';
import { getBlockingWorktreePeerForSession } from '../runs/worktreePeers';
import { PERMISSION_MAX_ROWS } from '../screen/excerpts';
import { requestSignature } from '../screen/permissionRequest';
import { type Autopilot, refused, type Terminal } from '../state/autopilot';
import { asksQuestionOf, closeDecision, showsPromptOf } from '../state/decisions';
import { closeAsStale, stale, worktreeInUse } from './refusals';
import { replyToDecision } from './reply';

/** The user's answer on a card. It reaches the terminal only while that still shows what the card is about. */
export async function resolveDecision(
  autopilot: Autopilot,
  { decisionId, action, replyText }: DecisionResolveRequest,
): Promise<DecisionAnswer> {
  const decision = autopilot.pendingDecisions.get(decisionId);
  // A resolved card can still be found by its id, so its status has to be tested too.
  if (decision?.status !== 'pending') return stale(say('This Autopilot request was already resolved.'));
  const session = autopilot.liveSessions.get(decision.sessionId);
  if (!session)
    return closeAsStale(autopilot, decision, say('The terminal session is no longer open.'), 'expired');
  // After a restart the prompt belonged to an earlier process, and the answer would reach a new
  // one.
  if (session.generation() !== decision.generation) {
    return closeAsStale(
      autopilot,
      decision,
      say('The terminal restarted after this request was created.'),
      'expired',
    );
  }
  if (action === 'reply') return replyToDecision(autopilot, session, decision, replyText);
  if (action === 'approve' || action === 'deny')
    return answerPermission(autopilot, session, decision, action);
  return refused(say('Unsupported decision action.'));
}

function answerPermission(
  autopilot: Autopilot,
  session: Terminal,
  decision: UserDecision,
  action: 'approve' | 'deny',
): DecisionAnswer {
  const s = autopilot.state(session.id);
  if (!showsPromptOf(session, decision)) {
    // Should the same request come back, no card stands for it any more.
    s.lastPermissionSig = '';
    return closeAsStale(autopilot, decision, whatHasChanged(session, decision));
  }
  const peer = getBlockingWorktreePeerForSession(autopilot, session);
  if (peer) return worktreeInUse(peer, session.title);
  const question = session.promptQuestion();
  // The screen still fits the card, but the dialog offers no question that a key could answer. The
  // card stays open, as the user has yet to deal with it.
  if (question === null) return refused(say('This prompt must be answered in the terminal.'));
  // Read before the key goes out, since the agent may take the prompt off the screen afterwards.
  const requestSig = requestSignature(session.readRows(PERMISSION_MAX_ROWS), question);
  // Calls the session's approve or deny. If it sends nothing, the refusal is stale but the card is
  // not closed.
  if (!session[action]()) return stale(say('Could not send permission decision to terminal.'));

  const isApproved = action === 'approve';
  s.consecutiveAutoDenies = 0;
  s.lastPermissionSig = '';
  s.usersKey = undefined;
  // An approval leaves an earlier denial standing; submitText resets the flag when a text is sent.
  s.deniedSinceSubmit ||= !isApproved;
  s.deniedRequestSig = isApproved ? undefined : requestSig;
  s.answeredByUser = { requestSig, at: Date.now() };
  closeDecision(
    autopilot,
    decision,
    'resolved_by_user',
    isApproved ? 'Approved once by user' : 'Denied by user',
  );
  // Without an active run there is nothing more to record.
  const run = autopilot.runs.getActiveGoalForSession(session.id);
  if (!run) return { ok: true };
  autopilot.dispatchGoalFsm({
    type: 'UserDecisionResolved',
    sessionId: session.id,
    decisionId: decision.id,
    action,
  });
  // A denied agent counts as idle, not as working.
  autopilot.runs.setParticipantState(run, session.id, isApproved ? 'working' : 'idle');
  autopilot.runs.appendGoalCommand(run, session, {
    kind: 'user_resolution',
    questionFromAgent: decision.promptQuestion || decision.promptExcerpt,
    promptSent: isApproved ? '[User approved once]' : '[User denied]',
    delivery: 'confirmed',
    reviewer: 'user',
  });
  return { ok: true };
}

function whatHasChanged(session: Terminal, decision: UserDecision): string {
  // Tells a prompt that has gone from one that was replaced, and only the latter is compared with
  // the card's question.
  if (session.status() !== 'waiting_permission') return say('The permission prompt is no longer active.');
  return asksQuestionOf(session, decision)
    ? say('The terminal prompt changed before your response.')
    : say('The permission prompt changed before your response.');
}
