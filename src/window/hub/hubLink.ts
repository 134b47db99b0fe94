import { atom } from 'jotai';
import type { HubDialog, HubNotice, HubRequest, ProjectDialogMode } from '../../shared/hubMessages';
import { languages } from '../../shared/language';
import { isPlainObject } from '../../shared/settings/plainObjects';
import { type WorkbenchView, workbenchViewAtom } from '../state/cells';
import type { ProjectHub, WindowContext } from '../state/context';
import { backendUrlAtom } from '../state/projects/backendClient';
import { activeProjectIdAtom } from '../state/projects/projects';
import { buildStudioIframeSrc } from './buildStudioIframeSrc';

/** A smaller frame shows nothing that could be pointed at. */
const SMALLEST_FRAME = 20;

export type HubView = Extract<WorkbenchView, 'projects-hub' | 'board-doctor'>;

/** A page that has loaded reports ready sooner. */
const READY_WITHIN_MS = 3000;

/** The project whose settings the hub page shows. */
export const hubSettingsAtom = atom<string | null>(null);

/** The hub page's project dialog, as the page reports it. */
export interface HubModalState {
  open: boolean;
  mode: ProjectDialogMode | 'closed';
}

export const HUB_MODAL_CLOSED: HubModalState = { open: false, mode: 'closed' };
export const hubModalStateAtom = atom(HUB_MODAL_CLOSED);

