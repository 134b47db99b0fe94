import { join } from 'node:path';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { readNodePackage } from '../../projectModel/buildFiles/nodePackage';
import { nodeServiceBuild, USUAL_ENTRIES } from '../../projectModel/buildFiles/nodeService';
import { textIfReadable } from '../../projectModel/buildFiles/readText';
import { hostSystem } from '../../projectModel/hostSystem';
import { namedForNode, OUTPUT_FOLDER, withoutEnding } from './startsBuild';

const EXPORTS = /^(module\.)?exports\b|^export\b/m;
const STARTS = /\b(listen|start|serve|run|main|bootstrap)\w*\(/i;
/** Node is given more than the file, which the program reads or loads first. A line of several parts may detach it. */
const GIVES_MORE =
  /^[^&|;]*(?:\s(?:-r|--(?:require|import|loader|env-file))|\b(?:dotenvx?|env-cmd))\b[^&|;]*$/;

/**
 * The package's own script, for a service of which Node would be given a file that is not there, or does nothing by
 * itself, or is not all that the script gives to it. Nothing for a file that only a person can have chosen. A script may
 * also detach the service from whoever started it.
 */
export function serviceScript(folder: string, file: string): string {
  const { scripts } = readJsonRecord(join(folder, 'package.json')) ?? {};
  const script = (name: string) => (isJsonObject(scripts) ? trimmed(scripts[name]) : '');
  const has = (name: string) => isFile(join(folder, name));
  const start = script('start');
  const isBuilt = script('build') !== '' && OUTPUT_FOLDER.test(file);
  const given = namedForNode(start ? 'npm start' : 'npm run dev', folder).map(withoutEnding);
  const isGiven = given.includes(withoutEnding(file));
  if (!start) {
    const isAll = has(file) && !(isGiven && GIVES_MORE.test(script('dev')));
    return script('dev') && !isBuilt && !isAll ? 'npm run dev' : '';
  }

  const text = textIfReadable(join(folder, file));
  const isForOthers = EXPORTS.test(text) && !STARTS.test(text);
  const mayBeChosen = isBuilt || (text !== '' && !isForOthers);
  if (mayBeChosen && !mayBeProposed(folder, file)) return '';

  const isNamed =
    given.length > 0
      ? isGiven && !GIVES_MORE.test(start)
      : !isForOthers && (has(file) || start.includes(file));
  return isNamed && (has(file) || script('build')) ? '' : 'npm run start';
}

function mayBeProposed(folder: string, file: string): boolean {
  const { host_artifact: proposed } = nodeServiceBuild(folder, readNodePackage(folder), hostSystem);
  return [proposed, ...USUAL_ENTRIES].includes(file);
}
