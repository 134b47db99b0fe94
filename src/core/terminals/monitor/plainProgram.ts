/*
 * Derives a status for a program that sends no reports of its own. Output, typed text, bells and
 * notifications can change the status at once, while each rendering restarts a timer whose end has
 * the quiet screen judged. Two remembered facts feed that judgement: whether notable output came,
 * and which line last counted as a completion. The status itself lives in the terminal object,
 * which is read anew at each step.
 */
import type { AgentType, PtyStatus } from '../../../shared/terminals/records';
import { OneShot } from './oneShot';
import { judgeQuietProgram } from './screen/quietScreen';
import { isBlank } from './screen/screenState';
import { submitsLine } from './signals/userInput';

const IDLE_CHECK_MS = 2500;

/** What the judgement of a plain program needs of the terminal's status. */
export interface ProgramStatus {
  readonly agentType: AgentType;
  readonly status: PtyStatus;
  readScreen(): string[];
  setStatus(status: PtyStatus, reason: string, snippet?: string): void;
  /** Nothing on the screen tells whether the program still works. */
  noteUnclearQuiet(): void;
  /** Its quiet may be that of a dialog. */
  maybeAskAdvisor(rows: string[]): void;
}

/** Judges a program that tells nothing about itself by its output, its signals and its quiet. */
export class PlainProgram {
  private readonly idleCheck = new OneShot();
  private hadSignificantOutput = false;
  private lastCompletedSignature = '';

  constructor(private readonly terminal: ProgramStatus) {}

  /** Another source decides now. */
  stop(): void {
    this.idleCheck.stop();
  }

  noteOutput(chunk: string): void {
    // Chunks of up to four characters, such as the echo of a key, do not count as output worth
    // judging.
    if (chunk.length > 4) this.hadSignificantOutput = true;
  }

  noteRendered(): void {
    if (this.terminal.status === 'starting' && !isBlank(this.terminal.readScreen()))
      this.terminal.setStatus('running', 'Agent initialized');
    this.scheduleIdleCheck();
  }

  noteTyped(typed: string): void {
    // Here any typed text will do, while in other states only a submitted line sets the program
    // running.
    if (this.terminal.status === 'needs_attention') {
      this.terminal.setStatus('running', 'User responded in the terminal');
    } else if (submitsLine(typed)) {
      // Output from before this line must not count towards what follows it.
      this.hadSignificantOutput = false;
      this.terminal.setStatus('running', 'User submitted input');
    }
  }

  noteCommandFinished(): void {
    this.terminal.setStatus('completed', 'Shell command finished');
  }

  noteNotification(text: string): void {
    const message = text.trim();
    // A text like "4;1;50" or "Permission needed" is no sign of completion and leaves the status
    // alone.
    const isProgressOrQuestion = /^4;|permission|approve|allow|confirm/i.test(message);
    if (message !== '' && !isProgressOrQuestion) this.terminal.setStatus('completed', message, message);
  }

  noteBell(): void {
    if (this.terminal.status !== 'running') return;
    // Drops the check that was pending for the output before the bell; the next rendering starts a
    // new one.
    this.idleCheck.stop();
    this.terminal.setStatus('waiting_input', 'Agent ready for input');
  }

  /** The screen no longer shows what the program waited for. */
  noteDialogGone(): void {
    // Kept before `setStatus`, because the reason given there depends on the old status.
    const wasPrompt = this.terminal.status === 'waiting_permission';
    if (wasPrompt) this.hadSignificantOutput = false;
    this.terminal.setStatus('running', wasPrompt ? 'Permission prompt resolved' : 'Flagged dialog is gone');
    // Comes after the status change, as no check is started during `waiting_permission`; without
    // it a program that stays silent would not be judged.
    this.scheduleIdleCheck();
  }

  private scheduleIdleCheck(): void {
    // Starting over each time means the check runs only after 2500 ms without another call.
    this.idleCheck.stop();
    if (this.terminal.status !== 'waiting_permission')
      this.idleCheck.start(IDLE_CHECK_MS, () => this.checkIdle());
  }

  private checkIdle(): void {
    const { agentType, status } = this.terminal;
    const rows = this.terminal.readScreen();
    // The status may have changed since the timer was started, so it is tested again.
    if (status === 'waiting_permission' || (status === 'starting' && isBlank(rows))) return;
    this.terminal.maybeAskAdvisor(rows);
    const { hadSignificantOutput, lastCompletedSignature } = this;
    const verdict = judgeQuietProgram({
      agentType,
      status,
      rows,
      hadSignificantOutput,
      lastCompletedSignature,
    });
    if (!verdict) {
      if (status === 'running') this.terminal.noteUnclearQuiet();
      return;
    }
    // A verdict without a completed line uses up the noted output; one with a line keeps the flag
    // and hands that line to the next judgement.
    if (verdict.completedLine === undefined) this.hadSignificantOutput = false;
    else this.lastCompletedSignature = verdict.completedLine;
    this.terminal.setStatus(verdict.status, verdict.reason, verdict.snippet);
  }
}
