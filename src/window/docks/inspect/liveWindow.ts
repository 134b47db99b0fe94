import { atom } from 'jotai';
import type { InspectorState } from '../../../shared/answers/desktop';
import { say } from '../../../shared/language';
import type { JsonObject } from '../../../shared/settings/records';
import type { BackendResult } from '../../state/projects/backendClient';
import type { PickedElement } from '../handoff/drafts';
import { Fetcher } from '../polling';
import type { InspectTab } from './inspectTab';
import { readPickedElement } from './pickedElement';

type Answer = BackendResult<'GET /api/apps/desktop-inspector/state'>;

interface Listener {
  /** `isFirst`: the tab has just been opened, so that the user has not picked it now. */
  onSelection(selection: PickedElement | null, isFirst: boolean): void;
  onStatusChange?(state: InspectorState): void;
}

/** By draft key. It outlives the tab: an ended program goes on telling the error that the user has cleared. */
const takenErrorsAtom = atom<Record<string, string>>({});

/** A program's own window under the backend's inspector, as one tab follows it. */
export class LiveWindow {
  private selectionSeq = -1;
  private answeredRequests = 0;

  readonly poll = new Fetcher(async (signal) => {
    const before = this.answeredRequests;
    const { window, scope } = this.tab;
    const answer = await window.backend.ask('GET /api/apps/desktop-inspector/state', scope, signal);
    // A state from before the user's last press would undo it.
    if (before === this.answeredRequests) this.take(answer);
  });

  constructor(
    private readonly tab: InspectTab,
    private readonly listener: Listener,
  ) {}

  get isRunning(): boolean {
    return this.tab.view.liveState?.running === true;
  }

  get isAttached(): boolean {
    return this.tab.view.liveState?.status === 'attached';
  }

  async control(action: 'launch' | 'stop'): Promise<Answer> {
    this.tab.show({ isBusy: true });
    const answer = await this.request(action);
    this.tab.show({ isBusy: false });
    return answer;
  }

  setPicking(enabled: boolean): Promise<Answer> {
    this.tab.show({ inspectMode: enabled });
    return this.request('command', { type: 'set-inspect', enabled });
  }

  clearSelection(): Promise<Answer> {
    return this.request('command', { type: 'clear-selection' });
  }

  async capture(): Promise<string> {
    const { window, scope } = this.tab;
    const answer = await window.backend.ask('POST /api/apps/desktop-inspector/screenshot', scope);
    return answer.ok ? answer.data_b64 : '';
  }

  private async request(action: 'launch' | 'stop' | 'command', values?: JsonObject): Promise<Answer> {
    const { window, scope } = this.tab;
    const answer = await window.backend.ask(`POST /api/apps/desktop-inspector/${action}`, {
      ...scope,
      ...values,
    });
    this.answeredRequests++;
    this.take(answer);
    return answer;
  }

  private take(answer: Partial<InspectorState>): void {
    if (!isState(answer)) return;
    const { tab } = this;
    const before = tab.view.liveState;
    // The tabs do not show the time, and would be drawn again for it with every answer.
    tab.show({ liveState: { ...answer, uptime_seconds: 0 } });
    if (answer.status === 'attached') tab.show({ inspectMode: answer.inspect });
    if (before && before.status !== answer.status) this.listener.onStatusChange?.(answer);
    // A window is often there before its page.
    if (before && before.target?.url !== answer.target?.url) tab.refreshSnapshot();
    if (answer.selection_seq !== this.selectionSeq) {
      const isFirst = this.selectionSeq === -1;
      this.selectionSeq = answer.selection_seq;
      this.listener.onSelection(readPickedElement(answer.selection), isFirst);
    }
    this.takeError(answer.ui_error);
  }

  private takeError(uiError: string): void {
    const { window, project } = this.tab;
    if (uiError === (window.store.get(takenErrorsAtom)[project.key] ?? '')) return;
    window.store.set(takenErrorsAtom, (taken) => ({ ...taken, [project.key]: uiError }));
    if (uiError) this.tab.edit({ uiError });
  }
}

/** A refusal may come with the whole state, or with nothing but its error. */
const isState = (answer: Partial<InspectorState>): answer is InspectorState => answer.status !== undefined;

/** For a badge: the window's title, or how it stands with the program. */
export function describeLiveWindow(state: InspectorState | undefined): string {
  if (state?.status === 'attached') return state.target?.title || say('attached');
  if (state?.status === 'starting') return say('starting');
  return state?.status === 'error' ? say('error') : say('stopped');
}