/** The window's end of the wire to the hub page: its frame, what it shows, and what it is told. */
export class HubLink implements ProjectHub {
  private frame: HTMLIFrameElement | null = null;
  /** The address of the page that has reported ready; empty while the frame loads. */
  private loadedAddress = '';
  private pendingDialog: HubDialog | undefined;
  /** The frame shows something, if only that the page could not be had. */
  private hasLoaded = false;
  /** News came while the frame was loading: what it brings may be the page of a backend that was not there yet. */
  private missedNews = false;
  private readyCheck: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly window: Pick<WindowContext, 'persona' | 'store' | 'core'>) {}

  /** A reference callback: React hands the frame in, and null when it goes. */
  readonly attach = (frame: HTMLIFrameElement | null): void => {
    this.frame = frame;
    this.leavePage();
  };

  /** The frame goes to another address; the page there cannot hear yet. */
  leavePage(): void {
    this.loadedAddress = '';
    this.hasLoaded = false;
    this.missedNews = false;
    clearTimeout(this.readyCheck);
    this.window.store.set(hubModalStateAtom, HUB_MODAL_CLOSED);
  }

  /** The address that belongs to what the window shows now. */
  address(view = this.window.store.get(workbenchViewAtom), settingsProjectId?: string | null): string {
    const { persona, store } = this.window;
    return buildStudioIframeSrc({ backendUrl: store.get(backendUrlAtom), persona, view, settingsProjectId });
  }

  readonly frameLoaded = (): void => {
    // A page that has gone does not say that its dialog went with it. A new one can be ready before this event.
    if (this.hasLoaded || !this.loadedAddress) this.window.store.set(hubModalStateAtom, HUB_MODAL_CLOSED);
    this.hasLoaded = true;
    this.sendLanguage();
    if (!this.missedNews) return;
    this.missedNews = false;
    this.readyCheck = setTimeout(() => {
      if (!this.loadedAddress) this.loadAgain();
    }, READY_WITHIN_MS);
  };

  pageReady(href: string): void {
    const wanted = this.frame?.src ?? '';
    // A page that was still coming up when the frame was sent elsewhere can stay, and the other never comes.
    if (href && href !== wanted) {
      this.loadAgain();
      return;
    }
    this.loadedAddress = wanted;
    // A page that has just loaded does not know which project is active here.
    if (this.shows('projects-hub')) {
      this.showInPage('projects-hub', this.pendingDialog);
      this.pendingDialog = undefined;
    } else if (this.shows('board-doctor')) {
      this.showInPage('board-doctor');
    }
  }

  handleOpenProjectHub(dialog?: HubDialog): void {
    this.handleSwitchStudioSubView('projects-hub', undefined, dialog);
  }

  /** Shows a view of the hub page. A dialog waits until the page can open it. */
  handleSwitchStudioSubView(view: HubView, projectId?: string, dialog?: HubDialog): void {
    const { persona, store, core } = this.window;
    if (view === 'board-doctor' && persona === 'kest-desktop') {
      core.openPersonaWindow('kest-arm').catch(() => {});
      return;
    }
    if (projectId) store.set(activeProjectIdAtom, projectId);
    store.set(hubSettingsAtom, null);
    store.set(workbenchViewAtom, view);
    const isReady = this.shows(view);
    this.pendingDialog = isReady ? undefined : dialog;
    if (isReady) this.showInPage(view, dialog);
  }

  closeProjectDialog(): void {
    this.pendingDialog = undefined;
    this.window.store.set(hubModalStateAtom, HUB_MODAL_CLOSED);
    // The page of a project's settings would answer by asking for the workspace; it goes with its view anyway.
    if (this.shows('projects-hub') || this.shows('board-doctor')) {
      this.postToStudioHub({ type: 'torvane:close-modal', modal: 'add-project' });
    }
  }

  openSettings(projectId: string): void {
    this.pendingDialog = undefined;
    this.window.store.set(hubSettingsAtom, projectId);
    this.window.store.set(workbenchViewAtom, 'projects-hub');
  }

  reloadProjects(): void {
    if (this.loadedAddress) this.postToStudioHub({ type: 'torvane:refresh-projects' });
    // The backend was not there when the page was to load.
    else if (this.hasLoaded) this.loadAgain();
    else this.missedNews = true;
  }

  private loadAgain(): void {
    if (this.frame) this.frame.src = String(this.frame.src);
  }

  sendLanguage(): void {
    this.postToStudioHub({ type: 'torvane:language-pack', pack: languages.active });
  }

  postToStudioHub(message: HubRequest): void {
    const origin = this.origin();
    if (origin) this.frame?.contentWindow?.postMessage(message, origin);
  }

  /** Gives the keys back to the window when the page's own must rest. */
  releaseFocus(): void {
    if (this.frame && document.activeElement === this.frame) this.frame.blur();
  }

  /** The frame, while the window shows it. */
  shownFrame(): HTMLIFrameElement | undefined {
    if (!this.frame?.contentWindow || !this.frame.checkVisibility({ visibilityProperty: true }))
      return undefined;
    const { width, height } = this.frame.getBoundingClientRect();
    return Math.min(width, height) >= SMALLEST_FRAME ? this.frame : undefined;
  }

  /** For whoever waits for an answer of the page. */
  listen(listener: (notice: HubNotice) => void, signal: AbortSignal): void {
    const receive = (event: MessageEvent<unknown>) => {
      const notice = this.read(event);
      if (notice) listener(notice);
    };
    addEventListener('message', receive, { signal });
  }

  /** The notice in a message of the hub page; undefined for one that comes from anywhere else. */
  read({ source, origin, data }: MessageEvent<unknown>): HubNotice | undefined {
    const page = this.frame?.contentWindow;
    if (!page || source !== page || origin !== this.origin()) return undefined;
    return isNotice(data) ? data : undefined;
  }

  private showInPage(view: HubView, dialog?: HubDialog): void {
    this.postToStudioHub({
      type: 'torvane:switch-view',
      view: view === 'board-doctor' ? 'setup' : 'projects',
      projectId: this.window.store.get(activeProjectIdAtom),
      ...(dialog && { openModal: dialog }),
    });
  }

  private shows(view: HubView): boolean {
    return this.frame !== null && this.loadedAddress === this.address(view);
  }

  private origin(): string | undefined {
    const address = this.frame?.src || this.window.store.get(backendUrlAtom);
    return URL.canParse(address) ? new URL(address).origin : undefined;
  }
}

function isNotice(data: unknown): data is HubNotice {
  return isPlainObject(data) && typeof data.type === 'string';
}
