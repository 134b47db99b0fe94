/*
 * Starts the backend when it is run as a program, and only exports the facade when it is imported.
 * The path of Node and the proxy are settled before the command line runs, whose result becomes
 * the exit status.
 */
import { fileURLToPath } from 'node:url';
import { lastingNode } from '../node/process/lastingNode';
import { askThroughProxy } from '../node/throughProxy';
import { readEnvironment } from './context';
import { resolveRealPath } from './paths/realPath';
import { runSetupCli } from './runSetupCli';

export { createSetupProjectFacade } from './facade/createSetupProjectFacade';

if (isStartedAsProgram() && !readEnvironment('KEST_SKIP_CLI_AUTORUN')) {
  process.execPath = lastingNode();
  askThroughProxy()
    .then(() => runSetupCli(process.argv.slice(2)))
    .then(
      (status) => {
        // Setting the status instead of calling exit lets pending output be written.
        process.exitCode = status;
      },
      (error) => {
        console.error(error);
        process.exitCode = 1;
      },
    );
}

/** False when a script loads this file as a library. */
function isStartedAsProgram(): boolean {
  const script = process.argv[1];
  // Both paths are resolved, so a start through a symbolic link still counts.
  return script !== undefined && resolveRealPath(script) === resolveRealPath(fileURLToPath(import.meta.url));
}
