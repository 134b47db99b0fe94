import { isWholePaste, PASTE_START } from '../../shared/terminals/paste';
import { DRAWN_MS, type HumanInputClassification } from './input/terminalInputGate';
import { isTerminalReport } from './input/terminalReport';
import { asksAboutProject } from './monitor/screen/screenState';
import { printableText } from './replies/terminalText';
import type { AgentResultService } from './results/agentResultService';
import type { LiveSessions, PtySession } from './session/ptySession';
import { boundTaskText, DASHBOARD_TASK_MAX_CHARS } from './session/taskText';

const DRAFT_CHECK_MS = DRAWN_MS + 100;
const SUBMIT_CHECK_MS = 3000;
const REPORTED_SUBMISSION_CHARS = 400;

/** Who learns what the user types. */
export interface InputListener {
  /** `latest` is the last text that the keys submitted to the agent, if any. */
  noteUserInput(
    session: PtySession,
    input: { data: string; texts: string[]; submitted: boolean; latest?: string },
  ): void;
  /** What the user submitted has set no agent to work, or its work is done. */
  userSubmitSettled(session: PtySession, workCompleted: boolean): void;
}

/** The way of keys into a terminal: the user's through the input gate, the system's past it. */
export class HumanInput {
  constructor(
    private readonly sessions: LiveSessions,
    private readonly listener: InputListener,
    private readonly results: Pick<AgentResultService, 'invalidateHandoff'>,
  ) {}

  /** Keys wait while the Autopilot types. */
  write(session: PtySession, data: string): void {
    if (!session.inputGate.holdIfBusy(data)) this.writeNow(session, data);
  }

  writeNow(session: PtySession, written: string): void {
    if (session.isForReader(written)) {
      this.writeUntold(session, written);
      return;
    }
    const permissionShowing = session.monitor.promptQuestion() !== null;
    const data = beginsLine(session, written) ? NEW_LINE_KEY : (WORD_KEYS.get(written) ?? written);
    const verdict = session.inputGate.classifyAndTrackHumanInput(data, {
      permissionShowing,
      draftText: session.userInputBuffer,
    });
    const submitted = verdict.submissions.length > 0 && !verdict.clearedByControl;
    const texts = permissionShowing ? [] : verdict.submissions.map(submittedText).filter(Boolean);
    const latest = texts.at(-1);
    if (!verdict.isTerminalReplyOnly && !isTerminalReport(data)) {
      this.follow(session, data, verdict, permissionShowing);
      if (submitted) this.watchSubmission(session, latest, permissionShowing);
    }
    const reported = texts.map((text) => text.slice(0, REPORTED_SUBMISSION_CHARS));
    this.listener.noteUserInput(session, { data, texts: reported, submitted, latest });
    this.writeInternal(session, written, data);
    // Codex tells of it only with the end of the next turn, and refuses it while it works.
    const isAnew = session.agentType === 'codex' && /^\/(?:new|clear)$/.test(latest ?? '');
    if (isAnew && session.status() !== 'running') session.beginConversation();
  }

  /** Writes what the user typed while the Autopilot did. */
  flushHeldHumanInput(session: PtySession): void {
    clearTimeout(session.agentSendReleaseTimer);
    for (const chunk of session.inputGate.endAgentSend()) {
      if (!this.sessions.isLive(session)) return;
      this.write(session, chunk);
    }
  }

  /** Writes for the system or the Autopilot. `data` is what the keys mean. */
  writeInternal(session: PtySession, written: string, data = written): void {
    if (session.hasExited) return;
    const interrupts = data === '\x03' || data === '\x04';
    if (interrupts || (submitsLine(data) && session.monitor.promptQuestion() === null)) {
      this.results.invalidateHandoff(session);
    }
    session.monitor.onUserInput(data);
    this.writeUntold(session, written);
  }

  private writeUntold({ mouseSelection, ptyProcess }: PtySession, written: string): void {
    mouseSelection.note(written);
    ptyProcess.write(written);
  }

