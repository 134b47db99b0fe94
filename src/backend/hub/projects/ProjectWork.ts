/*
 * Carries out the actions on projects by asking the backend, passing the answer to the page and
 * reporting the outcome. Changing the stack, syncing the skill and building report through an
 * activity kept per project, which starts as working. The actions behind dialogs instead return an
 * error text, or show a toast, close the dialog and return nothing. Messages to the window pass on
 * selections and changed projects. The class holds no state but the page, whose store keeps the
 * active project and the activities.
 */
import { t } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { withoutEscapes } from '../../../shared/terminals/escapes';
import type { BuildDeployResult } from '../page/answers';
import type { Page } from '../page/Page';
import { stackLabel } from '../page/stacks';
import { type Activity, activeProjectIdAtom, activitiesAtom } from '../page/state';
import { isDesktopProject } from './projectFacts';

/** What people do with the projects of the list. Every change reaches the window, which shows them too. */
export class ProjectWork {
  constructor(private readonly page: Page) {}

  select(project: EnrichedProject): void {
    this.page.store.set(activeProjectIdAtom, project.id);
    this.page.window.tell({ type: 'torvane:select-project', project });
  }

  openDoctor(project: EnrichedProject): void {
    // Set in both cases, so the project is already active when the window or the setup view takes
    // over.
    this.page.store.set(activeProjectIdAtom, project.id);
    if (this.page.window.isFramed) this.page.window.tell({ type: 'torvane:open-board-doctor', project });
    else this.page.switchView('setup');
  }

  async changeStack({ id }: EnrichedProject, lang: string): Promise<void> {
    const stack = stackLabel(lang);
    // Replaces any earlier activity of this project, so an old failure disappears as soon as work
    // starts.
    this.show(id, {
      state: 'working',
      text: t('ui.8a770f1f2a92', { p0: stack }),
    });
    const answer = await this.page.backend('POST /api/projects/change-lang', { id, lang });
    if (!answer.ok) {
      // Stays on the project until it is dismissed or the next action replaces it. The window is
      // not told, as nothing has changed.
      this.show(id, { state: 'failed', text: t('ui.ea8a70c4fdb2', { error: answer.error }) });
      return;
    }
    this.changed(answer.projects, id);
    this.page.adopt(answer);
    this.finish(id, t('ui.4f4dd3a81d42', { p0: stack }));
  }

  async syncProjectSkill({ id }: EnrichedProject): Promise<void> {
    this.show(id, {
      state: 'working',
      text: t('ui.98a455058f4a'),
    });
    const answer = await this.page.backend('POST /api/projects/sync-skill', { id });
    // Adopted before the outcome is tested, so the page gets to see a failed answer too.
    this.page.adopt(answer);
    if (answer.ok) {
      this.finish(id, t('ui.85ca32cb3573'));
    } else {
      this.show(id, { state: 'failed', text: t('ui.1ccd2643df0a', { error: answer.error }) });
    }
  }

  /** Builds a project and runs what came out. */
  async build(project: EnrichedProject): Promise<void> {
    const { id, name, lang = '' } = project;
    const values = { p0: stackLabel(lang), p1: name };
    const text = isDesktopProject(project) ? t('ui.f867fbb347ad', values) : t('ui.d92db0cd85db', values);
    this.show(id, { state: 'working', text });
    const answer = await this.page.backend('POST /api/projects/build-deploy', { id });
    this.page.adopt(answer);
    const report = answer.build_deploy;
    // Success has two levels: answer.ok covers the request, report.ok the build itself. An answer
    // that is ok with a report whose ok is false counts as a failure, while a missing report
    // counts as success, because undefined is not false.
    if (answer.ok && report?.ok !== false) {
      // Unlike finish, this keeps the activity, so the output of the build can still be read.
      this.show(id, { state: 'done', text: report?.note ?? t('ui.3cd463f9a987'), output: outputOf(report) });
      return;
    }
    // The text comes from the level that failed: the build's stderr if the request went through,
    // the answer's error otherwise. An empty text also gives way to the general one, which is why
    // this uses || and not ??.
    const error = withoutEscapes((answer.ok ? report?.stderr : answer.error) || t('ui.f37db2348769'));
    const reason = headline(error);
    // Without a report, any output is taken from the answer itself. If that is blank as well, the
    // error text stands in.
    const output = outputOf(report ?? answer) || error;
    // Output that would only repeat the reason is left out. If stderr is the single line 'error:
    // no target' and stdout is empty, reason and output are equal, and output becomes undefined.
    this.show(id, {
      state: 'failed',
      text: t('ui.1fa92568c715', { error: reason }),
      output: output.trim() === reason ? undefined : output,
    });
  }

