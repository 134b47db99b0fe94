import type { JsonObject, JsonValue } from '../../../shared/settings/records';

/** A target as a file, a request or a proposal describes it: any member may be missing. */
export type TargetRecord = Readonly<Record<string, JsonValue | undefined>>;

/** The members that every target has, in the order in which people read them in the file. */
export const TARGET_MEMBERS = [
  'id',
  'name',
  'cwd',
  'project_type',
  'target_profile',
  'lang',
  'abi',
  'mode',
  'build_cmd',
  'run_cmd',
  'host_artifact',
  'target_bin_path',
] as const;

/** A target as Pelm writes it into the deploy manifest. */
export type TargetEntry = JsonObject & Record<(typeof TARGET_MEMBERS)[number], string>;

/** A member in its text form; empty when it says nothing. */
export function textOf(value: JsonValue | undefined): string {
  return value ? String(value) : '';
}