  /** Keeps the session's idea of the unsent line and of the last submission. */
  private follow(
    session: PtySession,
    data: string,
    verdict: HumanInputClassification,
    permissionShowing: boolean,
  ): void {
    const { clearedByControl, endsWithDraft, lineCleared, submissions } = verdict;
    if (!session.isInUsersMenu() && mayOpenMenu(session, data, submissions)) session.usersMenu.noteOpener();
    session.noteUserKey(data, verdict.draftText !== '');
    if (!permissionShowing || clearedByControl) {
      session.userInputBuffer = boundTaskText(verdict.draftText, DASHBOARD_TASK_MAX_CHARS);
    }
    if (clearedByControl || submissions.length > 0) {
      session.draftDirty = endsWithDraft;
      session.pendingSubmit = !clearedByControl;
      // An Enter without text answers a dialog, or nothing.
      const boxText = session.monitor.inputBox()?.text ?? '';
      const isPrompt = submissions.some(Boolean) || boxText !== '';
      if (isPrompt) session.runsOwnCommand = isOwnCommand(session, submissions.at(-1) || boxText);
      session.sawWork = !clearedByControl && (session.sawWork || isPrompt);
      if (isPrompt) session.autopilotTexts.forget();
    } else if (endsWithDraft || (lineCleared && !permissionShowing)) {
      session.draftDirty = true;
    }
    const { inputRevision } = session;
    // In time, so that it is known whether a dialog hides a draft, and who has opened it.
    this.later(session, DRAFT_CHECK_MS, () => {
      if (session.inputRevision === inputRevision) session.hasDraft();
      session.isInUsersMenu();
    });
  }

  /** A submission that sets no agent to work has settled when the agent is still idle after a while. */
  watchSubmission(session: PtySession, text = '', answersPrompt = false): void {
    const isLocal = !answersPrompt && (!text || text.startsWith('/'));
    const workSeq = session.monitor.getWorkSeq();
    const submissionSeq = ++session.submissionSeq;
    this.later(session, SUBMIT_CHECK_MS, () => {
      const isIdle =
        ['waiting_input', 'completed'].includes(session.status()) ||
        (isLocal && session.monitor.hasFailed()) ||
        asksAboutProject(session.rows());
      if (!session.pendingSubmit || !isIdle || session.submissionSeq !== submissionSeq) return;
      session.pendingSubmit = false;
      session.sawWork = false;
      const workCompleted = !answersPrompt && session.monitor.getWorkSeq() > workSeq;
      if (isLocal || workCompleted) this.listener.userSubmitSettled(session, workCompleted);
    });
  }

  /** Acts once the monitor has seen all output, unless a hand-over is being typed or another agent runs. */
  private later(session: PtySession, delayMs: number, act: () => void): void {
    const { generation } = session;
    const timer = setTimeout(async () => {
      await session.flush();
      const isSame = this.sessions.isLive(session) && session.generation === generation;
      if (isSame && !session.transferring) act();
    }, delayMs);
    timer.unref();
  }
}

/** Shift+Enter in the kitty keyboard protocol, which the window writes in the older forms that the tools know. */
const NEW_LINE_KEY = '\x1b[13;2u';

/** Alt with an arrow or Delete, for which macOS' terminals write letters that are no text. */
const WORD_KEYS: ReadonlyMap<string, string> = new Map([
  ['\x1bb', '\x1b[1;3D'],
  ['\x1bf', '\x1b[1;3C'],
  ['\x1bd', '\x1b[3;3~'],
]);

/** Whether the key begins another line in the agent's input box. Pi submits with Alt+Enter. */
function beginsLine({ agentType, monitor }: PtySession, keys: string): boolean {
  const isNewLine = keys === '\n' || (keys === '\x1b\r' && agentType !== 'pi');
  const isAgent = agentType !== 'shell' && monitor.getStatus() !== 'agent_exited';
  return isNewLine && isAgent && monitor.inputCover() !== 'dialog';
}

/** These tools tell with an event when it was a prompt after all. */
function isOwnCommand({ agentType }: PtySession, text: string): boolean {
  return (agentType === 'claude' || agentType === 'pi') && /^\s*[/!]/.test(text);
}

/** A command such as /model may, or a key such as Ctrl+R. */
function mayOpenMenu({ monitor }: PtySession, keys: string, submissions: string[]): boolean {
  const isEnter = submissions.length > 0;
  if (!isEnter && (!/^[\x00-\x1f]/.test(keys) || isWholePaste(keys))) return false;
  const box = monitor.inputBox();
  // The keys do not tell what the tool's history or a completion has put there.
  return box !== undefined && (!isEnter || [...submissions, box.text].some((text) => text.startsWith('/')));
}

function submittedText(draft: string): string {
  return boundTaskText(printableText(draft).trim(), DASHBOARD_TASK_MAX_CHARS);
}

function submitsLine(data: string): boolean {
  return /[\r\n]/.test(data) && !data.startsWith(PASTE_START) && !isTerminalReport(data);
}
