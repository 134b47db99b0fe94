import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { writableCommand } from '../hostSystem';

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

/** A proposed target whose commands can be written for this computer's shell; the others are left empty. */
export function withWritableCommands(target: TargetRecord): TargetRecord {
  const commands = Object.entries({ build_cmd: target.build_cmd, run_cmd: target.run_cmd }).flatMap(
    ([name, command]) => (typeof command === 'string' ? [[name, writableCommand(command)]] : []),
  );
  return { ...target, ...Object.fromEntries(commands) };
}

/** A member in its text form; empty when it says nothing. */
export function textOf(value: JsonValue | undefined): string {
  return value ? String(value) : '';
}
