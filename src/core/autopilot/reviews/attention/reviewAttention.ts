/*
 * Takes a terminal that needs attention from the first checks to a recorded end. A menu is
 * reviewed at once; any other screen may first have to sit out a failing service, and then queues
 * for the project's steering lock. The review captures the screen, lets fixed rules answer, and
 * asks the model only when they have nothing to say. Terminal and user may move during a wait, so
 * the hold and the screen are checked again afterwards. `s.steeringQueued`, `s.busy` and
 * `s.lastAttentionSig` mark what is queued, running or already seen.
 */
import type { UserDecision } from '../../../../shared/autopilot/decisions';
import { say } from '../../../../shared/language';
import { rowsBelowInputBox } from '../../../terminals/monitor/screen/inputFrame';
import { asksAboutProject } from '../../../terminals/monitor/screen/screenState';
import { readGoalContext } from '../../context/goalText';
import { syncSession } from '../../context/sharedContext';
import { sendKeySequence } from '../../operating/keys';
import {
  hasPeerMoved,
  isDialogCutOff,
  newToolState,
  revalidateAttentionSteering,
  showsOnlyInputBox,
} from '../../operating/toolState';
import { typeTextTool } from '../../operating/typeText';
import { wakeWorktreePeers } from '../../runs/worktreePeers';
import { dialogDetail, QUESTION_MAX_ROWS, trimRows } from '../../screen/excerpts';
import { requestHardStop } from '../../screen/permissionRequest';
import { isInteractiveMenuOrPermissionAttention } from '../../screen/questions';
import { isSameSignature, signature } from '../../screen/signature';
import { type Autopilot, GOAL_STEP_CEILING, type Terminal } from '../../state/autopilot';
import { createUserDecision } from '../../state/decisions';
import type { SessionSteeringState } from '../../state/steeringState';
import {
  defersToWorktree,
  type Hold,
  isMax,
  screenSignature,
  steeringRev,
  stillHolds,
  takeHold,
} from '../../typing/hold';
import {
  answerLimit,
  BY_RULE,
  closeReview,
  LIMIT_REACHED,
  logReview,
  mayAnswer,
  openReview,
  outcomeWithoutAction,
  RELEASE_BACKOFF_MS,
  type ReviewEnd,
  reachedLimit,
  releaseMachine,
  reportFault,
  waitsForRetry,
} from '../review';
import { type AttentionReview, lookAgain } from './attentionReview';
import { operate } from './operate';
import { recordOutcome } from './recordOutcome';

const TRUST_RE = /\bdo you trust the (?:contents|files)\b|\bquick safety check\b/i;
const TRUST_ROWS = 25;
const DRAWING_MS = 3000;
const ESCAPE = '\x1b';
const NO_LOGIN = 'Agent requires authentication';
const GO_ON = 'Please go on.';
const NEW_GOAL = 'A new goal begins. Please wait for its first step.';
const FIRST_WAIT_MS = 20_000;
const LAST_WAIT_MS = 12 * 60_000;

/** A menu is operated at once. Any other screen may lead to new work, and waits for the project's turn. */
export async function reviewAttention(
  autopilot: Autopilot,
  session: Terminal,
  s: SessionSteeringState,
  snippet: string,
): Promise<void> {
  const hold = takeHold(autopilot, session, s);
  // `steeringQueued` turns away further calls while an earlier one still waits for the lock.
  if (!hold || s.steeringQueued || !isDue(hold) || waitsForRetry(hold)) return;
  await session.flush();
  if (showsMenu(session)) return executeAttentionReview(hold, snippet);
  if (waitsForService(hold)) return;
  const { cancelled, projectKey } = syncSession(autopilot, session);
  // Looked at again because another call may have queued during the flush. Nothing is awaited
  // between this check and the next line, so only one call gets through.
  if (cancelled || s.steeringQueued) return;
  s.steeringQueued = true;
  await autopilot
    .withProjectSteeringLock(projectKey, async () => {
      // The wait for the lock may have been long, so the screen is brought up to date once more.
      await session.flush();
      await executeAttentionReview(hold, snippet, projectKey);
    })
    .catch((error) => void reportFault(hold, error));
  // The catch above turns a failure into a report, so the flag comes down after that too. Left up,
  // it would turn away later reviews of this session at the first check.
  s.steeringQueued = false;
}

