/*
 * Holds the state and actions of the GUI simulator for one project, which may be shown in a
 * preview frame or run as a live app window. Metadata from the backend decides between the two
 * through `presentationOf`, and most actions branch on that. Selections, notes, errors and the
 * scenario are kept in the draft, and `send` passes them to `sendDraft` together with a picture.
 * Feedback goes either to the spoken region alone or to the visible announcement as well.
 */
import { atom } from 'jotai';
import type { InspectorState } from '../../../../shared/answers/desktop';
import type { Scenario } from '../../../../shared/inspectorMessages';
import { say } from '../../../../shared/language';
import type { WindowContext } from '../../../state/context';
import type { DockProject } from '../../cells';
import {
  type GuiSimulatorDraft,
  guiSimulatorDraft,
  hasSomethingToSend,
  type PickedElement,
  selectionToSend,
  WHOLE_SIMULATOR_SCREEN,
} from '../../handoff/drafts';
import { type Announce, runInTerminal } from '../../handoff/handOff';
import { catLine } from '../../handoff/promptText';
import { InspectTab, type InspectView } from '../inspectTab';
import { LiveWindow } from '../liveWindow';
import { sendDraft } from '../sendDraft';
import { simulatorPrompt } from './prompt';

export type ViewportPreset = 'responsive' | '800x480' | '480x320';

/**
 * Membership counts only in the `simulated_fixture` mode; a project of these kinds in another mode
 * is not turned into a notice.
 */
const DESKTOP_WINDOW_LANGS = new Set(['rust-tauri', 'rust-egui', 'python-desktop']);

/**
 * Without metadata the answer is `frame`, so the tab starts out as a preview until the first
 * answer arrives. For example, `simulated_fixture` with `rust-egui` gives `notice`, while
 * `project_html` with the same language gives `frame`.
 */
export function presentationOf({ previewMeta }: InspectView): 'frame' | 'live' | 'notice' {
  if (previewMeta?.mode === 'live_desktop') return 'live';
  const hasOwnWindow =
    previewMeta?.mode === 'simulated_fixture' && DESKTOP_WINDOW_LANGS.has(previewMeta.lang);
  return hasOwnWindow ? 'notice' : 'frame';
}

/** What the GUI simulator tab of a board window does. */
export class GuiSimulator extends InspectTab<GuiSimulatorDraft> {
  readonly viewportPresetAtom = atom<ViewportPreset>('responsive');
  /** The last announcement, also of those that only a screen reader gets. */
  readonly spokenAtom = atom('');
  /**
   * The callbacks are arrow functions, so `report`, a field that is initialised after this one, is
   * looked up only when a callback runs.
   */
  readonly live = new LiveWindow(this, {
    onStatusChange: (state) => this.reportStatus(state),
    onSelection: (selection, isFirst) => {
      // A first report without a selection is ignored, as it would wipe the one that the draft
      // still holds. A first report with a selection is stored quietly; only later picks are
      // spoken and move the focus to the note.
      if (isFirst && !selection) return;
      this.refreshSnapshot();
      if (selection && !isFirst) this.select(selection);
      else this.edit({ selection });
    },
  });

  constructor(window: WindowContext, project: DockProject, announce: Announce) {
    super(window, project, announce, guiSimulatorDraft(project.key));
  }

  /**
   * A failed answer keeps the metadata of the last good one, so the presentation does not fall
   * back to the frame because of one failed poll.
   */
  async loadMetadata(): Promise<void> {
    const answer = await this.window.backend.ask('GET /api/apps/gui-preview-meta', this.scope);
    if (answer.ok) this.show({ previewMeta: answer });
  }

  /**
   * Success with a status other than `attached` is reported as starting. If the app is attached at
   * once, nothing is said here, since `reportStatus` has the words for that.
   */
  async toggleApp(): Promise<void> {
    const p0 = this.project.projectName;
    const action = this.live.isRunning ? 'stop' : 'launch';
    const answer = await this.live.control(action);
    if (!answer.ok) this.report(answer.error || say('Could not start the app'), 'err');
    else if (action === 'stop') this.report(say('Stopped {p0}', { p0 }));
    else if (answer.status !== 'attached')
      this.report(say('Starting {p0} with `{p1}`…', { p0, p1: answer.command }));
  }

