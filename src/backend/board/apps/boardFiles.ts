import { posix } from 'node:path';
import { shellSingleQuote } from '../../process/quoting';
import { flush } from '../link/upload';

/** Where a new program waits for its turn. */
export const stagingPath = (program: string) => hiddenBeside(program, 'staging');
/** Where the program before it is kept. */
export const previousPath = (program: string) => hiddenBeside(program, 'prev');

/** Shell text that copies a file on the board. On a full disk the destination stays as it was. */
export function copyOnBoard(from: string, to: string): string {
  const [source, destination] = [from, to].map(shellSingleQuote);
  const part = shellSingleQuote(hiddenBeside(to, 'part'));
  const steps = `cp -p ${source} ${part} && ${flush(part)} && mv -f ${part} ${destination}`;
  return `{ ${steps} || { rm -f ${part}; false; }; }`;
}

function hiddenBeside(path: string, ending: string): string {
  return posix.join(posix.dirname(path), `.${posix.basename(path)}.${ending}`);
}
