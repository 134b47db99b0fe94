/*
 * Checks, on small process tables, when process 50 counts as a shell with nothing to run.
 */
import { expect, test } from 'vitest';
import { isShellAtBarePromptFromTable } from './bareShell';
import { parsePsProcessTable } from './processTable';

// Each row reads process number, parent, name, command line. In `-lic claude` the `c` announces a
// command, so the shell is not bare.
test.each([
  ['a login shell', '  50  1 -zsh -zsh', true],
  ['a shell with options', '50 1 /usr/bin/fish fish -l', true],
  ['a shell with its own start-up file', '50 1 bash /bin/bash --rcfile /my data/launch.sh -i', true],
  ['a shell that runs a command', '50 1 bash /bin/bash -lic claude', false],
  ['a shell that runs a script', '50 1 bash bash build.sh', false],
  ['a shell with a background job', '50 1 bash bash -i\n51 50 sleep sleep 9', false],
  ['another program', '50 1 vim vim', false],
  ['no such process', '51 1 bash bash', false],
])('%s', (_case, table, isBare) => {
  expect(isShellAtBarePromptFromTable(50, parsePsProcessTable(table))).toBe(isBare);
});
