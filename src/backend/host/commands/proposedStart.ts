import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { splitShellWords } from '../../process/quoting';
import { pythonRun } from '../../projectModel/buildFiles/python';
import { hostSystem, writableCommand } from '../../projectModel/hostSystem';
import { declaredTargets } from '../../projectModel/manifest/readManifest';
import { normalizeTargetCwd } from '../../projectModel/manifest/targetCwd';
import type { TargetRecord } from '../../projectModel/manifest/targetRecord';
import type { TargetExecutionScope } from '../executionScope';
import { serviceScript } from './nodeServiceScript';
import { namedPythonStart, pythonStart } from './pythonStart';

/** The file of a Python program that its proposed build checks. */
const CHECKED_FILE = /\bpython3 (?:-m py_compile (.+?) && |(api_server\.py) --verify$)/;

/**
 * What starts a program whose command is only the one that was proposed for it, from the names of its files. Nothing
 * where somebody has written the command, or where it holds.
 */
export function proposedStart(command: string, target: TargetRecord, scope: TargetExecutionScope): string {
  const folder = scope.workDir;
  const artifact = trimmed(target.host_artifact);
  const isProposal = isFirstOfItsKind(target, scope.rootDir) && !trimmed(target.dev_cmd);
  const [, checked, server] = CHECKED_FILE.exec(trimmed(target.build_cmd)) ?? [];
  const [file] = splitShellWords(checked ?? server);
  if (file) {
    const proposals = [pythonRun(folder, file, hostSystem), ...[file, artifact].map(startWith('python3'))];
    if (!proposals.includes(command)) return '';
    return writableCommand(isProposal ? pythonStart(folder, file) : namedPythonStart(folder, file));
  }
  const isService = isProposal && target.lang === 'ts-node-api' && command === startWith('node')(artifact);
  return isService ? serviceScript(folder, artifact, folder === scope.rootDir) : '';
}

/** An import proposes one program for Python and one for Node in each folder. Somebody has written the others. */
function isFirstOfItsKind(target: TargetRecord, project: string): boolean {
  const kindOf = ({ cwd, lang }: TargetRecord) => `${trimmed(lang).split('-')[0]} ${normalizeTargetCwd(cwd)}`;
  const first = declaredTargets(project)
    .filter(isJsonObject)
    .find((other) => kindOf(other) === kindOf(target));
  return !first || first.id === target.id;
}

const startWith = (interpreter: string) => (file: string) => `${interpreter} ${hostSystem.word(file)}`;
