import { readFile } from 'node:fs/promises';
import { sha256Text } from '../../../../node/digest';
import { isJsonObject, trimmed } from '../../../../shared/jsonValues';
import type { JsonValue } from '../../../../shared/settings/records';
import { resolveContainedPath } from '../../../paths/containment';
import { isFile } from '../../../paths/fileTests';
import { shellSingleQuote } from '../../../process/quoting';
import { isSafeRemoteAbsPath } from '../../../process/safeValues';
import type { BoardRunner } from '../../link/boardShell';
import { checkedWrite, hasDigest } from '../../link/upload';
import { copyOnBoard } from '../boardFiles';
import type { InstalledConfig } from './deployResult';

export interface ConfigFile {
  target_path: string;
  policy: string;
  content: Buffer;
}

const PRESERVE = 'preserve-existing';
const KEPT_OLD = 'KEPT_PREV';
const AS_WANTED = 'AS_WANTED';

/** The files that a manifest's records name, and what to tell of the records that name none. They hold up no deploy. */
export async function readConfigFiles(project: string, records: JsonValue[]) {
  const files: ConfigFile[] = [];
  const notes: string[] = [];
  for (const record of records) {
    const { host_path, target_path: place, policy } = isJsonObject(record) ? record : {};
    const source = resolveContainedPath(project, trimmed(host_path));
    const target_path = trimmed(place);
    const passOver = (reason: string) =>
      notes.push(`Not installed, because ${reason}: ${JSON.stringify(record)} in "configs".`);
    if (!source || !isFile(source)) passOver('host_path names no file in the project');
    else if (!isSafeRemoteAbsPath(target_path)) passOver('target_path is no absolute path on the board');
    else files.push({ target_path, policy: trimmed(policy) || PRESERVE, content: await readFile(source) });
  }
  return { files, notes };
}

/**
 * Answers what became of each file, the paths of those that have an older one kept beside them now, and what to tell of
 * those that are not on the board as the project has them.
 */
export async function installConfigFiles(files: readonly ConfigFile[], run: BoardRunner) {
  const configs: InstalledConfig[] = [];
  const overwritten: string[] = [];
  const notes: string[] = [];
  for (const { target_path, policy, content } of files) {
    const sha256 = sha256Text(content);
    const script = `(
${(policy === PRESERVE ? preserving : overwriting)(target_path, sha256)}
)
rc=$?
! ${hasDigest(shellSingleQuote(target_path), sha256)} || echo ${AS_WANTED}
exit $rc`;
    const result = await run(script, 10, content);
    const words = result.stdout.split(/\s+/);
    const outcome = words.find((word) => word !== KEPT_OLD && word !== AS_WANTED) ?? '';
    if (words.includes(KEPT_OLD)) overwritten.push(target_path);
    configs.push({ target_path, policy, outcome: result.rc === 0 ? outcome : '' });
    if (words.includes(AS_WANTED)) continue;
    notes.push(
      result.rc === 0
        ? `Kept the board's own ${target_path}, which differs: the policy "overwrite" replaces it.`
        : `${target_path} was not installed: ${result.stderr || `Exit code ${result.rc}`}`,
    );
  }
  return { configs, overwritten, notes };
}

/** A board's own file is kept also where no copy can be written beside it. */
function preserving(path: string, sha256: string): string {
  const [file, copy] = [path, `${path}.default`].map(shellSingleQuote);
  return `${checkedWrite(`${path}.default`, sha256)} || [ -e ${file} ] || exit 1
if [ -e ${file} ]; then echo PRESERVED; exit 0; fi
${checkedWrite(path, sha256)} < ${copy} && echo INSTALLED`;
}

function overwriting(path: string, sha256: string): string {
  return `if [ -e ${shellSingleQuote(path)} ]; then ${copyOnBoard(path, `${path}.prev`)} || exit 1; echo ${KEPT_OLD}; fi
${checkedWrite(path, sha256)} && echo OVERWRITTEN`;
}

/** Shell text that brings an overwritten file back. A move needs no room, which may be what the deploy has failed for. */
export function restoreConfigFile(path: string): string {
  return `mv -f ${shellSingleQuote(`${path}.prev`)} "$(readlink -f ${shellSingleQuote(path)})"`;
}
