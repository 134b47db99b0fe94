import { realpathSync } from 'node:fs';

/**
 * The path by which this Node.js can be started for as long as the process lives. An update by Homebrew removes the
 * folder of the version that runs, and turns a link to the new one. Others keep it, or put the new file in its place.
 */
export function lastingNode(program = process.execPath): string {
  const lasting = program.replace(/\/Cellar\/([^/]+)\/[^/]+\//, '/opt/$1/');
  try {
    return realpathSync(lasting) === realpathSync(program) ? lasting : program;
  } catch {
    return program;
  }
}
