/*
 * Holds the state and actions of the inspect tab for one desktop project and one kind of
 * inspection. The views read its atoms and call its methods, and the kind decides whether `live`,
 * `native` or `program` does the work. Selection, note and page error gather in the project's
 * draft, `capture` supplies the picture, and `send` gives both to `sendDraft`. Answers may come
 * late, so `isCurrent` and `sendTurn` tell whether they still matter.
 */
import { atom } from 'jotai';
import { say, t } from '../../../../shared/language';
import type { DesktopInspectKind } from '../../../frame/docks/dockTabs';
import type { WindowContext } from '../../../state/context';
import { type DockProject, dockProjectAtom } from '../../cells';
import { hostProjectPanelCache } from '../../desktop/panelCache';
import {
  type DesktopInspectDraft,
  desktopInspectDraft,
  hasSomethingToSend,
  type PickedElement,
  selectionToSend,
} from '../../handoff/drafts';
import type { Announce } from '../../handoff/handOff';
import { catLine, inRuntimeFolder } from '../../handoff/promptText';
import { InspectTab } from '../inspectTab';
import { LiveWindow } from '../liveWindow';
import { sendDraft } from '../sendDraft';
import { HostProgram } from './hostProgram';
import { NativeCapture } from './nativeCapture';
import { desktopPrompt, NATIVE_WINDOW } from './prompt';

/**
 * Only the start of the path counts: `dist/index.html` matches, `src/dist/index.html` does not.
 */
const BUILT_PAGE = /^(dist|build|target)\//;

/** What the inspect tab of a desktop window does. */
export class DesktopInspect extends InspectTab {
  readonly webSourcePrefAtom = atom<'live' | 'static'>('live');
  /** The pages that a web project has now, and which of them is shown. */
  readonly webPagesAtom = atom((get) => {
    // `program` is set further down, which is fine here because this function runs when the atom
    // is read, not when it is made.
    const liveAddress = get(this.program.viewAtom).address;
    const hasBuilt = get(this.viewAtom).previewMeta?.mode === 'project_html';
    // With an address but nothing built, the live page is shown even if `static` is preferred.
    // Without an address a built page is shown whatever the preference.
    const showsLive = liveAddress && (get(this.webSourcePrefAtom) === 'live' || !hasBuilt);
    return { liveAddress, hasBuilt, shown: showsLive ? 'live' : hasBuilt ? 'static' : undefined } as const;
  });
  /** Its program is being started or stopped, from here or from the run tab. */
  readonly isBusyAtom = atom((get) =>
    this.kind === 'electron-cdp'
      ? get(this.viewAtom).isBusy
      : Boolean(get(hostProjectPanelCache)[this.project.key]?.processActions),
  );
  /**
   * A native capture counts as content by itself, so it can be sent or cleared without a note.
   */
  readonly hasContentAtom = atom(
    (get) => hasSomethingToSend(get(this.draftAtom)) || get(this.native.shotAtom) !== undefined,
  );

  readonly program = new HostProgram(this);
  readonly native = new NativeCapture(this);
  readonly live = new LiveWindow(this, {
    onSelection: (selection) => {
      this.refreshSnapshot();
      this.select(selection);
    },
  });
  /** Grows with each hand-off and with Clear, which both make an earlier hand-off void. */
  private sendTurn = 0;

  constructor(
    window: WindowContext,
    project: DockProject,
    announce: Announce,
    readonly kind: DesktopInspectKind,
  ) {
    // May name `this` before `super` because the arrow function only looks at it when called. A
    // call during the base constructor would throw.
    const whileShown: Announce = (text, tone) => {
      if (this.isCurrent) announce(text, tone);
    };
    // The draft is found by project key and not by kind, so the kinds of one project share it.
    super(window, project, whileShown, desktopInspectDraft(project.key));
  }

  async loadMetadata(): Promise<void> {
    if (this.kind !== 'web-preview') return;
    const answer = await this.window.backend.ask('GET /api/apps/gui-preview-meta', this.scope);
    // No answer at all keeps the metadata that is there, while a refusal removes it and with it
    // the static page.
    if (!answer.unanswered) this.show({ previewMeta: answer.ok ? answer : undefined });
  }

  async toggleApp(): Promise<void> {
    const answer = await (this.kind === 'electron-cdp' ? this.toggleLive() : this.program.toggle());
    if (!answer.ok && answer.error) this.announce(answer.error, 'err');
  }

