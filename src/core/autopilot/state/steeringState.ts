import type { PtyStatus } from '../../../shared/terminals/records';
import type { AutopilotSession } from '../../terminals/autopilot/autopilotSession';
import type { ClarificationUpdate } from './records';
import { RetryDelay } from './retryDelay';

const KEY_HOLD_MS = 3000;
/** A busy tool may take its time to stop a turn. */
const STOP_MS = 1500;

/**
 * How long a key of the user keeps the Autopilot out, besides the draft that it may leave: for a moment, as long as the
 * agent has the status in which it came, or until the agent works again.
 */
export type KeyHold = 'moment' | PtyStatus | 'rest';

type Steered = Pick<AutopilotSession, 'status' | 'protocolBlockedKind' | 'inputBox'>;

/** What the Autopilot remembers of one terminal while it steers. Never stored. */
export class SessionSteeringState {
  /** Rises whenever the terminal changes hands. Whoever began under an older number must not act any more. */
  inputSeq = 0;
  private inHand = new AbortController();

  // What the agent has done
  /** It has worked, or asked for a permission, since its last turn was booked. */
  sawWork = false;
  workObservedSinceAction = false;
  lastWorkBaselineSeq = 0;
  lastWorkStartedAt: string | undefined;
  lastTurnReply: string | undefined;
  /** Lines about a cancelled turn that stood there before the run was started or continued. */
  ignoreCancellationScreenSig: string | undefined;
  /** The tools print the same lines after a denial by the Autopilot or a decision card. */
  deniedSinceSubmit = false;

  // What the user has done
  /** Their last key since the agent last worked, and since when a key of theirs has left it at rest. */
  usersKey: { at: number; hold: KeyHold; restsSince?: number } | undefined;
  /** That key has given the agent something to do. */
  lastUserInputSubmitted = false;
  /** What they have submitted is the agent's next prompt: none was in its queue. */
  awaitsPrompt = false;
  /** The last command that has set the agent to work, such as one from `.claude/commands`. */
  workingCommand: string | undefined;
  /** They have let a run go on while the agent lacked its login. It may be there again: only its next work tells. */
  mayHaveLogin = false;
  /** What its missing login has kept the agent from is older than its run, and may no longer be wanted. */
  owesEarlierTurn = false;
  /** They have last submitted a command such as /status, and the agent has not worked since. */
  hasUsersCommand = false;
  /** Since the Autopilot last submitted a text, or the run began, they have pressed no key that can stop a turn. */
  unstoppedSinceText = false;
  lastUserInputWorkSeq = 0;

  // What is under way
  /** A text that got no Enter, and may still stand in the input box. */
  calledOff: { text: string; generation: string; inputRevision: number } | undefined;
  textsTyped = 0;
  /** The request that was denied last, for as long as it stands: the key may have been lost. */
  deniedRequestSig: string | undefined;
  /** The request that the user has answered on a card, for as long as it stands: a busy agent takes the key late. */
  answeredByUser: { requestSig: string; at: number } | undefined;
  /** A review or a recovery acts on the terminal. */
  busy = false;
  /** A review waits for the project's turn, or has it. */
  steeringQueued = false;
  /** The wait before a review. */
  timer: NodeJS.Timeout | undefined;
  confirmTimer: NodeJS.Timeout | undefined;
  clarificationTimer: NodeJS.Timeout | undefined;
  waitingForPeer = false;
  waitingForPeerAtRev = 0;
  clarificationWakeSeq = 0;
  /** What peers have answered to this agent's questions, until a review of its turn has decided with it. */
  peerAnswers: readonly ClarificationUpdate[] = [];

  // What has been reviewed, and is not reviewed again
  lastQuestionSig = '';
  lastAttentionSig = '';
  lastPermissionSig = '';
  lastIdleReviewRev = -1;
  lastReviewedWorkSeq = -1;
  /** After a review that has brought no verdict. */
  readonly retry = new RetryDelay();

