/*
 * Brings a project's deploy manifest in line with a request and tells what was done. A complete
 * list of targets replaces the one in the file; without it a missing file is created from the
 * computed targets, and an existing one is merged. The file is written only when there is
 * something new to say, and a copy goes to the inactive archive first where content would
 * otherwise be lost. The answer holds targets even when nothing could be written, so a caller can
 * go on with them.
 */
import { basename } from 'node:path';
import { replaceJsonFile } from '../../../node/replaceFile';
import { isJsonObject } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { isFile } from '../../paths/fileTests';
import { copyToInactive } from '../inactiveArchive';
import { LINK_LEAVES_PROJECT, projectFile } from '../projectFile';
import { entriesForTargets } from './explicitTargets';
import { type MergeRequest, mergeManifest, SCHEMA_VERSION } from './mergeManifest';
import { normalizeProjectTargetSpec } from './normalizeTarget';
import { type DeployManifest, MANIFEST_FILE, readDeployManifest, targetList } from './readManifest';
import { serializeTargetEntry, type WriteContext } from './targetEntry';
import { projectSlug } from './targetIds';
import { type TargetRecord, textOf } from './targetRecord';

export interface ManifestRequest extends MergeRequest {
  /** The complete list of targets, when the caller knows it. */
  targets?: readonly TargetRecord[];
}

/**
 * Creates, replaces or merges the deploy manifest of a project folder, given by its real path. Answers what was done
 * and the targets that now hold.
 */
export async function writeDeployManifest(
  folder: string,
  request: ManifestRequest,
): Promise<[action: string, targets: readonly TargetRecord[]]> {
  const { targets = [], computed, context } = request;
  const file = projectFile(folder, MANIFEST_FILE);
  if (!file) return [LINK_LEAVES_PROJECT, targets.length > 0 ? targets : computed];

  const exists = isFile(file);
  const existing = exists ? readDeployManifest(folder) : undefined;
  if (targets.length > 0) {
    // Must come before the file is replaced: nothing can be carried over from text that gives no
    // record.
    if (exists && !existing) await copyToInactive(folder, MANIFEST_FILE);
    const former = existing ? targetList(existing).filter(isJsonObject) : [];
    const entries = entriesForTargets(targets, former, context);
    // The own members come last but cannot overwrite the new ones, since ownMembers leaves out the
    // names in MANIFEST_MEMBERS.
    await replaceJsonFile(file, { ...newManifest(folder, entries), ...ownMembers(existing) });
    return [exists ? 'updated' : 'created', entries];
  }
  if (!exists) {
    await replaceJsonFile(file, firstManifest(folder, computed, context));
    return ['created', computed];
  }

  const merge = existing && mergeManifest(existing, request);
  if (!merge) return ['preserved (existing file is not a valid manifest; not modified)', computed];
  const { manifest, filled, changed } = merge;
  // Another stack has other commands; those that stood here may be the user's own.
  const isOfNewStack = request.regenerate_deploy_json && !request.preserve_sources && !request.is_existing;
  if (changed && isOfNewStack) await copyToInactive(folder, MANIFEST_FILE);
  if (filled || changed) await replaceJsonFile(file, manifest);
  // A change is judged after an empty list was filled, so filling alone leaves changed false and
  // needs its own answer.
  const unchanged = filled ? 'merged (filled empty targets)' : 'preserved';
  return [changed ? 'merged' : unchanged, targetsOf(manifest, request)];
}

export function firstManifest(
  folder: string,
  targets: readonly TargetRecord[],
  context: WriteContext,
): DeployManifest {
  return newManifest(
    folder,
    targets.map((target) => serializeTargetEntry(target, context)),
  );
}

function newManifest(folder: string, targets: JsonObject[]): DeployManifest {
  return { schema_version: SCHEMA_VERSION, project_id: projectSlug(basename(folder)), targets };
}

/** What users and agents have written beside the targets. */
function ownMembers(existing: Readonly<DeployManifest> = {}): JsonObject {
  return Object.fromEntries(Object.entries(existing).filter(([name]) => !MANIFEST_MEMBERS.has(name)));
}

/**
 * project_type and target_profile are dropped with the old list, because they are defaults for its
 * entries and each new entry states its own.
 */
const MANIFEST_MEMBERS: ReadonlySet<string> = new Set([
  'schema_version',
  'project_id',
  'targets',
  'applications',
  'project_type',
  'target_profile',
]);

function targetsOf(manifest: DeployManifest, { context }: ManifestRequest): TargetRecord[] {
  const defaults = {
    project_type: textOf(manifest.project_type) || context.project_type,
    target_profile: textOf(manifest.target_profile) || context.target_profile,
    project_dir: context.project_dir,
  };
  // preserve_id is not set here, so an entry "my app" is answered as "my-app" while the file keeps
  // its spelling.
  return targetList(manifest)
    .filter(isJsonObject)
    .map((entry) => normalizeProjectTargetSpec(entry, defaults));
}