/**
 * Asked twice, before the wait for the lock and again when the review begins, since any of this
 * may change in between.
 */
function isDue(hold: Hold): boolean {
  const needsAttention = hold.session.status() === 'needs_attention' && !isPermissionComing(hold);
  return mayAnswer(hold) && needsAttention && !defersToWorktree(hold);
}

/** A busy tool reports a permission well before it draws it, and the monitor reads it later still. It has its own review. */
function isPermissionComing({ autopilot, session }: Hold): boolean {
  if (session.promptQuestion() !== null) return true;
  if (session.protocolBlockedKind() !== 'permission' || showsMenu(session)) return false;
  // With a status 2 seconds old the terminal is not yet due; from 3 seconds on the screen is
  // reviewed as it is. A time that cannot be parsed gives NaN, which compares as false and holds
  // nothing up.
  return Date.now() - Date.parse(syncSession(autopilot, session).statusAt) < DRAWING_MS;
}

function showsMenu(session: Terminal): boolean {
  return isInteractiveMenuOrPermissionAttention(
    session.readRows(QUESTION_MAX_ROWS),
    session.promptQuestion(),
  );
}

/**
 * A service may be down for a while. Its agent is told to go on at once, and then ever more seldom, so that the answers
 * that are allowed last for some twenty minutes. Nobody is kept waiting by that.
 */
function waitsForService(hold: Hold): boolean {
  const { autopilot, session, s } = hold;
  // Equal counts mean that the last counted step was itself an answer to an error. A first failure
  // therefore passes without a wait.
  const hasFailedAgain = session.hasFailed() && s.answers > 0 && s.goalSteps === s.stepAfterError;
  // At the limit there is no further answer to space out; the review goes on, and `applyRules`
  // hands the matter to the user.
  if (!hasFailedAgain || reachedLimit(hold)) return false;
  const laterAnswers = Math.min(answerLimit(hold) - s.answers, GOAL_STEP_CEILING - s.goalSteps) - 1;
  // The waits grow threefold towards the last answer. With four answers left, `laterAnswers` is 3
  // and the wait 720 s / 27, about 27 s; then come 80 s, 240 s and 720 s. With five left the
  // division gives about 9 s, and the floor of 20 s holds.
  const waitMs = Math.max(FIRST_WAIT_MS, LAST_WAIT_MS / 3 ** laterAnswers);
  // Measured from the `statusAt` of the session and not from this call, so the time already gone
  // by counts.
  const remainingMs = Date.parse(syncSession(autopilot, session).statusAt) + waitMs - Date.now();
  if (remainingMs <= 0) return false;
  if (autopilot.fsmParticipant(session.id)?.phase.kind === 'settling_turn')
    autopilot.beginFsmReview(session.id, 'attention', 'needs_attention');
  // The epoch is read only now, since beginning a review just above may have changed it.
  releaseMachine(hold, autopilot.getFsmEpoch(session.id), remainingMs);
  return true;
}

/** With `projectKey` under the lock of that project. */
async function executeAttentionReview(
  { autopilot, session, s }: Hold,
  snippet: string,
  projectKey?: string,
): Promise<void> {
  // The hold of the caller may be from before the wait for the lock, so a new one is taken and
  // tested.
  const hold = takeHold(autopilot, session, s);
  if (!hold || !isDue(hold)) return;
  const context = syncSession(autopilot, session);
  // While it queued, the session may have been cancelled or have gone over to another project,
  // which the lock held here does not cover.
  if (projectKey !== undefined && (context.cancelled || context.projectKey !== projectKey)) return;
  const snapshot = session.snapshot(QUESTION_MAX_ROWS);
  const screenSig = signature(snapshot.rows);
  // Without a signature no later comparison would mean anything. It ends here, before the machine,
  // the participant state or `busy` has been touched.
  if (!screenSig) return;
  // Only the last 25 rows below the input box count, once trimmed: of 40 rows the upper 15 are not
  // searched, so the same words further up make no trust prompt.
  const isTrustPrompt = TRUST_RE.test(
    trimRows(rowsBelowInputBox(snapshot.rows)).slice(-TRUST_ROWS).join('\n'),
  );
  // `by` starts as the rule and is replaced once a model has replied, so the log names whoever
  // really judged.
  const review: AttentionReview = {
    ...openReview(hold, dialogDetail(snapshot.rows)),
    snippet,
    snapshot,
    screenSig,
    context,
    isTrustPrompt,
    kind: isTrustPrompt ? 'permission' : 'goal',
    isAfterError: session.hasFailed(),
    tools: newToolState(session),
    by: BY_RULE,
  };
  review.epoch = autopilot.beginFsmReview(session.id, 'attention', 'needs_attention');
  autopilot.runs.setParticipantState(hold.run, session.id, 'steering');
  s.busy = true;
  // An error becomes an ordinary end here, so that `closeReview` and the reset of `busy` are still
  // reached.
  const end = await judge(review, projectKey).catch((error) => lookAgain(review, reportFault(review, error)));
  if (closeReview(review, end, RELEASE_BACKOFF_MS)) wakeWorktreePeers(autopilot, hold.run, session.id);
  s.busy = false;
}

