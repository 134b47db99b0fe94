import { join } from 'node:path';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { commandsBehind, OUTPUT_FOLDER, starts } from './startsBuild';

/** The files that an import proposes. Any other was chosen by somebody. */
const USUAL_FILE = /(^|\/)(index|server|app|main)\.[cm]?js$/;
/** Whoever stops the script does not reach what these have started. */
const LEAVES = /(^|\s)(pm2|forever|docker(-compose)?|\S+\.sh)(\s|$)|&\s*$/;
/** Goes on when the service has crashed, and gives Node nothing but the file. */
const ONLY_WATCHES = /^(nodemon|node --watch)\b(?!.*\s(-r|--(require|import|loader|env-file))\b)/;

/**
 * The package's own script, for a service of which an import has stored only a file. At the top of a project it stores
 * the script, so that a file there was chosen too, and gets no more than what the script gives to it.
 */
export function serviceScript(folder: string, file: string, isTop: boolean): string {
  const { scripts } = readJsonRecord(join(folder, 'package.json')) ?? {};
  const script = (name: string) => (isJsonObject(scripts) ? trimmed(scripts[name]) : '');
  const name = ['start', 'dev'].find(script);
  const command = `npm run ${name}`;
  const texts = [script(name ?? ''), ...commandsBehind(command, folder).map(({ text }) => text)];
  if (!name || script(name) === `node ${file}` || texts.some((text) => LEAVES.test(text))) return '';
  const isReady = isFile(join(folder, file)) || (script('build') !== '' && OUTPUT_FOLDER.test(file));
  const isProposed = !isTop && name === 'start' && USUAL_FILE.test(file);
  const isWatched = texts.some(
    (text) => ONLY_WATCHES.test(text) && (text.includes(file) || !/\.[cm]?js\b/.test(text)),
  );
  const isBetter = !isWatched && (isProposed || starts(command, file, folder));
  return isReady && !isBetter ? '' : command;
}
