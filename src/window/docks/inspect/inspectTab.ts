import { atom } from 'jotai';
import { createRef } from 'react';
import type { GuiPreviewMetadata, InspectorState, ShownPath } from '../../../shared/answers/desktop';
import type { BridgeCommand } from '../../../shared/inspectorMessages';
import { isSameJson } from '../../../shared/jsonValues';
import type { WindowContext } from '../../state/context';
import { backendUrlAtom } from '../../state/projects/backendClient';
import type { DockProject } from '../cells';
import type { DesktopInspectDraft, DraftCell } from '../handoff/drafts';
import type { Announce } from '../handoff/handOff';

export interface InspectPanelProps {
  window: WindowContext;
  announce: Announce;
}

/** What a tab knows for as long as it is shown. */
export interface InspectView {
  /** A click picks an element and does not reach the program. */
  inspectMode: boolean;
  previewMeta?: GuiPreviewMetadata;
  liveState?: InspectorState;
  /** The program's own window is being launched or closed. */
  isBusy: boolean;
  isSending: boolean;
  lastSavedScreenshot: string;
  /** These two stand in addresses, so that a change loads the page or the picture again. */
  reloadNonce: number;
  snapshotNonce: number;
}

/** What the two tabs that look into a project's interface have in common. Each serves one project and target. */
export abstract class InspectTab<Draft extends DesktopInspectDraft = DesktopInspectDraft> {
  readonly viewAtom = atom<InspectView>({
    inspectMode: true,
    isBusy: false,
    isSending: false,
    lastSavedScreenshot: '',
    reloadNonce: 0,
    snapshotNonce: 0,
  });
  readonly frame = createRef<HTMLIFrameElement>();
  readonly note = createRef<HTMLTextAreaElement>();

  constructor(
    readonly window: WindowContext,
    readonly project: DockProject,
    readonly announce: Announce,
    readonly draftAtom: DraftCell<Draft>,
  ) {}

  /** A picture of the interface as PNG in Base64; empty where there is none. */
  abstract capture(): Promise<string>;
  abstract send(): Promise<void>;

  get view(): InspectView {
    return this.window.store.get(this.viewAtom);
  }

  show(change: Partial<InspectView>): void {
    const next = { ...this.view, ...change };
    if (!isSameJson(next, this.view)) this.window.store.set(this.viewAtom, next);
  }

  get draft(): Draft {
    return this.window.store.get(this.draftAtom);
  }

  edit(change: Partial<Draft> | Partial<DesktopInspectDraft>): void {
    this.window.store.set(this.draftAtom, change);
  }

  /** What every request names. */
  get scope() {
    return { project_dir: this.project.projectPath, target_id: this.project.targetId ?? '' };
  }

  addressOf(path: ShownPath, query: Record<string, string>): string {
    return `${this.window.store.get(backendUrlAtom)}${path}?${new URLSearchParams({ ...this.scope, ...query })}`;
  }

  /** The sandboxed page has no origin that could be named. */
  tellFrame(command: BridgeCommand): void {
    this.frame.current?.contentWindow?.postMessage(command, '*');
  }

  refreshSnapshot(): void {
    this.show({ snapshotNonce: this.view.snapshotNonce + 1 });
  }

  /** Once the card of the picked element has been drawn above it. */
  focusNote(): void {
    setTimeout(() => this.note.current?.focus(), 40);
  }

  protected loadAgain(): void {
    this.show({ reloadNonce: this.view.reloadNonce + 1 });
    this.refreshSnapshot();
  }

  protected clearDraft(): void {
    this.tellFrame({ type: 'kest-inspector:clear' });
    this.edit({ selection: null, userNote: '', uiError: '' });
    this.show({ lastSavedScreenshot: '' });
  }

  /** The part of the window that the frame covers, unless a side is shorter than `least`. */
  protected async captureFrame(least: number): Promise<string> {
    const frame = this.frame.current;
    if (!frame) return '';
    // In a low dock the panel scrolls, and the frame's place may show something else.
    frame.scrollIntoView({ block: 'nearest' });
    await new Promise(requestAnimationFrame);
    const { x, y, width, height } = frame.getBoundingClientRect();
    if (width < least || height < least) return '';
    const picture = await this.window.core.capturePreviewRect({ x, y, width, height });
    return picture.ok ? picture.dataBase64 : '';
  }
}
