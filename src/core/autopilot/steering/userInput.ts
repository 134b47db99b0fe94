import type { ContextInstruction } from '../../../shared/autopilot/context';
import { truncateText } from '../../models/answers/text';
import { stopsTurn } from '../../terminals/input/stopKey';
import { DRAWN_MS } from '../../terminals/input/terminalInputGate';
import { isTerminalReport } from '../../terminals/input/terminalReport';
import { asksAboutProject } from '../../terminals/monitor/screen/screenState';
import { cancelClarificationsForTarget, wakeWaitingPeersInProject } from '../context/clarifications';
import {
  currentInstruction,
  markDelivery,
  recordInstruction,
  setWorkMessage,
  syncSession,
} from '../context/sharedContext';
import { trimRows } from '../screen/excerpts';
import { findMenu } from '../screen/menu';
import { asksForSecret } from '../screen/questions';
import { extractLastSubmittedPrompt } from '../screen/turn';
import { type Autopilot, hasEnded, type Terminal } from '../state/autopilot';
import { autoResolveDecisionsForSession } from '../state/decisions';
import { MAX_INSTRUCTION_CHARS, MAX_INSTRUCTIONS_PER_AGENT, type SharedContext } from '../state/records';
import type { KeyHold, SessionSteeringState } from '../state/steeringState';
import { goOnWithout } from './intake';
import { recordCancellation } from './turnEnd';

