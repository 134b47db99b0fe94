import type { JsonValue } from '../../../shared/settings/records';
import { parseJson } from '../jsonMembers';

const PREFIX = 'IPC_LANG_VERIFY_JSON=';

/** Takes out of a program's output the record by which it proves that it reached the board's hardware. */
export function splitVerification(output: string): { stdout: string; hardware_verification: JsonValue } {
  const lines = output.split(/\r?\n/);
  const record = lines.findLast((line) => line.startsWith(PREFIX))?.slice(PREFIX.length);
  return {
    stdout: lines.filter((line) => !line.startsWith(PREFIX)).join('\n'),
    hardware_verification: parseJson(record ?? '').value ?? null,
  };
}