  // What has been logged, and is not logged again
  failedGoalSig = '';
  failedPermissionSig = '';
  limitLogged = false;

  // Budgets. The state machine counts answers and steps too, and resets them at other times.
  lastAnswer = '';
  answers = 0;
  goalSteps = 0;
  /** The last of these steps that has told the agent to go on after an error. */
  stepAfterError = 0;
  confirmRetries = 0;
  /** The last approved request, and how often in a row it has come back at once. */
  lastApproval: { requestSig: string; at: number; repeats: number } | undefined;
  consecutiveAutoDenies = 0;
  consecutiveNoProgress = 0;

  // The watchdog
  runningSinceAt: number | undefined;
  stuckSinceAt: number | undefined;
  lastHealthCheckAt: number | undefined;
  lastHealthCheckScreen: string | undefined;
  healthCheckInFlight = false;
  consecutiveStalledChecks = 0;

  /** Fires when `inputSeq` rises: no answer of a model can be acted on then, and others wait for their turn. */
  get lost(): AbortSignal {
    return this.inHand.signal;
  }

  changeHands(): void {
    this.inputSeq += 1;
    this.inHand.abort();
    this.inHand = new AbortController();
  }

  /** The Autopilot leaves the terminal alone after a key of the user. */
  isLeftToUser(session: Pick<AutopilotSession, 'rawStatus' | 'hasFailed'>): boolean {
    if (!this.usersKey) return false;
    const { at, hold } = this.usersKey;
    const isStanding = hold === session.rawStatus() && !session.hasFailed();
    return hold === 'rest' || isStanding || Date.now() - at < KEY_HOLD_MS;
  }

  /** The agent works, or asks for a permission. */
  noteWork(session: Pick<AutopilotSession, 'workSeq' | 'runsOwnCommand'>): void {
    this.hasUsersCommand = false;
    this.mayHaveLogin = false;
    this.clearTimers('timer');
    if (this.isStillStopped(session)) return;
    if (!this.sawWork) this.openBooks(session.workSeq(), Date.now());
    this.usersKey = undefined;
    this.lastUserInputSubmitted = false;
  }

  /**
   * The user has stopped the agent, and only the tool itself has worked since, for a "/compact" or "!git status". A key in
   * the middle of a turn that goes on has answered a permission, or closed something, and stopped nothing.
   */
  isStillStopped(session: Pick<AutopilotSession, 'runsOwnCommand'>): boolean {
    return !this.sawWork && this.usersKey?.hold === 'rest' && session.runsOwnCommand();
  }

  /** A turn has begun: only what comes after this is its result. */
  openBooks(workSeq: number, at: number): void {
    this.sawWork = true;
    this.lastWorkBaselineSeq = workSeq;
    this.lastWorkStartedAt = new Date(at).toISOString();
  }

  /** A turn that went on for so long, and then was done or asked, was not stopped: Escape has closed a menu or a list. */
  noteUnstopped(): void {
    const { usersKey } = this;
    if (usersKey?.restsSince !== undefined && Date.now() - usersKey.restsSince > STOP_MS)
      this.usersKey = { at: usersKey.at, hold: 'moment' };
  }

  /** Another agent runs in the terminal now, to which the user has said nothing yet. */
  forgetAgent(): void {
    this.allowTurnReview();
    this.clearTimers('confirmTimer');
    this.sawWork = false;
    this.usersKey = undefined;
    this.unstoppedSinceText = true;
    this.lastUserInputSubmitted = false;
    this.hasUsersCommand = false;
    this.lastTurnReply = undefined;
  }