const CTRL_C = '\x03';
const ENTER = '\r';
/** Shift+Tab, PageUp, PageDown and Ctrl-O only change what is shown. */
const PASSIVE_NAV_CONTROL_RE = /^(?:\x1b\[Z|\x1b\[[56]~|\x0f)+$/;
const UNKNOWN_INSTRUCTION = 'Manual user instruction (inspect terminal)';
const PROMPT_ROWS = 20;
/** A prompt may stand at the top of a tall terminal. */
const SCREEN_ROWS = 240;

/**
 * The person at the terminal always wins: whatever was under way for it is called off. Without `data`, somebody else
 * types there now. Answers the instruction that the keys have submitted.
 */
export function noteUserInput(
  autopilot: Autopilot,
  sessionId: string,
  data?: string,
  submittedTexts: string[] = [],
  submitted = data?.includes('\r'),
): ContextInstruction | undefined {
  const session = autopilot.liveSessions.get(sessionId);
  const context = autopilot.sharedContexts.get(sessionId);
  if (!session || !context) return undefined;
  if (data !== undefined && (isTerminalReport(data) || PASSIVE_NAV_CONTROL_RE.test(data))) return undefined;
  const s = autopilot.state(sessionId);
  const lastKeyAt = s.usersKey?.at;
  s.yieldToUser(session.workSeq(), holdOf(session, s, data));
  const summary = 'Resolved directly in terminal by user';
  autoResolveDecisionsForSession(autopilot, sessionId, 'resolved_in_terminal', summary);
  // There the first Ctrl+C stops nothing, and Claude Code goes on asking.
  if (data === CTRL_C && !asksAboutProject(session.readRows(PROMPT_ROWS))) {
    noteInterruption(autopilot, context);
  } else if (data !== undefined && session.status() !== 'waiting_permission') {
    if (submitted) return noteSubmission(autopilot, session, submittedTexts, lastKeyAt);
    context.activeDraft = session.hasActiveDraft();
    const inputKind = context.activeDraft ? 'draft_started' : 'draft_cleared';
    autopilot.dispatchGoalFsm({ type: 'UserInput', sessionId, inputKind });
  }
  return undefined;
}

function holdOf(session: Terminal, { hasUsersCommand }: SessionSteeringState, data = ''): KeyHold {
  const status = session.rawStatus();
  const isAsked = status === 'waiting_permission' || status === 'needs_attention';
  const isAnswer = data === ENTER || stopsTurn(data);
  // It may outlast the answer, and the next such question may follow.
  if (isAnswer && asksAboutProject(session.readRows(PROMPT_ROWS))) return 'moment';
  // What an agent asks before its first task is answered without any work, also with Escape.
  if (isAsked && session.isNew() && data !== CTRL_C) return status;
  // Escape then closes what they have opened, or the list of completions for what they write, and stops no turn.
  const closes = status !== 'running' && (hasUsersCommand || session.hasActiveDraft());
  if (status === 'waiting_permission' || (stopsTurn(data) && !closes)) return 'rest';
  return isAsked ? status : 'moment';
}

function noteInterruption(autopilot: Autopilot, context: SharedContext): void {
  const { sessionId } = context;
  // The line that the agent prints now counts, whatever stood there before.
  const s = autopilot.state(sessionId);
  s.ignoreCancellationScreenSig = undefined;
  s.deniedSinceSubmit = false;
  recordCancellation(context, 'dashboard.work.interrupted', 'User interrupted/cancelled work (Ctrl+C)');
  cancelClarificationsForTarget(autopilot, sessionId, 'User cancelled session');
  autopilot.dispatchGoalFsm({ type: 'UserInput', sessionId, inputKind: 'ctrl_c' });
  autopilot.changed.sharedContexts();
}

function noteSubmission(
  autopilot: Autopilot,
  session: Terminal,
  texts: string[],
  lastKeyAt = 0,
): ContextInstruction | undefined {
  const sessionId = session.id;
  const s = autopilot.state(sessionId);
  s.lastUserInputSubmitted = texts.length > 0 || session.inputBox()?.text !== '';
  const isSecret = mayBeSecret(session);
  s.awaitsPrompt = !isSecret && session.rawStatus() !== 'running';
  s.hasUsersCommand = texts.at(-1)?.startsWith('/') === true;
  const hasTrailingDraft = session.hasActiveDraft();
  autopilot.dispatchGoalFsm({ type: 'UserInput', sessionId, inputKind: 'submitted', hasTrailingDraft });
  // An earlier key may have put a text into the input box that does not show yet.
  const isNothing = !s.lastUserInputSubmitted && Date.now() - lastKeyAt >= DRAWN_MS;
  if (isNothing || (texts.length === 0 && showsChoice(session))) return undefined;
  if (isSecret) return noteManualInstruction(autopilot, sessionId, '');
  const prompts = texts.length > 0 ? texts : extractLastSubmittedPrompt(session.readRows(PROMPT_ROWS));
  return noteManualInstruction(autopilot, sessionId, prompts);
}

/** In place of the input box: Enter picks from it, and tells the agent nothing new. */
function showsChoice(session: Terminal): boolean {
  if (hasEnded(session) || session.inputBox()) return false;
  return session.rawStatus() === 'needs_attention' || findMenu(session.readRows(PROMPT_ROWS)) !== undefined;
}

/** What is recorded goes into a file and to models. An agent that has ended leaves a plain shell behind. */
function mayBeSecret(session: Terminal): boolean {
  if (session.agentType === 'shell' || hasEnded(session)) return true;
  return asksForSecret(trimRows(session.readRows(SCREEN_ROWS)));
}

/** Texts that have reached the agent past the Autopilot. They take the place of its work. Answers the last. */
export function noteManualInstruction(
  autopilot: Autopilot,
  sessionId: string,
  texts: string | string[],
  source: 'user' | 'handover' = 'user',
): ContextInstruction | undefined {
  const prompts = [texts].flat().slice(-MAX_INSTRUCTIONS_PER_AGENT);
  const session = autopilot.liveSessions.get(sessionId);
  if (!session || prompts.length === 0) return undefined;
  const context = syncSession(autopilot, session);
  autopilot.state(sessionId).deniedSinceSubmit = false;
  context.cancelled = false;
  context.clarificationAttempts = 0;
  context.needsRevalidation = false;
  for (const prompt of prompts) {
    const text = truncateText(prompt, MAX_INSTRUCTION_CHARS);
    recordInstruction(context, {
      source,
      kind: text ? 'work' : 'unknown_user_input',
      text: text || UNKNOWN_INSTRUCTION,
      delivery: 'sent',
      inputRevision: session.inputRevision(),
      supersedeAutopilot: true,
    });
    const key = source === 'handover' ? 'dashboard.work.handover' : 'dashboard.work.manual';
    setWorkMessage(context, text ? key : 'dashboard.work.manualUncaptured', text);
  }
  const reason = `Target received manual ${source} input; prior clarification invalidated`;
  cancelClarificationsForTarget(autopilot, sessionId, reason);
  autopilot.bumpProjectSteeringRev(sessionId);
  autopilot.changed.sharedContexts();
  return context.instructions.at(-1);
}

/** Keys do not tell what the tool's history, its completions or a moved cursor have made of a line. */
export function correctUserInstruction(
  autopilot: Autopilot,
  sessionId: string,
  prompt: string,
): ContextInstruction | undefined {
  const context = autopilot.sharedContexts.get(sessionId);
  const latest = context && currentInstruction(context);
  const s = autopilot.state(sessionId);
  if (prompt.startsWith('/')) s.workingCommand = prompt;
  const isTheirs = s.awaitsPrompt && latest?.source === 'user';
  s.awaitsPrompt = false;
  const text = truncateText(prompt, MAX_INSTRUCTION_CHARS);
  if (!context || !isTheirs || latest.text === text) return undefined;
  const key = context.status === 'running' ? 'dashboard.work.running' : 'dashboard.work.manual';
  if (context.workMessage) setWorkMessage(context, key, text);
  // Codex tells it only when the turn has been booked.
  else context.workSummary = context.workSummary.replace(latest.text, () => text);
  latest.kind = 'work';
  latest.text = text;
  autopilot.changed.sharedContexts();
  return latest;
}

/**
 * What the user has submitted set no agent to work, or was done before that could be seen: steering goes on, unless they
 * have stopped the agent and given it nothing new.
 */
export function clearIdleUserSubmit(
  autopilot: Autopilot,
  sessionId: string,
  { workCompleted = false } = {},
): void {
  const context = autopilot.sharedContexts.get(sessionId);
  const s = autopilot.state(sessionId);
  const isStopped = s.usersKey?.hold === 'rest' && !(workCompleted && s.lastUserInputSubmitted);
  if (!context || context.cancelled || isStopped) return;
  // A key that came after it holds for its own time.
  if (s.lastUserInputSubmitted) s.usersKey = undefined;
  s.lastUserInputSubmitted = false;
  s.allowTurnReview();
  const submitted = context.instructions.filter(({ source }) => source === 'user');
  if (!markDelivery(submitted, workCompleted ? 'confirmed' : 'uncertain')) return;
  context.updatedAt = new Date().toISOString();
  autopilot.changed.sharedContexts();
}

/** The terminal is closed. At the application's end its record stays, for the next start. */
export function forget(autopilot: Autopilot, sessionId: string): void {
  autopilot.states.get(sessionId)?.clearTimers();
  autopilot.states.delete(sessionId);
  autopilot.liveSessions.delete(sessionId);
  autoResolveDecisionsForSession(autopilot, sessionId, 'expired', 'Session closed');
  if (!autopilot.shuttingDown) {
    autopilot.dispatchGoalFsm({ type: 'SessionExited', sessionId });
    goOnWithout(autopilot, sessionId);
  }
  cancelClarificationsForTarget(autopilot, sessionId, 'Session closed');
  const context = autopilot.sharedContexts.get(sessionId);
  if (!context || autopilot.shuttingDown) return;
  autopilot.sharedContexts.delete(sessionId);
  autopilot.bumpProjectSteeringRev(sessionId);
  wakeWaitingPeersInProject(autopilot, context.projectKey, sessionId);
  autopilot.changed.sharedContexts();
}

export function prepareShutdown(autopilot: Autopilot): void {
  autopilot.shuttingDown = true;
  autopilot.changed.sharedContexts();
}
