import { type ControlRequest, app_control as control } from '../board/apps/control';
import { type DeployRequest, app_deploy as deploy } from '../board/apps/deploy';
import { type DiagnosisRequest, diagnose_app as diagnose } from '../board/apps/diagnosis';

// Scripts give these operations one record, or the values one after the other.

type Text = string | null;

export function app_deploy(
  first?: DeployRequest | Text,
  app_id?: Text,
  target_bin_path?: Text,
  mode?: Text,
  force_fail_oracle?: boolean,
) {
  return deploy(
    isRecord(first) ? first : { project_dir: first, app_id, target_bin_path, mode, force_fail_oracle },
  );
}

export function app_control(first: ControlRequest | string, app_id?: Text, target_path?: Text) {
  return control(isRecord(first) ? first : { action: first, app_id, target_path });
}

export function diagnose_app(first?: DiagnosisRequest | Text, args_str?: Text) {
  return diagnose(isRecord(first) ? first : { target_bin_or_app_id: first, args_str });
}

function isRecord<T extends object>(value: T | Text | undefined): value is T {
  return typeof value === 'object' && value !== null;
}