  install(command: string): Promise<boolean> {
    return runInTerminal(this.window, this.report, command);
  }

  /**
   * In the frame the mode is a flag in the view and changes at once. A live app has to accept the
   * change first, and a refusal is reported without any claim that the mode was switched.
   */
  async setPicking(isOn: boolean): Promise<void> {
    if (!this.isLive) {
      this.show({ inspectMode: isOn });
      const picking = say('Switched to Select Component mode — click any UI element in preview');
      return this.speak(isOn ? picking : say('Switched to Interact mode'));
    }
    const answer = await this.live.setPicking(isOn);
    if (!answer.ok) return this.report(answer.error || say('The app window is not attached'), 'err');
    this.refreshSnapshot();
    const picking = say('Select Component is on — click an element in the app window');
    this.speak(isOn ? picking : say('Switched to Interact mode'));
  }

  setScenario(scenario: Scenario): void {
    this.edit({ scenario });
    this.speak(say('Applied {p0} scenario', { p0: scenario }));
  }

  /**
   * Passing null clears the selection and leaves the focus where it is; only a real pick moves it
   * to the note.
   */
  select(selection: PickedElement | null): void {
    this.edit({ selection });
    if (selection) {
      this.speak(
        say('Selected component {p0} ({p1})', { p0: selection.component_id, p1: selection.tag_name }),
      );
      this.focusNote();
    } else this.speak(say('Cleared component selection'));
  }

  takeUiError(uiError: string): void {
    this.edit({ uiError });
    this.report(say('Captured UI error: {p0}', { p0: uiError }));
  }

  /**
   * The metadata request is not awaited, so the `isLive` checks below go by the presentation from
   * before its answer.
   */
  reload(): void {
    void this.loadMetadata();
    this.loadAgain();
    // A page that is still wrong tells it again.
    if (!this.isLive) this.edit({ uiError: '' });
    this.speak(this.isLive ? say('Refreshed app window snapshot') : say('Reloaded GUI preview'));
  }

  /**
   * A live app keeps a selection of its own, so that one is cleared as well as the draft. The
   * request is not awaited, and the draft empties at once.
   */
  clear(): void {
    if (this.isLive) void this.live.clearSelection();
    this.clearDraft();
    this.speak(say('Cleared selected component and note'));
  }

  capture(): Promise<string> {
    return this.isLive ? this.live.capture() : this.captureFrame(8);
  }

  async send(): Promise<void> {
    // `selection` below is asked only after the picture is taken, yet it uses the draft read here.
    // Nothing is awaited before `sendDraft` sets `isSending`, so the guard on the next line stops
    // a second call during a hand-off.
    const { draft, isLive, view } = this;
    if (view.isSending || !hasSomethingToSend(draft)) return;
    const source_file = view.previewMeta?.mapped_source_file ?? '';
    await sendDraft(this, {
      announce: this.report,
      selection: () => selectionToSend(draft, { ...WHOLE_SIMULATOR_SCREEN, source_file }),
      // The `|| true` lets the line end with success in the shell even when its first command
      // fails.
      forShell: (path) => ({
        line: `${catLine(path)} || true`,
        said: say('✓ Saved debug-context.json & inspected in Shell'),
      }),
      prompt: (stored) => simulatorPrompt(stored, this.project.projectName, isLive),
    });
  }

  private get isLive(): boolean {
    return presentationOf(this.view) === 'live';
  }

  /**
   * Other statuses, such as `starting`, pass without words; `toggleApp` announces a start.
   */
  private reportStatus({ status, target, error }: InspectorState): void {
    const p0 = this.project.projectName;
    if (status === 'attached') {
      this.report(say('✓ Attached to {p0} — pick components in the app window', { p0: target?.title || p0 }));
    } else if (status === 'stopped') this.report(say('{p0} is not running', { p0 }));
    else if (status === 'error') this.report(error || say('{p0} failed to start', { p0 }), 'err');
  }

  /**
   * An arrow field keeps its `this` when it is handed over as a bare function, as to `sendDraft`
   * and `runInTerminal`.
   */
  private readonly report: Announce = (text, tone) => {
    this.speak(text);
    this.announce(text, tone);
  };

  private speak(text: string): void {
    this.window.store.set(this.spokenAtom, text);
  }
}
