/*
 * Takes deploy and diagnosis requests, finds the project's folder and sends the work to this
 * computer or to the board. Both gather the project's facts and let `unknownStack` refuse before
 * `isDesktop` decides the way; desktop work goes through `buildTurn`. A deploy cannot go on
 * without a folder, whereas a diagnosis may still ask the board about a program by name.
 */
import type { DeployAnswer, DiagnosisAnswer } from '../../../shared/answers/desktop';
import { trimmed } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import type { JsonObject } from '../../../shared/settings/records';
import { buildTurn } from '../../board/apps/buildCommand';
import { firstText, lookupProjectMetaSafe } from '../../debug/runtime/projectFacts';
import { isDir } from '../../paths/fileTests';
import { manifestToBuild } from '../../projectModel/manifest/readManifest';
import { answerRefusals, type Failure } from '../../refusal';
import { _diagnose_desktop_app } from '../diagnosis/diagnose';
import { deployToBoard, diagnoseBoardProgram, diagnoseOnBoard } from './boardWork';
import { _deploy_desktop_project } from './hostDeploy';
import { type Neighbours, type Project, resolveProjectDirFromBody, sampleFolder } from './project';

/** Builds a project and proves it where it runs. Only a request that names no project at all means the sample. */
export function deploy_project_unified(body: JsonObject, neighbours: Neighbours): Promise<DeployAnswer> {
  return answerRefusals(() => deploy(body, neighbours));
}

async function deploy(body: JsonObject, neighbours: Neighbours): Promise<DeployAnswer> {
  // The sample steps in only when nothing at all was resolved. A project that was named but not
  // found keeps its name and is refused below, as in "Project directory not found: gone".
  const { named, folder } = resolveProjectDirFromBody(body) ?? {
    named: sampleFolder(),
    folder: sampleFolder(),
  };
  if (!folder || !isDir(folder)) return projectNotFound(named);
  // Without it nobody knows either which computer the project is for.
  manifestToBuild(folder);
  const project = { folder, ...(await lookupProjectMetaSafe(folder)) };
  const refusal = stackRefusal(project, neighbours);
  if (refusal) return refusal;

  const choice = { app_id: firstText('app_id', body), mode: firstText('mode', body) };
  // `target_bin_path` and `force_fail_oracle` are read for the board alone; a desktop deploy knows
  // only the target and the mode.
  if (project.isDesktop) return buildTurn(folder, () => _deploy_desktop_project(project, choice, neighbours));
  return deployToBoard(project, {
    ...choice,
    target_bin_path: firstText('target_bin_path', body),
    force_fail_oracle: Boolean(body.force_fail_oracle),
  });
}

/** Runs a program once to find out whether it crashes, and where. */
export async function diagnose_project_unified(
  body: JsonObject,
  neighbours: Neighbours,
): Promise<DiagnosisAnswer> {
  const { named, folder } = resolveProjectDirFromBody(body) ?? {};
  // A blank `app` counts as none, so `app_id` gets its turn.
  const spec = trimmed(body.app) || trimmed(body.app_id);
  const args = String(body.args ?? '');
  if (!folder || !isDir(folder)) {
    // A missing project matters only if no program was asked for. With `project_id: 'gone'` and
    // `app: 'x'`, the board diagnoses `x`, and no debug context is written.
    return named && !spec ? projectNotFound(named) : diagnoseBoardProgram(spec, args);
  }
  const project = { folder, ...(await lookupProjectMetaSafe(folder)) };
  const refusal = stackRefusal(project, neighbours);
  if (refusal) return refusal;
  return project.isDesktop
    ? buildTurn(folder, () => _diagnose_desktop_app(project, spec, args, neighbours))
    : diagnoseOnBoard(project, spec, args);
}

function projectNotFound(named: string): Failure {
  return { ok: false, error: uiText('Project directory not found: {p0}', { p0: named }) };
}

function stackRefusal({ studioEntry, manifest }: Project, { unknownStack }: Neighbours) {
  return unknownStack({ lang: firstText('lang', studioEntry) }, manifest);
}
