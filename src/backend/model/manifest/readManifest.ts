import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { rememberPerFile } from '../../paths/fileMemory';
import { isJsonObject } from '../../requestValues';
import { normalizeProjectTargetSpec } from './normalizeTarget';

export const MANIFEST_FILE = 'ipc-deploy.json';

/**
 * The targets of a folder's deploy manifest, and the manifest as it stands there, to be read only; none when it cannot be
 * read.
 */
export function _read_existing_deploy_targets(
  folder: string,
): [targets: ProjectTargetSpec[], manifest: Readonly<JsonObject> | null] {
  const manifest = recordIn(join(folder, MANIFEST_FILE));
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

/** The record in a folder's deploy manifest, if the file is there and holds one. It is the caller's own. */
export function readDeployManifest(folder: string): JsonObject | undefined {
  return structuredClone(recordIn(join(folder, MANIFEST_FILE)));
}

/** The targets of a folder's deploy manifest as they are written there, to be read only. */
export function declaredTargets(folder: string): readonly JsonValue[] {
  return targetList(recordIn(join(folder, MANIFEST_FILE)) ?? {});
}

/** Windows ask for the targets of all projects every few seconds. */
const recordIn = rememberPerFile((file): JsonObject | undefined => {
  try {
    const content: JsonValue = JSON.parse(readFileSync(file, 'utf8'));
    return isJsonObject(content) ? content : undefined;
  } catch {
    return undefined;
  }
});

/** The entries of a manifest; the list has another name in the older form of the file. */
export function targetList(manifest: JsonObject): JsonValue[] {
  return [manifest.targets, manifest.applications].find((list) => Array.isArray(list)) ?? [];
}

/** A list that begins with something else than a record is no list of targets. */
export function hasTargets(manifest: JsonObject): boolean {
  return isJsonObject(targetList(manifest)[0]);
}
