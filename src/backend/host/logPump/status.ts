import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { renamePatientlySync } from '../../../node/patiently';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { ToldAddress } from '../output/findInOutput';

/** What the log pump tells about its program. */
export interface LogPumpStatus {
  /** Nothing when the program did not start. */
  pid: number | null;
  pumpPid: number;
  /** The program has ended, and so has its output. */
  exited: boolean;
  /** Known once the program has ended. */
  exitCode: number | null;
  signal: string | null;
  /** Where it can be reached. The log does not keep it for long when much is written. */
  address?: ToldAddress;
}

const temporaryFile = (path: string) => `${path}.tmp`;

/** Replaces the status in one step. The name cannot be guessed, and a file that is there already is not written to. */
export function writeStatus(path: string, status: LogPumpStatus): void {
  // What a failed attempt has left.
  rmSync(temporaryFile(path), { force: true });
  writeFileSync(temporaryFile(path), JSON.stringify(status), { mode: 0o600, flag: 'wx' });
  renamePatientlySync(temporaryFile(path), path);
}

export function readStatus(path: string): LogPumpStatus | undefined {
  try {
    const status: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return isStatus(status) ? status : undefined;
  } catch {
    return undefined;
  }
}

export function removeStatus(path: string): void {
  for (const file of [path, temporaryFile(path)]) {
    try {
      rmSync(file, { force: true });
    } catch {
      // It lies in the system's temporary folder, which is cleaned anyway.
    }
  }
}

function isStatus(value: unknown): value is LogPumpStatus {
  return isPlainObject(value) && 'pid' in value && typeof value.exited === 'boolean';
}