async function judge(review: AttentionReview, projectKey: string | undefined): Promise<ReviewEnd> {
  const { session, s, tools, agentGoal, globalGoal, screenSig } = review;
  // Taken before the first await, so that these numbers belong to the screen just captured and
  // show whatever happens during the waits.
  const start = { startGeneration: session.generation(), startInputRevision: session.inputRevision() };
  review.goalContext = await readGoalContext(review);
  if (!stillHolds(review) || !isNews(review, projectKey !== undefined)) return 'dropped';
  const ruled = await applyRules(review);
  if (ruled) return ruled;
  s.workObservedSinceAction = false;
  if (projectKey !== undefined) {
    // The revision is noted right before the model is asked. A review without the lock gets no
    // `steering`, which is how later steps tell that it may not count on the project's turn.
    const expectedSteeringRev = steeringRev(review);
    tools.steering = {
      ctx: review.context,
      projectKey,
      agentGoal,
      globalGoal,
      screenSig,
      ...start,
      expectedSteeringRev,
    };
  }
  const hasAnswered = await (lacksLogin(session) ? tryLogin(review) : operate(review));
  // Stale comes first: a tool that found the screen outdated also leaves little to go by, and
  // would else pass for a failed reviewer.
  if (tools.staleDiscarded) return discardStale(review);
  if (!hasAnswered) return lookAgain(review, 'failed');
  if (!stillHolds(review)) return 'dropped';
  // Asked only when nothing was sent, since the review's own input is expected to change the
  // screen.
  if (!tools.sentInput && !stillWaits(review)) return discardStale(review);
  return recordOutcome(review);
}

/** The agent may have gone on by itself while the model was asked. */
function stillWaits(review: AttentionReview): boolean {
  const { session, tools } = review;
  if (tools.steering) return revalidateAttentionSteering(review, tools.steering);
  return session.status() === 'needs_attention';
}

function isNews(review: AttentionReview, mayAssignWork: boolean): boolean {
  const { s, level, goalContext, screenSig } = review;
  // The peer's answer may leave this screen just as it was, so the old signature must go or the
  // agent would not be looked at again.
  if (mayAssignWork && s.waitingForPeer && steeringRev(review) !== s.waitingForPeerAtRev) {
    s.waitingForPeer = false;
    s.lastAttentionSig = '';
  }
  // Level, goal and wake count belong to the signature, so an unchanged screen is news again once
  // one of them changes. It is stored before the judging; an end through `lookAgain` clears it.
  const attentionSig = `${screenSig}\n${JSON.stringify([level, goalContext, s.clarificationWakeSeq])}`;
  if (isSameSignature(attentionSig, s.lastAttentionSig)) return false;
  s.lastAttentionSig = attentionSig;
  return true;
}

/** A screen that has changed without anybody's move may go on doing so. */
function discardStale(review: AttentionReview): ReviewEnd {
  // If the rows changed and no peer has moved, the end is 'failed'; if a peer moved, or the screen
  // is the same, it is 'dropped'.
  const changesByItself =
    !isSameSignature(screenSignature(review.session), review.screenSig) &&
    !hasPeerMoved(review, review.tools);
  return lookAgain(review, changesByItself ? 'failed' : 'dropped');
}

