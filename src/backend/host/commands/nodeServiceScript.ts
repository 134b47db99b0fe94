import { join } from 'node:path';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { namedForNode, OUTPUT_FOLDER, withoutEnding } from './startsBuild';

/**
 * The package's own script, for a service of which Node would be given a file that is not there, or another one than
 * the script gives to it. Otherwise nothing: a script may also detach the service from whoever started it.
 */
export function serviceScript(folder: string, file: string): string {
  const { scripts } = readJsonRecord(join(folder, 'package.json')) ?? {};
  const script = (name: string) => (isJsonObject(scripts) ? trimmed(scripts[name]) : '');
  const has = (name: string) => isFile(join(folder, name));
  const start = script('start');
  if (!start) {
    const isBuilt = script('build') && OUTPUT_FOLDER.test(file);
    return script('dev') && !isBuilt && !has(file) ? 'npm run dev' : '';
  }
  const given = namedForNode('npm start', folder).map(withoutEnding);
  const isNamed = given.length > 0 ? given.includes(withoutEnding(file)) : has(file) || start.includes(file);
  return isNamed && (has(file) || script('build')) ? '' : 'npm run start';
}
