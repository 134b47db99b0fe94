import { readFile } from 'node:fs/promises';
import { sha256Text } from '../../../../node/digest';
import { isJsonObject, trimmed } from '../../../../shared/jsonValues';
import type { JsonValue } from '../../../../shared/settings/records';
import { resolveContainedPath } from '../../../paths/containment';
import { isFile } from '../../../paths/fileTests';
import { shellSingleQuote } from '../../../process/quoting';
import { isSafeRemoteAbsPath } from '../../../process/safeValues';
import type { BoardRunner } from '../../link/boardShell';
import { checkedWrite } from '../../link/upload';
import { copyOnBoard } from '../boardFiles';
import type { InstalledConfig } from './deployResult';

export interface ConfigFile {
  target_path: string;
  policy: string;
  content: Buffer;
}

const PRESERVE = 'preserve-existing';
const KEPT_OLD = 'KEPT_PREV';

/** The files that a manifest's records name. A record that names none in the project, or no safe place, is passed over. */
export async function readConfigFiles(project: string, records: JsonValue[]): Promise<ConfigFile[]> {
  const files: ConfigFile[] = [];
  for (const record of records.filter(isJsonObject)) {
    const source = resolveContainedPath(project, trimmed(record.host_path));
    const target_path = trimmed(record.target_path);
    if (!source || !isFile(source) || !isSafeRemoteAbsPath(target_path)) continue;
    files.push({ target_path, policy: trimmed(record.policy) || PRESERVE, content: await readFile(source) });
  }
  return files;
}

/** Answers what became of each file, and the paths of those that have an older one kept beside them now. */
export async function installConfigFiles(files: readonly ConfigFile[], run: BoardRunner) {
  const configs: InstalledConfig[] = [];
  const overwritten: string[] = [];
  for (const { target_path, policy, content } of files) {
    const script = (policy === PRESERVE ? preserving : overwriting)(target_path, sha256Text(content));
    const { rc, stdout } = await run(script, 10, content);
    if (stdout.includes(KEPT_OLD)) overwritten.push(target_path);
    configs.push({ target_path, policy, outcome: rc === 0 ? stdout.replace(KEPT_OLD, '').trim() : '' });
  }
  return { configs, overwritten };
}

function preserving(path: string, sha256: string): string {
  const copy = `${path}.default`;
  return `${checkedWrite(copy, sha256)} || exit 1
if [ -e ${shellSingleQuote(path)} ]; then echo PRESERVED; exit 0; fi
${checkedWrite(path, sha256)} < ${shellSingleQuote(copy)} && echo INSTALLED`;
}

function overwriting(path: string, sha256: string): string {
  return `if [ -e ${shellSingleQuote(path)} ]; then ${copyOnBoard(path, `${path}.prev`)} || exit 1; echo ${KEPT_OLD}; fi
${checkedWrite(path, sha256)} && echo OVERWRITTEN`;
}

/** Shell text that brings an overwritten file back. A move needs no room, which may be what the deploy has failed for. */
export function restoreConfigFile(path: string): string {
  return `mv -f ${shellSingleQuote(`${path}.prev`)} "$(readlink -f ${shellSingleQuote(path)})"`;
}