/** Answers nothing when the screen is for the model. */
async function applyRules(review: AttentionReview): Promise<ReviewEnd | undefined> {
  // The order is the rule: questions about the project and a missing login go out before the hard
  // stops, and the limit comes last, so that it cannot hide a more exact reason.
  const { autopilot, session, s, snippet, level } = review;
  if (asksAboutProject(review.snapshot.rows)) {
    const question = say('Agent asks whether to use what the project brings for it');
    return leaveToUser(review, 'tui_dialog', question, say('This prompt must be answered in the terminal.'));
  }
  // `mayHaveLogin` lets one attempt through to `tryLogin`, and only where nothing but the input
  // box shows, since text would be typed into it.
  if (lacksLogin(session) && !(s.mayHaveLogin && showsOnlyInputBox(session))) {
    const reason = 'Agent reported an authentication prompt (OSC 7501 kind=auth); human login is required.';
    return leaveToUser(review, 'tui_dialog', snippet || NO_LOGIN, reason);
  }
  // Above an input box stands the conversation, which asks for no command.
  const hardStop =
    (!showsOnlyInputBox(session) && requestHardStop(review.snapshot.rows, snippet, level, session.cwd)) ||
    (isDialogCutOff(session) && 'the request could not be read in full');
  if (hardStop) {
    const [request, reason] = [snippet || 'Interactive prompt blocked by safety rule', `Rule: ${hardStop}`];
    // A denial needs both the highest level and a session that may still deny by itself; otherwise
    // the user gets the request.
    if (!isMax(level) || !autopilot.canAutoDenyForSession(session))
      return leaveToUser(review, 'deny_intercepted', request, reason);
    // If Escape does not go in, nothing was denied, so neither the count nor the log may say so.
    if (!(await sendKeySequence(review, [ESCAPE]))) return lookAgain(review, 'dropped');
    s.consecutiveAutoDenies += 1;
    s.deniedSinceSubmit = true;
    logReview(review, { kind: 'permission', outcome: 'denied', request, reason, ...BY_RULE });
    return 'decided';
  }
  const reason = review.isTrustPrompt ? undefined : reachedLimit(review);
  if (!reason) return undefined;
  // The flag keeps the log to one entry, while the decision for the user is created each time this
  // point is reached.
  if (!s.limitLogged)
    logReview(review, {
      kind: review.kind,
      outcome: outcomeWithoutAction(review),
      request: LIMIT_REACHED,
      reason,
      ...BY_RULE,
    });
  s.limitLogged = true;
  createUserDecision(autopilot, session, {
    kind: 'question',
    triggerSource: 'circuit_breaker',
    promptQuestion: snippet || LIMIT_REACHED,
    promptExcerpt: review.detail,
    screenSignature: review.screenSig,
    autopilotReason: reason,
  });
  return 'decided';
}

function lacksLogin(session: Terminal): boolean {
  return session.protocolBlockedKind() === 'auth';
}

/** A model would read on the screen that it should log in, and open the dialog for it. */
async function tryLogin(review: AttentionReview): Promise<boolean> {
  const { s, tools } = review;
  // An agent that still owes an earlier turn is told to wait, as "go on" would send it back to
  // that turn.
  const text = s.owesEarlierTurn ? NEW_GOAL : GO_ON;
  await typeTextTool(review, tools, { text });
  // `mayHaveLogin` is used up only by text that went in; a failed attempt leaves it for another
  // review.
  if (!tools.sentInput) return false;
  s.mayHaveLogin = false;
  const reason = 'Rule: the login may be there again, since the user has let the goal go on';
  tools.finishDecision = { outcome: 'answered', request: NO_LOGIN, answer: text, reason };
  return true;
}

function leaveToUser(
  review: AttentionReview,
  triggerSource: UserDecision['triggerSource'],
  request: string,
  reason: string,
): ReviewEnd {
  // Sends nothing to the terminal. The end 'decided' leaves `lastAttentionSig` in place, so the
  // same screen is not put to the user again by the next review.
  createUserDecision(review.autopilot, review.session, {
    kind: 'permission',
    triggerSource,
    promptQuestion: request,
    promptExcerpt: review.detail,
    screenSignature: review.screenSig,
    autopilotReason: reason,
  });
  logReview(review, { kind: 'permission', outcome: 'left_to_user', request, reason, ...BY_RULE });
  return 'decided';
}
