import { isJsonObject } from '../../../shared/jsonValues';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { type DeployManifest, hasTargets, targetList } from './readManifest';
import { serializeTargetEntry, type WriteContext } from './targetEntry';
import { TARGET_MEMBERS, type TargetRecord } from './targetRecord';

export const SCHEMA_VERSION = '2.0.0';

export interface MergeRequest {
  /** The targets that were found or are usual for the project; at least one. */
  computed: readonly TargetRecord[];
  context: WriteContext;
  /** Bring the first target to the present settings. */
  regenerate_deploy_json?: boolean;
  preserve_sources?: boolean;
  is_existing?: boolean;
  custom_build_cmd?: JsonValue;
  custom_host_artifact?: JsonValue;
  custom_target_bin_path?: JsonValue;
}

export interface Merge {
  manifest: DeployManifest;
  filled: boolean;
  changed: boolean;
}

/** An existing manifest with what the request changes in it; nothing when it is none that could be changed. */
export function mergeManifest(existing: DeployManifest, request: MergeRequest): Merge | undefined {
  const manifest = structuredClone(existing);
  const filled = fillEmptyList(manifest, request);
  const [primary] = targetList(manifest);
  if (!hasTargets(manifest) || !isJsonObject(primary)) return undefined;

  const before = canonicalJson(manifest);
  if (request.regenerate_deploy_json) regenerate(manifest, primary, request);
  for (const [name, value] of customValues(request)) if (value !== '') primary[name] = value;
  return { manifest, filled, changed: canonicalJson(manifest) !== before };
}

function fillEmptyList(manifest: DeployManifest, { computed, context }: MergeRequest): boolean {
  const hasList = Array.isArray(manifest.targets) || Array.isArray(manifest.applications);
  if (!hasList || targetList(manifest).length > 0 || computed.length === 0) return false;
  manifest.schema_version = SCHEMA_VERSION;
  manifest.targets = computed.map((target) => serializeTargetEntry(target, context));
  delete manifest.applications;
  return true;
}

function regenerate(manifest: DeployManifest, primary: JsonObject, request: MergeRequest): void {
  const { context, computed, preserve_sources, is_existing } = request;
  const { lang, abi, mode, project_type, target_profile } = context;
  if (preserve_sources) {
    Object.assign(primary, { lang, abi, mode, project_type, target_profile });
    for (const [name, value] of customValues(request)) primary[name] = value;
  } else if (is_existing) {
    primary.lang = lang;
  } else {
    // The folder still holds the former stack's files, which say nothing about how this one starts.
    const entry = serializeTargetEntry(computed[0] ?? {}, { ...context, project_dir: '' });
    for (const name of TARGET_MEMBERS) primary[name] = entry[name];
  }
  if (manifest.project_type !== undefined) manifest.project_type = project_type;
  if (manifest.target_profile !== undefined) manifest.target_profile = target_profile;
}

/** The values that the user gave, empty ones too. */
function customValues(request: MergeRequest): [member: string, value: string][] {
  const given: [string, JsonValue | undefined][] = [
    ['build_cmd', request.custom_build_cmd],
    ['host_artifact', request.custom_host_artifact],
    ['target_bin_path', request.custom_target_bin_path],
  ];
  return given.flatMap(([name, value]) =>
    value === undefined || value === null ? [] : [[name, String(value).trim()]],
  );
}

/** The JSON text of a value with sorted names and no white space: the same for values that mean the same. */
function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`;
  if (!isPlainObject(value)) return JSON.stringify(value);
  const members = Object.entries(value)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, member]) => `${JSON.stringify(name)}:${canonicalJson(member)}`);
  return `{${members.join(',')}}`;
}
