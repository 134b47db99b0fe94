import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { diskAnswers } from '../../node/diskAnswers';
import type { HostPlace } from '../../shared/answers/host';
import { isJsonObject, parseJsonFile, trimmed } from '../../shared/jsonValues';
import { DESKTOP_PROFILE_ID } from '../../shared/projects/defaults';
import { isHostExecutionTarget } from '../../shared/projects/projectTarget';
import type { BackendFailure } from '../../shared/projects/records';
import type { JsonObject, JsonValue } from '../../shared/settings/records';
import { debug_runtime_rel } from '../debug/runtime/runtimeFolder';
import { isInside, resolveRealAncestorPath } from '../paths/containment';
import { expandHome } from '../paths/expandHome';
import { isDir, isFile } from '../paths/fileTests';
import { resolveRealPath } from '../paths/realPath';
import { normalizeProjectTargetSpec } from '../projectModel/manifest/normalizeTarget';
import { type DeployManifest, MANIFEST_FILE, targetList } from '../projectModel/manifest/readManifest';
import { isValidTargetCwd } from '../projectModel/manifest/targetCwd';
import { isValidTargetId } from '../projectModel/manifest/targetIds';
import type { TargetRecord } from '../projectModel/manifest/targetRecord';
import type { ProjectModel } from '../projectModel/projectModel';

/** One target of a project, ready to be worked on: checked, and with its places resolved. */
export interface TargetExecutionScope {
  /** The project's real path. */
  rootDir: string;
  /** The real path of the target's working folder, which may not be there. */
  workDir: string;
  /** Empty when the project lists no target. */
  targetId: string;
  spec: TargetRecord | null;
  /** Names the target among those of all projects. */
  key: string;
  /** The target's runtime folder, relative to the project. */
  runtimeRel: string;
}

/** Finds a target by its exact id, or the first one. Fails with a message for people when there is none to work on. */
export async function resolveTargetExecution(
  projectDir: string,
  requestedId: string,
  inspect: ProjectModel['inspect'],
): Promise<TargetExecutionScope> {
  if (!(await diskAnswers(expandHome(projectDir))))
    throw new Error(`The disk does not answer: ${projectDir}`);
  const rootDir = resolveRealPath(projectDir);
  const manifest = readManifest(rootDir);
  const wanted = requestedId.trim();
  const listed = manifest ? targetList(manifest).filter(isJsonObject) : [];
  const targets = manifest || wanted === '' ? listed : await foundTargets(rootDir, inspect);
  const entry = targets.find(({ id }) => wanted === '' || id === wanted);
  if (!entry && wanted !== '') throw new Error(`Target '${wanted}' not found in ${rootDir}.`);

  const targetId = String(entry?.id ?? '');
  const isCurrentForm = Array.isArray(manifest?.targets);
  checkId(targetId, targets, entry !== undefined && isCurrentForm);
  return {
    rootDir,
    workDir: workFolder(rootDir, targetId, entry?.cwd),
    targetId,
    spec: entry && isCurrentForm ? complete(entry, manifest ?? {}, rootDir) : (entry ?? null),
    key: targetId ? `${rootDir}::${targetId}` : rootDir,
    runtimeRel: debug_runtime_rel(targetId),
  };
}

/** A target that does not say where it runs may run on this computer. */
export function mayRunHere({ spec }: TargetExecutionScope): boolean {
  const saysWhere = spec && (spec.target_profile || spec.project_type || spec.abi);
  return !saysWhere || isHostExecutionTarget(spec);
}

/** Refuses to run a board's program on this computer. */
export function requireHostExecution(scope: TargetExecutionScope): void {
  if (!mayRunHere(scope)) {
    throw new Error(`Target '${scope.targetId}' executes on the board; use its deployment controls.`);
  }
}

/** The answer for a target whose working folder is not there. */
export function missingFolder({ workDir }: TargetExecutionScope): BackendFailure | undefined {
  return isDir(workDir) ? undefined : { ok: false, error: `Project directory not found: ${workDir}` };
}

export function placeOf({ rootDir, targetId, workDir }: TargetExecutionScope): HostPlace {
  return { project_dir: rootDir, target_id: targetId || null, cwd: workDir };
}

function readManifest(rootDir: string): JsonObject | undefined {
  const file = join(rootDir, MANIFEST_FILE);
  if (!isFile(file)) return undefined;
  const content = parseJsonFile(readFileSync(file, 'utf8'));
  if (!isJsonObject(content)) throw new Error(`${MANIFEST_FILE} must contain a project object.`);
  return content;
}

/** A folder that nobody has made ready yet still holds programs. */
async function foundTargets(rootDir: string, inspect: ProjectModel['inspect']): Promise<TargetRecord[]> {
  const inspection = await inspect(rootDir, { target_profile: DESKTOP_PROFILE_ID });
  return inspection.ok ? inspection.discovered_targets : [];
}

function checkId(id: string, targets: readonly TargetRecord[], isNeeded: boolean): void {
  if (id === '' && isNeeded) throw new Error('A v2 target requires an id.');
  if (id === '') return;
  const others = targets.filter((target) => String(target.id ?? '').toLowerCase() === id.toLowerCase());
  if (others.length > 1) throw new Error(`Duplicate target id '${id}'.`);
  if (!isValidTargetId(id) || id !== id.trim()) throw new Error(`Unsafe target id '${id}'.`);
}

function workFolder(rootDir: string, id: string, cwd: JsonValue | undefined): string {
  if (!isValidTargetCwd(cwd)) throw new Error(`Target '${id}' has unsafe cwd '${cwd}'.`);
  const folder = resolveRealAncestorPath(join(rootDir, trimmed(cwd).replaceAll('\\', '/')));
  if (!isInside(rootDir, folder)) throw new Error(`Target '${id}' resolves outside the project.`);
  return folder;
}

function complete(entry: TargetRecord, manifest: DeployManifest, project_dir: string): TargetRecord {
  return normalizeProjectTargetSpec(entry, {
    project_type: trimmed(manifest.project_type),
    target_profile: trimmed(manifest.target_profile),
    project_dir,
    preserve_id: true,
  });
}
