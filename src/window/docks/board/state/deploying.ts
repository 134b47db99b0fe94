/*
 * Builds, runs, stops and deploys what the active project holds, and reports the outcome in the
 * status line, the error cell and the receipts. A deploy takes hold of the project at its start
 * and hands it through each step, so that later requests name the same project even if the user
 * has moved on. Cells of the view are written only while that project is shown, whereas the status
 * line is written regardless. Work on a target also counts as open until its new state has been
 * fetched.
 */
import type { DeployReceipt } from '../../../../shared/answers/desktop';
import { say } from '../../../../shared/language';
import { activeTargetIdsAtom } from '../../../state/projects/projects';
import type { DockProject } from '../../cells';
import { handOff } from '../../handoff/handOff';
import { catLine, code, debugContextPath } from '../../handoff/promptText';
import { type Board, scopeOf } from './board';
import {
  appDeployReceiptsAtom,
  type DeployView,
  deployErrorAtom,
  deployingProjectAtom,
  deployRightModeAtom,
  openTargetActionsAtom,
  selectedLogTargetIdAtom,
  targetLogKindAtom,
  targetRowsAtom,
} from './cells';

/**
 * A function, so that the sentence is looked up when needed and not once at loading.
 */
const rolledBack = () => say('Deployment verification failed (auto-rolled back to .prev)');

/** Runs the active target, which for the board is a verified deploy; a project without targets is deployed whole. */
export function deployAndVerify(board: Board): Promise<void> {
  const { project, store } = board;
  const rows = store.get(targetRowsAtom);
  // The chosen target may be absent from the rows; then the first one is taken, and with no rows
  // there is none.
  const target = rows.find(({ id }) => id === project.targetId) ?? rows[0];
  return whileDeploying(board, async () => {
    if (!target) return deployProject(board, project);
    // A desktop program needs its own build first, and a failed build ends the deploy. A board
    // target goes straight to the run request.
    if (target.runtime.is_desktop && !(await buildTarget(board, target.id, project))) return;
    await runTarget(board, target.id, project);
  });
}

/** One deploy or language test at a time. */
export async function whileDeploying({ store, project }: Board, work: () => Promise<void>): Promise<void> {
  // A second call ends here without a message. Nothing is awaited between this check and the next
  // line, so two calls cannot both get through.
  if (store.get(deployingProjectAtom) !== null) return;
  store.set(deployingProjectAtom, project.projectName);
  // The mark is removed even when the work throws; otherwise no further deploy could start in this
  // window.
  await work().finally(() => store.set(deployingProjectAtom, null));
}

/** Clears the last error and shows the view in which the outcome will stand. */
export function beginIn({ store }: Board, view: DeployView): void {
  store.set(deployErrorAtom, null);
  store.set(deployRightModeAtom, view);
}

async function deployProject(board: Board, project: DockProject): Promise<void> {
  const announce = board.announcer('deploy');
  beginIn(board, 'receipt');
  announce(say('Building & deploying {p0} via 6-stage pipeline…', { p0: project.projectName }));
  const answer = await board.window.backend.ask('POST /api/apps/deploy', {
    project_dir: project.projectPath,
  });
  // Done before the outcome is looked at, so the receipts of a failed deploy can be seen too.
  showReceipts(board, project, answer.results);
  if (answer.ok) {
    // A count that is missing or zero is told as 1.
    const values = { p0: answer.application_count || 1, p1: answer.ssh_target ?? '' };
    announce(onlyVerified(answer.results) ?? say('✓ Deployed & verified {p0} app(s) on {p1}', values));
  } else {
    // Without an answer, or when configuration is still required, no file is named in the error.
    const isRecorded = !answer.unanswered && !answer.configuration_required;
    const reason = reasonOf(answer.error, answer.results);
    fail(board, project, reason, isRecorded ? debugContextPath() : undefined);
  }
  // Not awaited: the deploy counts as finished while the tabs catch up.
  if (!answer.unanswered) void refreshAfterDeploy(board);
}

async function refreshAfterDeploy({ targets, inventory, twin }: Board): Promise<void> {
  // One after the other, so each request starts only when the one before has ended.
  for (const fetcher of [targets, inventory, twin]) await fetcher.now();
}

/** Makes it the window's active target, and the one whose logs are shown. */
export function selectTarget({ store, project: { projectId } }: Board, id: string): void {
  // The choices of other projects are kept. Without a project id nothing can be recorded, and only
  // the log selection changes.
  if (projectId) store.set(activeTargetIdsAtom, (chosen) => ({ ...chosen, [projectId]: id }));
  store.set(selectedLogTargetIdAtom, id);
}

export function showTargetOutput(board: Board, id: string): void {
  // The selection must come before the fetch, which reads it. The active target stays as it is.
  board.store.set(selectedLogTargetIdAtom, id);
  board.store.set(deployRightModeAtom, 'logs');
  void board.logs.now();
}

/**
 * The default suits a press on a row. A caller that has already waited must pass its own project,
 * since the shown one may have changed. The result tells whether a run may follow.
 */
export async function buildTarget(board: Board, id: string, project = board.project): Promise<boolean> {
  const announce = board.announcer('deploy');
  announce(`${say('Build')} · ${id}`);
  const { ok } = await workOnTarget(board, project, id, 'build');
  // A failure has already been announced by workOnTarget, so nothing is said about it here.
  if (ok) announce(`${say('BUILT')} · ${id}`);
  return ok;
}