  /** The user has pressed a key: all that was under way is called off, and the budgets begin anew. */
  yieldToUser(workSeq: number, hold: KeyHold): void {
    this.changeHands();
    const at = Date.now();
    const restsSince = hold === 'rest' ? at : this.usersKey?.restsSince;
    this.usersKey = { at, hold: restsSince === undefined ? hold : 'rest', restsSince };
    if (hold !== 'moment') this.unstoppedSinceText = false;
    this.lastUserInputSubmitted = false;
    this.lastUserInputWorkSeq = workSeq;
    this.waitingForPeer = false;
    this.clearTimers();
    this.confirmRetries = 0;
    this.answers = 0;
    this.goalSteps = 0;
    this.stepAfterError = 0;
    this.consecutiveAutoDenies = 0;
    this.consecutiveNoProgress = 0;
    this.lastQuestionSig = '';
    this.lastAttentionSig = '';
    this.lastAnswer = '';
    this.lastTurnReply = undefined;
    this.limitLogged = false;
    this.retry.reset();
  }

  /** Whatever is under way for the terminal must not act any more. */
  callOff(): void {
    this.changeHands();
    this.waitingForPeer = false;
    this.clearTimers();
  }

  /** Nothing of an earlier run counts in a new one. */
  joinRun(session: Steered): void {
    const isWorking = session.status() === 'running';
    this.callOff();
    this.renewBudgets(session);
    this.owesEarlierTurn = session.protocolBlockedKind() === 'auth';
    this.forgetReviews();
    this.peerAnswers = [];
    this.sawWork = isWorking;
    this.unstoppedSinceText = true;
    this.lastTurnReply = undefined;
    this.consecutiveAutoDenies = 0;
    this.lastReviewedWorkSeq = -1;
    this.runningSinceAt = isWorking ? Date.now() : undefined;
    this.lastHealthCheckAt = undefined;
    this.lastHealthCheckScreen = undefined;
    this.healthCheckInFlight = false;
    this.consecutiveStalledChecks = 0;
  }

  /** The user has told the run to go on. */
  renewBudgets(session: Steered): void {
    this.mayHaveLogin = session.protocolBlockedKind() === 'auth' && session.inputBox() !== undefined;
    this.clearTimers('confirmTimer');
    this.retry.reset();
    this.usersKey = undefined;
    this.lastAnswer = '';
    this.answers = 0;
    this.goalSteps = 0;
    this.stepAfterError = 0;
    this.consecutiveNoProgress = 0;
    this.confirmRetries = 0;
    this.limitLogged = false;
  }

  /** An instruction that no review has led to: from a card, or from the plan's gates. */
  noteUserInstruction(): void {
    this.retry.reset();
    this.workObservedSinceAction = false;
    this.usersKey = undefined;
    this.lastQuestionSig = '';
    this.answers = 0;
    this.consecutiveNoProgress = 0;
    this.limitLogged = false;
  }

  /** Whatever the terminal shows may be reviewed once more. */
  forgetReviews(): void {
    this.allowTurnReview();
    this.waitingForPeer = false;
    this.lastPermissionSig = '';
    this.lastAttentionSig = '';
    this.failedGoalSig = '';
  }

  /** The same screen may be reviewed once more. */
  allowTurnReview(): void {
    this.lastQuestionSig = '';
    this.lastIdleReviewRev = -1;
  }

  /** What it has waited for has come, or will not. */
  endPeerWait(): void {
    this.lastQuestionSig = '';
    this.waitingForPeer = false;
    this.clarificationWakeSeq += 1;
  }

  /** Takes the place of the timer of that name. It does not keep the process alive. */
  startTimer(name: TimerName, delayMs: number, fire: () => void): void {
    this.clearTimers(name);
    this[name] = setTimeout(() => {
      this[name] = undefined;
      fire();
    }, delayMs).unref();
  }

  /** Without a name, all of them. */
  clearTimers(...names: TimerName[]): void {
    for (const name of names.length > 0 ? names : TIMERS) {
      clearTimeout(this[name]);
      this[name] = undefined;
    }
  }
}

const TIMERS = ['timer', 'confirmTimer', 'clarificationTimer'] as const;
type TimerName = (typeof TIMERS)[number];

/** A status that has come in the middle of a calibration. */
export interface HeldIntake {
  sessionId: string;
  takeIn(): void;
}
