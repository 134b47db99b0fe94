import { createStore } from 'jotai';
import type { ProjectsPayload } from '../../shared/answers/projects';
import type { HubPageView } from '../../shared/hubMessages';
import { say } from '../../shared/language';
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
  /** Looks at the projects are numbered: a slow one must not hide what became known after it. */
  private lastLook = 0;
  private shownLook = 0;

  constructor(
    readonly backend: Backend,
    readonly window: WindowLink,
    readonly parameters: PageParameters,
  ) {
    this.store.set(viewAtom, parameters.view);
  }

  async loadProjects(): Promise<void> {
    this.lastLook += 1;
    const look = this.lastLook;
    const answer = await this.backend('GET /api/projects');
    if (look < this.shownLook) return;
    this.shownLook = look;
    this.store.set(loadErrorAtom, answer.ok ? null : answer.error);
    if (hasProjects(answer)) {
      this.store.set(payloadAtom, (known) => (known && newsOf(known) === newsOf(answer) ? known : answer));
    }
  }

  /** Takes over the projects that an answer brings, whether or not it tells of a success. */
  adopt(answer: Partial<ProjectsPayload>): void {
    if (!hasProjects(answer)) return;
    this.lastLook += 1;
    this.shownLook = this.lastLook;
    this.store.set(payloadAtom, answer);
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
    else this.showToast('ok', say('Use the Pelm desktop window for multiple agent terminals and panels'));
  }
}

/** All of a list but its time, which is another each time: what is known already is not drawn anew. */
const newsOf = ({ catalog, ...rest }: ProjectsPayload): string =>
  JSON.stringify([rest, { ...catalog, last_checked: undefined }]);

const hasProjects = (answer: Partial<ProjectsPayload>): answer is ProjectsPayload =>
  answer.projects !== undefined;