export async function runTarget(board: Board, id: string, project = board.project): Promise<void> {
  const announce = board.announcer('deploy');
  announce(`${say('Run')} · ${id}`);
  const answer = await workOnTarget(board, project, id, 'run');
  // Not every kind of answer has this field, so its presence is tested before it is read.
  const receipts = 'deploy_result' in answer ? answer.deploy_result?.deployed_applications : undefined;
  showReceipts(board, project, receipts);
  if (!answer.ok) return;
  const { pid } = answer.runtime;
  // A pid of 7 for "sensor" gives "RUNNING · PID 7 · sensor"; without a pid the line is "Run ·
  // sensor".
  announce(onlyVerified(receipts) ?? `${pid ? say('RUNNING · PID {pid}', { pid }) : say('Run')} · ${id}`);
}

/** The status after a deploy for the board that had nothing to run there. */
function onlyVerified(receipts: DeployReceipt[] = []): string | undefined {
  // One receipt at another stage is enough to return nothing, and so is an empty list; the caller
  // then uses its usual text.
  if (receipts.length === 0 || receipts.some(({ stage }) => stage !== 'verified')) return undefined;
  const names = receipts.map(({ id }) => id).join(', ');
  return say('✓ Built & verified {p0}; it is no program, and nothing was sent to the board', { p0: names });
}

async function workOnTarget(board: Board, project: DockProject, id: string, work: 'build' | 'run') {
  const { store, window } = board;
  // When the user has changed projects between build and run, the run is still requested, but
  // selection and view are left alone.
  if (board.shows(project)) {
    selectTarget(board, id);
    store.set(targetLogKindAtom, work);
    beginIn(board, 'logs');
  }
  // A count and not a flag, because work on several targets can overlap.
  store.set(openTargetActionsAtom, (count) => count + 1);
  const answer = await window.backend.ask(`POST /api/targets/${work}`, {
    ...scopeOf(project),
    target_id: id,
  });
  // The fresh status is awaited before the count goes down, so that a program now running is
  // already in the rows and the busy state has no gap.
  if (!answer.unanswered) await refreshTargets(board, project);
  store.set(openTargetActionsAtom, (count) => count - 1);
  // A request that was refused before any work has no runtime, and has left no record.
  if (!answer.ok) {
    const receipts = 'deploy_result' in answer ? answer.deploy_result?.deployed_applications : undefined;
    // For a run the receipts may explain more than the answer's error, so both are passed on.
    const reason = reasonOf(answer.error, receipts);
    fail(board, project, reason, 'runtime' in answer ? debugContextPath(id) : undefined);
  }
  return answer;
}

export async function stopTarget(board: Board, id: string): Promise<void> {
  const { project, window } = board;
  const announce = board.announcer('deploy');
  announce(`${say('Stop')} · ${id}`);
  // The stop names the project held from the start, even if the announcement is followed by a
  // change.
  const answer = await window.backend.ask('POST /api/targets/stop', { ...scopeOf(project), target_id: id });
  // Fetched before the outcome is announced, so the rows already agree with the message.
  if (!answer.unanswered) await refreshTargets(board, project);
  announce(answer.ok ? `${say('STOPPED')} · ${id}` : failureOf('stop', answer));
}

/** The status for an action that was refused, or whose request got no answer. */
export function failureOf(action: string, answer: { error?: string; unanswered?: true }): string {
  // An empty error text counts as missing.
  const values = { p0: action, p1: answer.error || say('unknown error') };
  return answer.unanswered ? say('✗ {p0} error: {p1}', values) : say('✗ {p0} failed: {p1}', values);
}

async function refreshTargets(board: Board, project: DockProject): Promise<void> {
  // The project is checked before each fetch, because it can change while the first one is under
  // way.
  for (const fetcher of [board.targets, board.logs]) if (board.shows(project)) await fetcher.now();
}

/** A program that has failed its check did not fail to be deployed: the verdict tells why it did not stay. */
function reasonOf(error: string | undefined, receipts: DeployReceipt[] = []): string | undefined {
  const failed = receipts.find(({ ok }) => !ok);
  // The answer's error comes first and the receipt's own second. The verdict of the check is used
  // only when the failed receipt has a verdict and no error.
  if (!failed || failed.error || !failed.oracle_detail) return error || failed?.error;
  const verdict = failed.rolled_back ? rolledBack() : error;
  // If the answer has no error and nothing was rolled back, the filter leaves the detail alone,
  // without a leading colon.
  return [verdict, failed.oracle_detail].filter(Boolean).join(': ');
}

function showReceipts(board: Board, project: DockProject, receipts: DeployReceipt[] | undefined): void {
  // Missing receipts leave the earlier ones standing, while an empty list replaces them.
  if (receipts && board.shows(project)) board.store.set(appDeployReceiptsAtom, receipts);
}

function fail(board: Board, project: DockProject, error: string | undefined, debugContext?: string): void {
  const text = error || rolledBack();
  // Someone looking at another project learns of the failure only from the status line below.
  if (board.shows(project)) board.store.set(deployErrorAtom, { text, debugContext });
  board.announcer('deploy')(say('✗ Deploy failed: {p0}', { p0: text }));
}

/** Points the focused terminal at the record of a failed build or deploy. */
export function askAgentToFix(board: Board, debugContext: string): Promise<boolean> {
  const name = code(board.project.projectName);
  return handOff(board.window, board.announcer('deploy'), ({ isShell, pathOf }) => {
    // The path is worked out for the receiving terminal, so it is known only inside this callback.
    const file = pathOf(debugContext);
    const prompt = `Build/deploy for ${name} failed (details saved in ${code(file)}). Please inspect ${code(file)}, fix the root cause, and re-verify.`;
    // A shell gets a command that prints the file, and "|| true" lets it end successfully even if
    // the file cannot be read. Anything else gets the request in words.
    return { line: isShell ? `${catLine(file)} || true` : prompt };
  });
}
