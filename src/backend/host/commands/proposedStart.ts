import { trimmed } from '../../../shared/jsonValues';
import { splitShellWords } from '../../process/quoting';
import { pythonRun } from '../../projectModel/buildFiles/python';
import { hostSystem, writableCommand } from '../../projectModel/hostSystem';
import type { TargetRecord } from '../../projectModel/manifest/targetRecord';
import { serviceScript } from './nodeServiceScript';
import { pythonStart } from './pythonStart';

/** The file of a Python program that its proposed build checks. */
const CHECKED_FILE = /\bpython3 (?:-m py_compile (.+?) && |(api_server\.py) --verify$)/;

/**
 * What starts a program whose command is only the one that was proposed for it, from the names of its files. Nothing
 * where somebody has written the command, or where it holds.
 */
export function proposedStart(command: string, target: TargetRecord, folder: string): string {
  const artifact = trimmed(target.host_artifact);
  const [, checked, server] = CHECKED_FILE.exec(trimmed(target.build_cmd)) ?? [];
  const [file] = splitShellWords(checked ?? server);
  if (file) {
    const proposals = [pythonRun(folder, file, hostSystem), ...[file, artifact].map(startWith('python3'))];
    return proposals.includes(command) ? writableCommand(pythonStart(folder, file)) : '';
  }
  const isService = target.lang === 'ts-node-api' && command === startWith('node')(artifact);
  return isService ? serviceScript(folder, artifact) : '';
}

const startWith = (interpreter: string) => (file: string) => `${interpreter} ${hostSystem.word(file)}`;
