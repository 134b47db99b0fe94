import { createContext, useContext } from 'react';
import type { HubRequest, ProjectDialogMode } from '../../shared/hubMessages';
import { localizeApiPayload, say } from '../../shared/language';
import { answerMeasureRequest, answerScanRequest } from '../guide/guideAnswers';
import { ProjectWork } from '../projects/projectWork';
import { BoardSetup } from '../setup/boardSetup';
import { FolderPicker } from './folderPicker';
import { Page } from './page';
import { activeProjectIdAtom, dialogAtom, languageAtom, loadErrorAtom, payloadAtom, viewAtom } from './state';

/** The service looks for the board behind its answers, so the first one may come too early. */
const PAUSE_MS = 5000;
const pause = () => new Promise((resolve) => setTimeout(resolve, PAUSE_MS));

/** The window around the page mostly shows something else, and nobody needs the board's news then. */
const inSight = () =>
  new Promise<void>((resolve) => {
    const observer = new IntersectionObserver((entries) => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
      observer.disconnect();
      resolve();
    });
    observer.observe(document.documentElement);
  });

/** The whole page without its drawing. Components draw from the store and call what stands here. */
export class HubPage extends Page {
  readonly folders = new FolderPicker(this);
  readonly projects = new ProjectWork(this);
  readonly setup = new BoardSetup(this);

  async start(): Promise<void> {
    this.window.listen((request) => this.answerWindow(request));
    window.addEventListener('scroll', this.tellOfMovement, true);
    // A dialog covers a control or frees it, and rises into its place.
    window.addEventListener('beforetoggle', this.tellOfMovement, true);
    window.addEventListener('animationend', this.tellOfMovement);
    this.tellOfProjectDialog();
    await this.loadProjects();
    while (!this.store.get(payloadAtom)) {
      await pause();
      await this.loadProjects();
    }
    this.openRequestedSettings();
    this.window.tell({ type: 'torvane:hub-ready', href: location.href });
    for (;;) {
      await this.follow();
      await pause();
      await inSight();
    }
  }

  /** Keeps up with the board, and with a service that was away. */
  private async follow(): Promise<void> {
    const isThere = await this.readConnection();
    if (!isThere || this.store.get(loadErrorAtom)) await this.loadProjects();
  }

  private answerWindow(request: HubRequest): void {
    switch (request.type) {
      case 'torvane:switch-view':
        this.store.set(viewAtom, request.view);
        if (request.projectId) this.store.set(activeProjectIdAtom, request.projectId);
        if (request.openModal) {
          this.openDialog({ kind: 'project', mode: request.openModal === 'add-project' ? 'new' : 'import' });
        }
        // Agents and people have worked on the projects while the page was out of sight.
        void this.loadProjects();
        break;
      case 'torvane:refresh-projects':
        void this.loadProjects();
        break;
      case 'torvane:close-modal':
        if (this.store.get(dialogAtom)?.kind === 'project') this.closeDialog();
        break;
      case 'torvane:folder-picked':
        this.folders.picked(request.requestId, request.path);
        break;
      case 'torvane:language-pack':
        this.store.set(payloadAtom, (payload) => payload && localizeApiPayload({ ...payload }));
        this.store.set(languageAtom, (packs) => packs + 1);
        break;
      case 'kest:guide-scan-controls':
        this.window.tell(answerScanRequest(request));
        break;
      case 'kest:tour-measure-request':
        this.window.tell(answerMeasureRequest(request, this.tellOfMovement));
    }
  }

  /** The window's guide measures again what it points at. */
  private readonly tellOfMovement = (): void => this.window.tell({ type: 'torvane:hub-scroll' });

  /** Settings that the window asked for lead back to it, once the last dialog has closed. */
  private openRequestedSettings(): void {
    const { settingsProjectId: id } = this.parameters;
    if (!id) return;
    const project = this.store.get(payloadAtom)?.projects.find((known) => known.id === id);
    if (!project) {
      this.showToast('err', say('Project no longer exists.'));
      return;
    }
    this.openDialog({ kind: 'project', mode: 'edit', project });
    const stop = this.store.sub(dialogAtom, () => {
      if (this.store.get(dialogAtom)) return;
      stop();
      const projects = this.store.get(payloadAtom)?.projects;
      this.window.tell({ type: 'torvane:project-settings-closed', projects });
    });
  }

  /** The window's guide follows the project dialog. */
  private tellOfProjectDialog(): void {
    let shown: ProjectDialogMode | undefined;
    this.store.sub(dialogAtom, () => {
      const dialog = this.store.get(dialogAtom);
      const mode = dialog?.kind === 'project' ? dialog.mode : undefined;
      if (mode === shown) return;
      const state = { open: mode !== undefined, mode: mode ?? shown ?? 'new' };
      this.window.tell({ type: 'torvane:project-dialog-state', ...state });
      shown = mode;
    });
  }
}

const HubContext = createContext<HubPage | null>(null);

export const HubProvider = HubContext.Provider;

export function useHub(): HubPage {
  const hub = useContext(HubContext);
  if (!hub) throw new Error('The page is not there.');
  return hub;
}