  setPicking(isOn: boolean): void {
    // For the other kinds this is only a flag in the view, while a live window has to be told.
    if (this.kind === 'electron-cdp') void this.live.setPicking(isOn);
    else this.show({ inspectMode: isOn });
  }

  select(selection: PickedElement | null): void {
    this.edit({ selection });
    // Taking a selection away leaves the focus where it is.
    if (selection) this.focusNote();
  }

  reload(): void {
    void this.loadMetadata();
    this.loadAgain();
    if (this.kind !== 'web-preview') return;
    // A page that is still wrong tells it again.
    this.edit({ uiError: '' });
    const { running, servesBuild } = this.window.store.get(this.program.viewAtom);
    // While the program runs, `servesBuild` decides, and otherwise the entry's path. A stopped
    // project with `dist/index.html` gets the message; a running server that needs no build does
    // not.
    if (running ? servesBuild : BUILT_PAGE.test(this.view.previewMeta?.entry_rel_path ?? ''))
      this.announce(say('This page is as it was last built. Later edits show after the next start.'));
  }

  clear(): void {
    // A hand-off under way compares its own number with this one and finds itself unwanted.
    // `isSending` is lowered below, as `send` refuses to start while it is set.
    this.sendTurn++;
    if (this.kind === 'electron-cdp') void this.live.clearSelection();
    this.native.clear();
    this.clearDraft();
    this.show({ isSending: false });
  }

  async capture(): Promise<string> {
    if (this.kind === 'web-preview') return this.captureFrame(4);
    // A picture already on the stage is used again, so the agent gets what the user sees. A new
    // one is taken only if there is none, and the answer is empty if that yields nothing.
    if (this.kind === 'native-window')
      return (this.native.shot ?? (await this.native.take()))?.dataBase64 ?? '';
    return this.live.isAttached ? this.live.capture() : '';
  }

  async send(): Promise<void> {
    // A second press during a hand-off does nothing.
    if (this.view.isSending || !this.window.store.get(this.hasContentAtom)) return;
    // Held from the start, so the selection is built from the draft as it was at the press.
    const { draft } = this;
    const turn = ++this.sendTurn;
    await sendDraft(this, {
      announce: this.announce,
      // If this is turn 1 and Clear raises the count to 2, the answer is false from then on. It is
      // false as well while another project is active.
      isWanted: () => turn === this.sendTurn && this.isCurrent,
      needsScreenshot: this.kind === 'native-window',
      selection: () => this.selectionOf(draft),
      forShell: (path) => ({ line: catLine(path) }),
      prompt: (stored) => desktopPrompt(stored, this.project.projectName),
      sent: ({ screenshotPath }, agent) =>
        screenshotPath
          ? inRuntimeFolder(t('desktop.inspect.sentHandoff', { agent }), this.project.targetId)
          : undefined,
    });
  }

  /** False once the user has turned to another project or target. */
  private get isCurrent(): boolean {
    return this.window.store.get(dockProjectAtom).key === this.project.key;
  }

  /** What has to be built is built first, as in the run tab. */
  private async toggleLive(): Promise<{ ok: boolean; error?: string }> {
    // Stopping comes first because it needs no build.
    if (this.live.isRunning) return this.live.control('stop');
    // The build does not go through `live`, so the flag is raised by hand. Only a failed build
    // lowers it here; after a good one it is still up when the launch begins.
    this.show({ isBusy: true });
    const build = await this.program.build();
    if (build.ok) return this.live.control('launch');
    this.show({ isBusy: false });
    return build;
  }

  private selectionOf(draft: DesktopInspectDraft): PickedElement | null {
    // Without a picked element the window itself becomes the selection, named after the captured
    // source or, without a picture, after the project. The user's note goes along trimmed.
    if (this.kind === 'native-window' && !draft.selection) {
      const title = this.native.shot?.sourceTitle ?? this.project.projectName;
      return {
        component_id: title,
        label: title,
        selector: NATIVE_WINDOW,
        tag_name: 'window',
        capture_mode: 'native_desktop_window',
        user_note: draft.userNote.trim(),
      };
    }
    return selectionToSend(draft, {
      component_id: 'web-preview-viewport',
      selector: 'body',
      tag_name: 'body',
      source_file: this.view.previewMeta?.mapped_source_file ?? '',
      capture_mode: 'web_preview',
    });
  }
}
