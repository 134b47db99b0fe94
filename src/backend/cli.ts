import { realpathSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { runSetupCli } from './commandLine/runSetupCli';
import { readEnvironment } from './context';

if (isStartedAsProgram() && !readEnvironment('KEST_SKIP_CLI_AUTORUN')) {
  runSetupCli(process.argv.slice(2)).then(
    (status) => {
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
  return script !== undefined && realpathSync(script) === realpathSync(fileURLToPath(import.meta.url));
}
