import type { DiagnosisAnswer } from '../../../../shared/answers/desktop';
import type { ManagedApplication } from '../../../../shared/answers/liveBoard';
import { say } from '../../../../shared/language';
import { dockStateAtom } from '../../../frame/docks/dockCells';
import { openCodingPanel } from '../../../frame/docks/dockLayout';
import { handOff } from '../../handoff/handOff';
import { catLine, code, debugContextPath, foreign } from '../../handoff/promptText';
import type { Board } from './board';
import { diagArgsAtom, diagReportAtom, diagTargetAppAtom, runningDiagnosesAtom } from './cells';

/** From a row of the deploy tab: opens the debug tab, in whichever zone, and diagnoses there without arguments. */
export function jumpToDiagnosis(board: Board, app: string): Promise<void> {
  board.store.set(diagTargetAppAtom, app);
  board.store.set(dockStateAtom, (state, allowed) => openCodingPanel(state, allowed, 'debug'));
  return diagnose(board, '');
}

/**
 * How a diagnosis is told which application is meant: by its name, with which come its arguments, and by its path where
 * another one before it has that name.
 */
export function diagnosisNameOf(app: ManagedApplication, apps: readonly ManagedApplication[]): string {
  const first = apps.find(({ id }) => id === app.id);
  return first === app ? app.id : (app.target_bin_path ?? app.id);
}

/** Runs the named application under the debugger; without a name the backend takes the project's first target. */
export async function diagnose(board: Board, args = board.store.get(diagArgsAtom)): Promise<void> {
  const { store, window, project } = board;
  const announce = board.announcer('debug');
  const app = store.get(diagTargetAppAtom);
  const name = app || project.projectName;
  store.set(runningDiagnosesAtom, (count) => count + 1);
  announce(say('Running crash & runtime diagnostics for {p0}…', { p0: name }));
  const values = { project_dir: project.projectPath, app, args };
  const report = await window.backend.ask('POST /api/apps/diagnose', values);
  store.set(runningDiagnosesAtom, (count) => count - 1);
  if (board.shows(project)) store.set(diagReportAtom, report);
  announce(verdictOf(report, name));
}

function verdictOf(report: DiagnosisAnswer, name: string): string {
  const { ok, error, crashed, signal, stack_frames = [], target_bin_path = '' } = report;
  if (!ok) return say('✗ Diagnose failed: {p0}', { p0: String(error || say('unknown')) });
  if (!crashed) return say('✓ Diagnosed {p0}: no fatal signal ({p1})', { p0: name, p1: target_bin_path });
  const values = { p0: signal ?? '', p1: name, p2: stack_frames.length };
  return say('💥 Captured {p0} crash in {p1} ({p2} stack frames)', values);
}

/** Points the focused terminal at the record of the last diagnosis. */
export function sendDiagnosis(board: Board): Promise<boolean> {
  const { store, project } = board;
  const report = store.get(diagReportAtom);
  const program = report?.target_bin_path || store.get(diagTargetAppAtom) || project.projectName;
  return handOff(board.window, board.announcer('debug'), ({ isShell, title, pathOf }) => {
    const file = pathOf(debugContextPath());
    if (isShell) {
      const said = say('✓ Inspected .agents/runtime/debug-context.json in shell');
      return { line: `${catLine(file)} || true`, said };
    }
    return {
      line: report?.crashed ? crashPrompt(program, report, file) : generalPrompt(project.projectName, file),
      said: say('✓ Sent debug-context.json handoff to {p0}', { p0: title }),
    };
  });
}

function crashPrompt(program: string, { signal, signal_reason }: DiagnosisAnswer, file: string): string {
  const cause = `${code(signal ?? '')} (${foreign(signal_reason ?? '')})`;
  return `Diagnosis for ${code(program)} caught signal ${cause}. Read ${code(file)} for the full stack trace, registers, and stderr logs, fix the root cause in source code, and re-verify.`;
}

function generalPrompt(projectName: string, file: string): string {
  return `Read ${code(file)} for the latest diagnostic and stderr output of ${code(projectName)}, identify any root cause, fix it, and verify.`;
}
