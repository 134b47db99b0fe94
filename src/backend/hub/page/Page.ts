import { createStore } from 'jotai';
import type { HubPageView } from '../../../shared/hubMessages';
import { t } from '../../../shared/language';
import type { ProjectsPayload } from './answers';
import type { Backend } from './backend';
import type { PageParameters } from './parameters';
import {
  activeProjectAtom,
  activeProjectIdAtom,
  connectionAtom,
  dialogAtom,
  loadErrorAtom,
  messageAtom,
  type OpenDialog,
  payloadAtom,
  viewAtom,
} from './state';
import type { WindowLink } from './windowLink';

/** What every part of the page works with: its state, the service behind it and the window around it. */
export class Page {
  readonly store = createStore();

  constructor(
    readonly backend: Backend,
    readonly window: WindowLink,
    readonly parameters: PageParameters,
  ) {
    this.store.set(viewAtom, parameters.view);
  }

  async loadProjects(): Promise<void> {
    const answer = await this.backend('GET /api/projects');
    this.store.set(loadErrorAtom, answer.ok ? null : answer.error);
    this.adopt(answer);
  }

  /** Takes over the projects that an answer brings, whether or not it tells of a success. */
  adopt(answer: Partial<ProjectsPayload>): void {
    if (hasProjects(answer)) this.store.set(payloadAtom, answer);
  }

  /** Answers whether the service could say anything. */
  async readConnection(): Promise<boolean> {
    const answer = await this.backend('GET /api/setup/live-connection');
    if (!answer.ok) return false;
    const { ethernet_ssh, usb, project_compatibilities } = answer;
    const connection = { ethernet_ssh, usb, project_compatibilities };
    this.store.set(connectionAtom, (known) =>
      JSON.stringify(known) === JSON.stringify(connection) ? known : connection,
    );
    return true;
  }

  showToast(tone: 'ok' | 'err', text: string): void {
    this.store.set(messageAtom, { tone, text });
  }

  openDialog(dialog: OpenDialog): void {
    this.store.set(dialogAtom, dialog);
  }

  readonly closeDialog = (): void => this.store.set(dialogAtom, null);

  /** The window around the page has the same views, and goes along. */
  switchView(view: HubPageView): void {
    if (!this.window.isFramed) this.store.set(viewAtom, view);
    else
      this.window.tell({ type: 'torvane:navigate-stage', stage: view === 'setup' ? 'doctor' : 'projects' });
  }

  openWorkspace(project = this.store.get(activeProjectAtom)): void {
    if (project) this.store.set(activeProjectIdAtom, project.id);
    if (this.window.isFramed) this.window.tell({ type: 'torvane:open-coding-workspace', project });
    else this.showToast('ok', t('ui.dd97baf69a25'));
  }
}

const hasProjects = (answer: Partial<ProjectsPayload>): answer is ProjectsPayload =>
  answer.projects !== undefined;
