import type { CodingArea } from '../../shared/contract/codingArea';
import { errorText } from '../../shared/errorText';
import { say } from '../../shared/language';
import type { JsonObject } from '../../shared/settings/records';
import type { PtyCreateResult } from '../../shared/terminals/records';
import type { Turns } from '../../shared/turns';
import type { WorkspaceSession } from '../../shared/workspace';
import type { OutputTurns } from './outputTurns';
import { errorLine } from './widget/savedText';
import { TermWrap } from './widget/termWrap';

interface PersistentTermParts {
  core: TerminalCore;
  output: OutputTurns<TermWrap>;
  /** Programs start one after another: dozens at once would keep the first ones from showing anything. */
  starts: Turns;
  settings: JsonObject;
}

export type TerminalCore = Pick<CodingArea, 'createPty' | 'writePty' | 'resizePty' | 'onPtyData'>;

/** A session's terminal. It outlives the panes that show it: they only take its element in. */
export class PersistentTermSession {
  readonly hostEl = document.createElement('div');
  readonly wrap: TermWrap;
  /** The pane that shows the terminal now takes note of its folder. */
  onOscCwdChange: (folder: string) => void = () => {};
  /** Told before any output of the program shows. */
  onStart: (answer: PtyCreateResult) => void = () => {};
  private ptyCreated = false;
  private isDisposed = false;
  private settle = () => {};
  /** The program runs, or it is known that it does not. Output waits for this, behind the restored text. */
  private readonly ptyAttachSettled = new Promise<void>((resolve) => {
    this.settle = resolve;
  });

  constructor(
    private readonly parts: PersistentTermParts,
    /** Already in the page, so that the terminal can measure its font. */
    viewport: HTMLElement,
    session: WorkspaceSession,
  ) {
    const { core, output, settings } = parts;
    const { id, agentType } = session;
    this.hostEl.className = 'terminal-host';
    viewport.append(this.hostEl);
    this.wrap = new TermWrap(
      this.hostEl,
      {
        onData: (data) => {
          core.writePty(id, data);
          if (this.wrap.hasFocus) output.awaitEcho();
        },
        onResize: (cols, rows) => core.resizePty(id, cols, rows),
        onOscCwdChange: (folder) => this.onOscCwdChange(folder),
      },
      settings,
      agentType,
    );
  }

  /** Settles once the output is on the screen; more comes only then. */
  async take(output: string): Promise<void> {
    await this.ptyAttachSettled;
    await this.parts.output.show(this.wrap, output);
  }

  /** Starts the session's program, or comes back to the one that still runs. Only the first call does. */
  async start(session: WorkspaceSession): Promise<boolean> {
    if (this.ptyCreated) return false;
    this.ptyCreated = true;
    let failure: string | undefined;
    let answer: PtyCreateResult | undefined;
    try {
      answer = await this.parts.starts.take('', () => this.createPty(session));
      if (!answer) return false;
      if (!answer.ok) failure = startFailure(answer.error);
    } catch (error) {
      failure = say('[PTY IPC Error] {p0}', { p0: errorText(error) });
    }
    const isNewShell = session.agentType === 'shell' && !(answer?.ok && answer.reused);
    if (isNewShell && session.scrollback) await this.wrap.restoreSerializedState(session.scrollback);
    if (answer) this.onStart(answer);
    this.settle();
    if (failure) void this.take(errorLine(failure));
    else this.wrap.fitAndSync();
    return failure === undefined;
  }

  showFailure(error: string): void {
    void this.take(errorLine(startFailure(error)));
  }

  /** Takes the terminal out of a pane that goes, unless another one has taken it already. */
  leave(viewport: HTMLElement): void {
    if (this.hostEl.parentElement === viewport) this.hostEl.remove();
  }

  dispose(): void {
    this.isDisposed = true;
    this.parts.output.forget(this.wrap);
    this.wrap.dispose();
    this.hostEl.remove();
  }

  /** Nothing for a terminal that was closed before its turn: nobody would end its program. */
  private async createPty(session: WorkspaceSession): Promise<PtyCreateResult | undefined> {
    return this.isDisposed ? undefined : this.parts.core.createPty(this.requestFor(session));
  }

  private requestFor(session: WorkspaceSession) {
    const { id, title, agentType, cwd, projectId, customArgs, initialPrompt } = session;
    const { autopilotEnabled = false, autopilotGoal, autoStartAgent } = session;
    const { cols, rows } = this.wrap.terminal;
    return {
      ...{ id, title, agentType, cwd, projectId, customArgs, initialPrompt },
      ...{ autopilotEnabled, autopilotGoal, autoStartAgent, cols, rows },
    };
  }
}

const startFailure = (error: string) =>
  say('[PTY Error] Failed to start terminal session: {p0}', { p0: error || 'Unknown error' });
