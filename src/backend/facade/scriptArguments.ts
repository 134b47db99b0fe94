import { isJsonObject, textList } from '../../shared/jsonValues';
import type { ProjectInspection } from '../../shared/projects/inspection';
import { isPlainObject } from '../../shared/settings/plainObjects';
import type { JsonObject, JsonValue } from '../../shared/settings/records';
import type { InjectOptions } from '../projectModel/injection/options';
import type { InspectionOptions } from '../projectModel/inspection/inspectProject';

// Scripts of different age call the project model in different ways and know some options by other names.

/**
 * The options of an inspection from what stands behind the folder: a record; a profile and a record; or the values one
 * after the other. A record's member counts more than the value that stands in its place.
 */
export function inspectionArguments(...values: (JsonValue | undefined)[]): InspectionOptions {
  const options = values.slice(0, 2).find(isJsonObject) ?? {};
  const [profile, abi, mode, type, skipDocs, skipSkill, modules] = values;
  return {
    target_profile: text(options.target_profile) ?? text(profile),
    abi: text(options.abi_override ?? options.abi ?? abi),
    exec_mode: text(options.exec_mode_override ?? options.exec_mode ?? mode),
    project_type: text(options.project_type_override ?? options.project_type ?? type),
    skip_docs: Boolean(options.skip_docs ?? skipDocs),
    skip_skill: Boolean(options.skip_skill ?? skipSkill),
    modules: options.modules ?? modules ?? undefined,
    rescan_targets: Boolean(options.rescan_targets),
    state: isJsonObject(options.state) ? options.state : undefined,
  };
}

/** The options of an injection as a script gives them; a member of the wrong kind counts as none. */
export function injectOptions({ inspection, ...options }: ScriptInjectOptions = {}): InjectOptions {
  const { stack_config: config, targets } = options;
  return {
    lang: text(options.lang),
    target_profile: text(options.target_profile),
    project_type: text(options.project_type),
    template_id: text(options.template_id),
    abi: text(options.abi),
    exec_mode: text(options.exec_mode),
    stack_config: isJsonObject(config) ? config : {},
    modules: textList(options.modules),
    peripherals: textList(options.peripherals),
    is_existing: Boolean(options.is_existing ?? options.existing_only),
    preserve_sources: Boolean(options.preserve_sources),
    regenerate_deploy_json: Boolean(options.regenerate_deploy_json),
    inspection: isPlainObject(inspection) ? inspection : undefined,
    targets: Array.isArray(targets) ? targets.filter(isJsonObject) : [],
    custom_build_cmd: options.custom_build_cmd ?? options.build_cmd,
    custom_host_artifact: options.custom_host_artifact ?? options.host_artifact,
    custom_target_bin_path: options.custom_target_bin_path ?? options.target_bin_path,
    skip_docs: Boolean(options.skip_docs),
    skip_skill: Boolean(options.skip_skill),
    doc_injection_mode: text(options.doc_injection_mode),
  };
}

type ScriptInjectOptions = { inspection?: ProjectInspection | null } & Omit<
  Partial<JsonObject>,
  'inspection'
>;

const text = (value: JsonValue | undefined) => (typeof value === 'string' && value ? value : undefined);
