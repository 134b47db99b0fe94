/*
 * Sends control actions for programs on the board and asks for a run report, announcing the start
 * and the outcome of each. A control action that got an answer is followed by fresh reads of the
 * inventory and the twin, whether it succeeded or not.
 */
import { say } from '../../../../shared/language';
import type { DockProject } from '../../cells';
import { EMPTY_GUI_SIMULATOR_DRAFT, guiSimulatorDraftByTargetAtom } from '../../handoff/drafts';
import type { Board } from './board';
import { deployErrorAtom, diagReportAtom, managedAppsAtom } from './cells';
import { failureOf } from './deploying';

export type ControlAction =
  'start' | 'stop' | 'restart' | 'rollback' | 'promote-systemd' | 'adopt' | 'remove-unmanaged' | 'clean';

/** Acts on a program of the board; "clean" names none. */
export async function controlApplication(
  board: Board,
  action: ControlAction,
  subject?: { app_id: string; target_path?: string },
): Promise<void> {
  // The project is taken once, before the request, so what follows the answer concerns the project
  // the action was started for.
  const { project, window } = board;
  const announce = board.announcer('deploy');
  announce(say('Running {p0} on {p1}…', { p0: action, p1: subject?.app_id ?? say('board') }));
  // Without a subject the spread adds nothing, and the request carries only the action and the
  // project folder.
  const values = { action, project_dir: project.projectPath, ...subject };
  const answer = await window.backend.ask('POST /api/apps/control', values);
  if (answer.ok && action === 'clean') forgetFailures(board, project);
  const done = { p0: action.toUpperCase(), p1: subject?.app_id ?? project.projectName };
  announce(answer.ok ? say('✓ {p0} completed ({p1})', done) : failureOf(action, answer));
  if (answer.unanswered) return;
  await board.inventory.now();
  await board.twin.now();
}

function forgetFailures(board: Board, project: DockProject): void {
  const { store } = board;
  store.set(guiSimulatorDraftByTargetAtom, (all) => ({ ...all, [project.key]: EMPTY_GUI_SIMULATOR_DRAFT }));
  // Drafts are kept per project and can be reset at any time. The error and the report below have
  // one cell each, so they are cleared only if this project is still the one shown.
  if (!board.shows(project)) return;
  store.set(deployErrorAtom, null);
  store.set(diagReportAtom, null);
}

/** The record is about the active target where that is on the board, else about the sample's service. */
export async function writeRunReport(board: Board): Promise<void> {
  const announce = board.announcer('deploy');
  const { project, store, window } = board;
  // A target that is not among the managed programs gives undefined here, and the fixed service id
  // is sent instead.
  const shown = store.get(managedAppsAtom).find(({ id }) => id === project.targetId);
  announce(say('Generating sanitized hardware run record…'));
  const answer = await window.backend.ask('POST /api/apps/run-report', {
    app_id: shown?.id ?? 'am64x-device-service',
  });
  if (answer.ok) return announce(say('✓ Run report saved: {p0}', { p0: answer.report_path ?? '' }));
  const values = { p0: answer.error || say('unknown') };
  announce(
    answer.unanswered ? say('✗ Run report error: {p0}', values) : say('✗ Run report failed: {p0}', values),
  );
}
