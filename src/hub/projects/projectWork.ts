/*
 * Carries out the actions on projects: it sends a request to the backend, hands the answer to the
 * page and reports the outcome. Language switches, syncs and builds report through an activity
 * kept per project id in a shared atom, with a toast for a finished switch or sync. The form
 * actions and deletion instead return a refusal text, or undefined, and close the dialog
 * themselves once they succeed. Changes to the list are also told to the surrounding window as
 * messages, which carry the new list from the answer.
 */
import type { BuildDeployResult } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import { type EnrichedProject, FOLDER_IN_USE } from '../../shared/projects/records';
import type { JsonObject } from '../../shared/settings/records';
import { withoutEscapes } from '../../shared/terminals/escapes';
import type { Page } from '../page/page';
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
    // Set before either route is taken, so the setup view opens with this project already active.
    this.page.store.set(activeProjectIdAtom, project.id);
    // Inside a frame the surrounding window is asked to open the doctor; standing alone, the hub
    // switches to its own setup view.
    if (this.page.window.isFramed) this.page.window.tell({ type: 'torvane:open-board-doctor', project });
    else this.page.switchView('setup');
  }

  async changeStack({ id, imported_existing }: EnrichedProject, lang: string): Promise<void> {
    const stack = stackLabel(lang);
    // This entry stays until it is replaced or dismissed, so the code after the request has to end
    // in show or finish.
    this.show(id, {
      state: 'working',
      text: say('Switching project to {p0} and injecting source and cross-compilation settings…', {
        p0: stack,
      }),
    });
    const answer = await this.page.backend('POST /api/projects/change-lang', { id, lang });
    if (!answer.ok) {
      this.show(id, {
        state: 'failed',
        text: say('Language switch failed: {error}', { error: answer.error }),
      });
      return;
    }
    this.changed(answer.projects, id);
    this.page.adopt(answer);
    const done = say('Project switched to {p0}. Click Deploy to build and deploy for target verification.', {
      p0: stack,
    });
    // Only a project that was made here gets the stack's own sources, which may take the place of the user's.
    const kept = imported_existing ? '' : say('Files that gave way are kept in .agents/inactive/.');
    // Trimming removes the space left at the end when kept is empty, as it is for imported
    // projects.
    this.finish(id, `${done} ${kept}`.trim());
  }

  async syncProjectSkill({ id }: EnrichedProject): Promise<void> {
    this.show(id, {
      state: 'working',
      text: say('Syncing project documentation (.agents/docs/) and settings…'),
    });
    const answer = await this.page.backend('POST /api/projects/sync-skill', { id });
    // Handed over before ok is tested, so the page receives refused answers too.
    this.page.adopt(answer);
    if (answer.ok) {
      this.finish(
        id,
        say('Synced skills, harness, and versioned documentation (.agents/doc-manifest.json).'),
      );
    } else {
      this.show(id, { state: 'failed', text: say('Sync failed: {error}', { error: answer.error }) });
    }
  }

  /** Builds a project and runs what came out. */
  async build(project: EnrichedProject): Promise<void> {
    const { id, name, lang = '' } = project;
    const values = { p0: stackLabel(lang), p1: name };
    // The kind of project changes the wording only; the request below is the same for both.
    const text = isDesktopProject(project)
      ? say('Building desktop project “{p1}” with {p0} and verifying on the host OS…', values)
      : say('Cross-compiling project “{p1}” with {p0} on the development host…', values);
    this.show(id, { state: 'working', text });
    const answer = await this.page.backend('POST /api/projects/build-deploy', { id });
    this.page.adopt(answer);
    const report = answer.build_deploy;
    // An accepted request can still hold a failed build, so both flags count. An answer without a
    // report passes as finished.
    if (answer.ok && report?.ok !== false) {
      this.show(id, {
        state: 'done',
        text: report?.note ?? say('Build finished.'),
        output: outputOf(report),
      });
      return;
    }
    // The build's stderr explains a failed build, the answer's error a refused request. Using ||
    // lets an empty text fall through to the general sentence.
    const error = withoutEscapes(
      (answer.ok ? report?.stderr : answer.error) || say('The program ended with an error.'),
    );
    const reason = headline(error);
    // A refused answer without a report may carry stdout and stderr itself, so it is read in the
    // report's place. Without any output there, the error text serves.
    const output = outputOf(report ?? answer) || error;
    // Output that says no more than the reason is left out. If stderr is just "error: no target"
    // and stdout is empty, the line would otherwise appear twice.
    this.show(id, {
      state: 'failed',
      text: say('Build or deployment failed: {error}', { error: reason }),
      output: output.trim() === reason ? undefined : output,
    });
  }

  /** Adds what a form describes. Answers why it was refused, or nothing. */
  async create(form: JsonObject, success: (project: EnrichedProject) => string): Promise<string | undefined> {
    const answer = await this.page.backend('POST /api/projects', form);
    this.page.adopt(answer);
    // Returning here leaves the dialog open, so the form can show the reason and be sent again.
    if (!answer.ok) {
      const { error } = answer;
      return form.mode === 'import'
        ? say('Existing project import failed: {error}', { error })
        : say('Project creation failed: {error}', { error });
    }
    // The full record is taken from the new list by its id, since the toast and the window message
    // need the whole project.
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
    // Mode and id come after the spread, so fields of the same name in the form cannot replace
    // them.
    const answer = await this.page.backend('POST /api/projects', { ...form, mode: 'configure', id });
    this.page.adopt(answer);
    if (!answer.ok) return say('Could not save project settings: {error}', { error: answer.error });
    this.changed(answer.projects, id);
    this.page.showToast('ok', say('Project settings and navigation updated.'));
    this.page.closeDialog();
    return undefined;
  }

  /** Answers why the modules were refused, or nothing. */
  async loadModules(id: string, modules: string[], skip: JsonObject): Promise<string | undefined> {
    // The same endpoint as a plain sync, told apart by load_modules. Since skip is spread last, it
    // must not hold keys named id or load_modules.
    const answer = await this.page.backend('POST /api/projects/sync-skill', {
      id,
      load_modules: modules,
      ...skip,
    });
    this.page.adopt(answer);
    if (!answer.ok) return answer.error;
    this.changed(answer.projects, id);
    this.page.showToast(
      'ok',
      say('Synced skills, harness, and versioned documentation (.agents/doc-manifest.json).'),
    );
    this.page.closeDialog();
    return undefined;
  }

  /** Answers why the project was not removed, or nothing. */
  async delete({ id, name }: EnrichedProject, deleteFiles: boolean): Promise<string | undefined> {
    // Kept as a function because the same request may have to be sent twice.
    const remove = () => this.page.backend('POST /api/projects/delete', { id, delete_files: deleteFiles });
    let answer = await remove();
    // Only a folder in use leads to a second attempt, after the window was asked to end the
    // project's terminals. There is one retry; if that is refused too, its error is returned.
    if (!answer.ok && answer.error_code === FOLDER_IN_USE) {
      this.page.window.tell({ type: 'torvane:end-terminals', projectId: id });
      answer = await remove();
    }
    this.page.adopt(answer);
    // An empty error still yields a text, because returning nothing stands for success.
    if (!answer.ok) return answer.error || say('Delete failed.');
    // Three outcomes are told apart: the folder was deleted, deletion was asked for but no folder
    // was there, or the files were meant to stay.
    this.page.showToast(
      'ok',
      answer.files_deleted
        ? say('Deleted project “{p0}” and its folder from disk.', { p0: name })
        : deleteFiles
          ? say('Removed “{p0}” from the list. There was no folder to delete.', { p0: name })
          : say('Removed “{p0}” from the list; files remain on disk.', { p0: name }),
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
    // Builds a new object without this id instead of deleting the key in place, so the atom's
    // readers notice the change. An unknown id does no harm.
    this.page.store.set(activitiesAtom, ({ [projectId]: _, ...others }) => others);
  }

  /**
   * Replaces the project's whole entry, so output from an earlier build does not linger beside a
   * new state. Entries of other projects are kept.
   */
  private show(projectId: string, activity: Activity): void {
    this.page.store.set(activitiesAtom, (known) => ({ ...known, [projectId]: activity }));
  }

  /**
   * For work that leaves nothing to read. A finished build uses show instead, because its output
   * should stay visible.
   */
  private finish(projectId: string, text: string): void {
    this.dismiss(projectId);
    this.page.showToast('ok', text);
  }

  /**
   * The window gets the full list as well as the one record, which is undefined if the list does
   * not hold the id.
   */
  private changed(projects: EnrichedProject[], id: string): void {
    const project = projects.find((known) => known.id === id);
    this.page.window.tell({ type: 'torvane:project-updated', projects, project });
  }
}

/** Compilers say first what they are doing. */
function headline(error: string): string {
  // Trimmed first, so that the fallback to the first line does not hit a blank one. From
  // "Compiling demo" followed by "error: x not found" the second line is taken. The match ignores
  // case but wants the whole word, so "2 errors" does not count.
  const lines = error.trim().split('\n');
  return lines.find((line) => /\berror\b/i.test(line)) ?? lines[0] ?? '';
}

/**
 * Blank parts are dropped before joining, so a lone stdout gets no stray line break. The default
 * lets callers pass a missing report and get an empty text.
 */
const outputOf = ({ stdout, stderr }: Partial<BuildDeployResult> = {}) =>
  withoutEscapes([stdout, stderr].filter((part) => part?.trim()).join('\n'));
