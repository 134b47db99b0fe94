/*
 * Takes pictures of a program's window through the window's core and keeps the capture state and
 * the last shot in two atoms of the window's store. take() asks for the chosen source, or gives
 * only the project's name as a hint, and passes the answer to takeAnswer, which updates the
 * sources, keeps a shot or shows an error, and announces the outcome. A running number ties each
 * answer to the call that asked for it, so a newer take() or clear() silences whatever is still
 * under way.
 */
import { atom } from 'jotai';
import type { CaptureResult, CaptureSource } from '../../../../shared/contract/records';
import { say, t } from '../../../../shared/language';
import { isOffered } from '../../../state/core';
import type { InspectTab } from '../inspectTab';

export interface CapturedWindowShot {
  /** A PNG. */
  dataBase64: string;
  width: number;
  height: number;
  sourceTitle: string;
}

interface CaptureView {
  sources: CaptureSource[];
  /** Empty while the window is to be found by the project's name. */
  sourceId: string;
  isCapturing: boolean;
  error: string;
}

export const describeShot = ({ sourceTitle: title, width, height }: CapturedWindowShot) =>
  t('desktop.inspect.capturedFrom', { title, width, height });

/** Pictures of a program's window that cannot be looked into. */
export class NativeCapture {
  readonly viewAtom = atom<CaptureView>({ sources: [], sourceId: '', isCapturing: false, error: '' });
  readonly shotAtom = atom<CapturedWindowShot | undefined>(undefined);
  /** Grows with each capture and with Clear, which both make an earlier capture void. */
  private turn = 0;

  constructor(private readonly tab: Pick<InspectTab, 'window' | 'project' | 'announce'>) {}

  get shot(): CapturedWindowShot | undefined {
    return this.tab.window.store.get(this.shotAtom);
  }

  async listSources(): Promise<void> {
    const answer = await this.tab.window.core.listNativeCaptureSources().catch(() => undefined);
    // A listing that fails or is refused leaves the earlier sources and the choice as they were.
    if (answer?.ok) this.takeSources(answer.sources);
  }

  choose(sourceId: string): void {
    this.show({ sourceId });
  }

  /** Where it answers nothing, the user has been shown why or has asked for something else meanwhile. */
  async take(): Promise<CapturedWindowShot | undefined> {
    const { window, project } = this.tab;
    if (!isOffered(window.core.captureNativeAppWindow)) {
      this.show({ error: say('Native window capture API is unavailable in this environment.') });
      return undefined;
    }
    const { sourceId } = this.view;
    // Drawn before the await: if this call gets 4 and Clear then raises the number to 5, the
    // answer to 4 is dropped. The finally block makes the same check, so that an overtaken call
    // does not end the busy state of a newer one.
    const turn = ++this.turn;
    this.show({ isCapturing: true, error: '' });
    try {
      // Spreading an empty string adds nothing, so without a choice the request has no sourceId at
      // all.
      const wish = { titleHint: project.projectName, ...(sourceId && { sourceId }) };
      const answer = await window.core.captureNativeAppWindow(wish);
      return turn === this.turn ? this.takeAnswer(answer) : undefined;
    } finally {
      if (turn === this.turn) this.show({ isCapturing: false });
    }
  }

  clear(): void {
    this.turn++;
    this.keep(undefined);
    this.show({ isCapturing: false, error: '' });
  }

  private takeAnswer(answer: CaptureResult): CapturedWindowShot | undefined {
    // Read before takeSources, which empties the choice if its window is no longer listed. The
    // earlier shot then goes too, even if this capture has failed; otherwise a failure leaves it
    // in place.
    const chosen = this.view.sourceId;
    if (answer.sources) this.takeSources(answer.sources);
    if (chosen !== this.view.sourceId) this.keep(undefined);
    if (!answer.ok || !answer.dataBase64) {
      const error = (!answer.ok && answer.error) || say('Unable to capture window screenshot.');
      this.show({ error });
      this.tab.announce(error, 'err');
      return undefined;
    }
    const { dataBase64, width, height, sourceTitle } = answer;
    const shot = { dataBase64, width, height, sourceTitle: sourceTitle || this.tab.project.projectName };
    this.keep(shot);
    this.tab.announce(describeShot(shot), 'ok');
    return shot;
  }

  private takeSources(sources: CaptureSource[]): void {
    const { sourceId } = this.view;
    this.show({ sources, sourceId: sources.some(({ id }) => id === sourceId) ? sourceId : '' });
  }

  private keep(shot: CapturedWindowShot | undefined): void {
    this.tab.window.store.set(this.shotAtom, shot);
  }

  private get view(): CaptureView {
    return this.tab.window.store.get(this.viewAtom);
  }

  private show(change: Partial<CaptureView>): void {
    this.tab.window.store.set(this.viewAtom, { ...this.view, ...change });
  }
}
