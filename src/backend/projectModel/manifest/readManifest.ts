import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isJsonObject } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { readJsonRecord } from '../../paths/jsonRecords';
import { refuse } from '../../refusal';
import { normalizeProjectTargetSpec } from './normalizeTarget';

export const MANIFEST_FILE = 'ipc-deploy.json';

/** What that file says. People and agents write it too, so whoever reads it looks at each member. */
export type DeployManifest = JsonObject;

/**
 * The targets of a folder's deploy manifest, and the manifest as it stands there, to be read only; none when it cannot be
 * read.
 */
export function _read_existing_deploy_targets(
  folder: string,
): [targets: ProjectTargetSpec[], manifest: Readonly<DeployManifest> | null] {
  const manifest = readDeployManifest(folder);
  if (!manifest) return [[], null];
  const defaults = {
    project_type: typeof manifest.project_type === 'string' ? manifest.project_type : undefined,
    target_profile: typeof manifest.target_profile === 'string' ? manifest.target_profile : undefined,
    project_dir: folder,
    preserve_id: true,
  };
  const targets = hasTargets(manifest)
    ? targetList(manifest)
        .filter(isJsonObject)
        .map((entry) => normalizeProjectTargetSpec(entry, defaults))
    : [];
  return [targets, manifest];
}

/** An older name of the same operation. */
export const _read_existing_deploy_apps = _read_existing_deploy_targets;

/** The record in a folder's deploy manifest, to be read only; nothing when there is none. */
export function readDeployManifest(folder: string): Readonly<DeployManifest> | undefined {
  return readJsonRecord(join(folder, MANIFEST_FILE));
}

/**
 * The same for a build. Refuses a file that cannot be read, since a guess in its place would build another program, and
 * where `isNeeded` also one that is missing.
 */
export function manifestToBuild(folder: string, isNeeded = false): Readonly<DeployManifest> | undefined {
  const path = join(folder, MANIFEST_FILE);
  const manifest = readDeployManifest(folder);
  if (!manifest && (isNeeded || existsSync(path)))
    refuse(uiText('{path} is missing or is not valid JSON. Correct it, then build again.', { path }));
  return manifest;
}

/** The targets of a folder's deploy manifest as they are written there, to be read only. */
export function declaredTargets(folder: string): readonly JsonValue[] {
  return targetList(readDeployManifest(folder) ?? {});
}

/** The ids of those targets; "" stands for a target without one. */
export function declaredIds(folder: string): ReadonlySet<string> {
  return new Set(
    declaredTargets(folder)
      .filter(isJsonObject)
      .map(({ id }) => String(id ?? '')),
  );
}

/** The entries of a manifest; the list has another name in the older form of the file. */
export function targetList(manifest: DeployManifest): JsonValue[] {
  return [manifest.targets, manifest.applications].find((list) => Array.isArray(list)) ?? [];
}

/** A list that begins with something else than a record is no list of targets. */
export function hasTargets(manifest: DeployManifest): boolean {
  return isJsonObject(targetList(manifest)[0]);
}