  /** Adds what a form describes. Answers why it was refused, or nothing. */
  async create(form: JsonObject, success: (project: EnrichedProject) => string): Promise<string | undefined> {
    const answer = await this.page.backend('POST /api/projects', form);
    this.page.adopt(answer);
    if (!answer.ok) {
      const { error } = answer;
      // The mode affects only the wording here; both kinds use the same request.
      return form.mode === 'import' ? t('ui.62f01ed31650', { error }) : t('ui.32fa25ed6e04', { error });
    }
    const project = answer.projects.find(({ id }) => id === answer.created.id);
    if (!project) return undefined;
    this.page.store.set(activeProjectIdAtom, project.id);
    this.page.showToast('ok', success(project));
    this.page.closeDialog();
    this.page.window.tell({ type: 'torvane:project-created', project, projects: answer.projects });
    return undefined;
  }

  /** Gives a project other settings. Answers why they were refused, or nothing. */
  async configure(id: string, form: JsonObject): Promise<string | undefined> {
    // The spread comes first, so the mode and id given here win over any in the form.
    const answer = await this.page.backend('POST /api/projects', { ...form, mode: 'configure', id });
    this.page.adopt(answer);
    if (!answer.ok) return t('ui.889f37af350d', { error: answer.error });
    this.changed(answer.projects, id);
    this.page.showToast('ok', t('ui.1070be4af48d'));
    this.page.closeDialog();
    return undefined;
  }

  /** Answers why the modules were refused, or nothing. */
  async loadModules(id: string, modules: string[], skip: JsonObject): Promise<string | undefined> {
    // Uses the same endpoint as syncProjectSkill, with the modules to load added. The skip fields
    // are spread last and would override the others, so they must not contain id or load_modules.
    const answer = await this.page.backend('POST /api/projects/sync-skill', {
      id,
      load_modules: modules,
      ...skip,
    });
    this.page.adopt(answer);
    if (!answer.ok) return answer.error;
    this.changed(answer.projects, id);
    this.page.showToast('ok', t('ui.85ca32cb3573'));
    this.page.closeDialog();
    return undefined;
  }

  /** Answers why the project was not removed, or nothing. */
  async delete({ id, name }: EnrichedProject, deleteFiles: boolean): Promise<string | undefined> {
    const answer = await this.page.backend('POST /api/projects/delete', { id, delete_files: deleteFiles });
    this.page.adopt(answer);
    // An empty error also gets the general text, since the dialog shows no message for an empty
    // string.
    if (!answer.ok) return answer.error || t('ui.8dd11de41694');
    // The wording follows what the backend reports as deleted, not what was asked for.
    this.page.showToast(
      'ok',
      answer.files_deleted ? t('ui.d5e8cf03f405', { p0: name }) : t('ui.98771b35d6f3', { p0: name }),
    );
    this.page.closeDialog();
    this.page.window.tell({
      type: 'torvane:project-deleted',
      deletedProjectId: id,
      projects: answer.projects,
    });
    return undefined;
  }

  dismiss(projectId: string): void {
    // Builds a new object without this project's entry and leaves the other activities as they
    // are.
    this.page.store.set(activitiesAtom, ({ [projectId]: _, ...others }) => others);
  }

  private show(projectId: string, activity: Activity): void {
    // Updates from the latest state, so projects that are built at the same time keep their own
    // entries.
    this.page.store.set(activitiesAtom, (known) => ({ ...known, [projectId]: activity }));
  }

  /**
   * For successes that need no further reading: the activity goes and a toast remains.
   */
  private finish(projectId: string, text: string): void {
    this.dismiss(projectId);
    this.page.showToast('ok', text);
  }

  private changed(projects: EnrichedProject[], id: string): void {
    // May be undefined if the list lacks the id; the window is still sent the list.
    const project = projects.find((known) => known.id === id);
    this.page.window.tell({ type: 'torvane:project-updated', projects, project });
  }
}

/** Compilers say first what they are doing. */
function headline(error: string): string {
  const lines = error.trim().split('\n');
  // Picks the first line with 'error' as a whole word in any case, or else the first line.
  // 'Compiling app' followed by 'error: missing crate' gives the second line, while 'errors' alone
  // does not match.
  return lines.find((line) => /\berror\b/i.test(line)) ?? lines[0] ?? '';
}

/**
 * Blank parts are dropped before joining, so stderr alone gets no empty line in front. Without an
 * argument the result is an empty string.
 */
const outputOf = ({ stdout, stderr }: Partial<BuildDeployResult> = {}) =>
  withoutEscapes([stdout, stderr].filter((part) => part?.trim()).join('\n'));
