import { join } from 'node:path';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { readNodePackage } from '../../projectModel/buildFiles/nodePackage';
import { nodeServiceBuild, USUAL_ENTRIES } from '../../projectModel/buildFiles/nodeService';
import { textIfReadable } from '../../projectModel/buildFiles/readText';
import { hostSystem } from '../../projectModel/hostSystem';
import { namedForNode, OUTPUT_FOLDER, withoutEnding } from './startsBuild';

/** A file that does the first and none of the second is loaded by something else. */
const EXPORTS = /^(module\.)?exports\b|^export\b/m;
const STARTS = /\b(listen|start|serve|run|main|bootstrap)\w*\(/i;
/** These run a file as Node does, but go on with it when whoever started them is gone. */
const KEEPER = /\b(pm2|forever|docker)\b/;
/** Node is given more than the file, which the program reads or loads first. A line of several parts may detach it. */
const GIVES_MORE =
  /^[^&|;]*(?:\s(?:-r|--(?:require|import|loader|env-file))|\b(?:dotenvx?|env-cmd))\b[^&|;]*$/;

/**
 * The package's own script, for a service of which Node would be given a file that is not there, or does nothing by
 * itself, or is not all that the script gives to it. A script may also detach the service from whoever started it.
 */
export function serviceScript(folder: string, file: string, isTop: boolean): string {
  const { scripts } = readJsonRecord(join(folder, 'package.json')) ?? {};
  const script = (name: string) => (isJsonObject(scripts) ? trimmed(scripts[name]) : '');
  const start = script('start');
  const command = start || script('dev');
  const isThere = isFile(join(folder, file));
  const isBuilt = script('build') !== '' && OUTPUT_FOLDER.test(file);
  const isProposed = mayBeProposed(folder, file);
  // Somebody has chosen it. What is built is stored by an import too, but not at the top of a project.
  if (!command || (!isProposed && (isBuilt ? isTop : isThere))) return '';

  const given = namedForNode(start ? 'npm start' : 'npm run dev', folder).map(withoutEnding);
  const isGiven = given.includes(withoutEnding(file));
  const hasMore = isGiven && GIVES_MORE.test(command);
  if (!start) return isProposed && (isBuilt || isThere) && !hasMore ? '' : 'npm run dev';

  const text = textIfReadable(join(folder, file));
  const isForOthers = EXPORTS.test(text) && !STARTS.test(text) && !KEEPER.test(start);
  const isMeant = isThere ? !isForOthers : start.includes(file);
  const isAll = given.length > 0 ? isGiven && !hasMore : isMeant;
  return isAll && (isThere || script('build')) ? '' : 'npm run start';
}

function mayBeProposed(folder: string, file: string): boolean {
  const { host_artifact: proposed } = nodeServiceBuild(folder, readNodePackage(folder), hostSystem);
  return [proposed, ...USUAL_ENTRIES].includes(file);
}
