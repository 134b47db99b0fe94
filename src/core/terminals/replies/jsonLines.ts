import { createReadStream, statSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { isPlainObject } from '../../../shared/settings/plainObjects';

/** The file's size in bytes; 0 when it cannot be read. */
export function fileLength(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.size ?? 0;
}

/** The objects of a file that holds one JSON value a line, from a byte offset on. */
export async function* jsonLines(path: string, start = 0): AsyncGenerator<Record<string, unknown>> {
  const stream = createReadStream(path, { encoding: 'utf8', start });
  try {
    for await (const line of createInterface({ input: stream, crlfDelay: Number.POSITIVE_INFINITY })) {
      const value = parseLine(line);
      if (isPlainObject(value)) yield value;
    }
  } finally {
    stream.destroy();
  }
}

function parseLine(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    return undefined;
  }
}
