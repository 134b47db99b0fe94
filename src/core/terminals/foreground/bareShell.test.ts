/*
 * Feeds small hand-written `ps` tables to the pure functions that decide who holds a terminal's
 * keys, so no process is started. The tables for the bare prompt give pid, parent, command and
 * arguments. The others go through parseTerminalProcesses, whose rows begin with the state, the
 * group at the keys, the process's own group, its pid and its parent; the tests add the columns
 * that their rows leave out.
 */
import { expect, test } from 'vitest';
import { parsePsProcessTable, parseTerminalProcesses } from '../process/processTable';
import { findStoppedJob, innermostShell, isProgramAtKeys, isShellAtBarePromptFromTable } from './bareShell';

// In `-lic` the `c` among the letters marks a command, whereas fish's `-C` and all after it is
// removed before the words are checked. A row with a second process fails because 51 has 50 as its
// parent, even though the shell's own arguments are fine.
test.each([
  ['a login shell', '  50  1 -zsh -zsh', true],
  ['a shell with options', '50 1 /usr/bin/fish fish -l', true],
  ['a shell whose path is cut', '50 1 /opt/homebrew/bi /opt/homebrew/bin/fish -l', true],
  ['another program whose path is cut', '50 1 /opt/homebrew/bi /opt/homebrew/bin/vim fish', false],
  ['a shell with its own start-up file', '50 1 bash /bin/bash --rcfile /my data/launch.sh -i', true],
  ['a shell with a start-up command', '50 1 fish /usr/bin/fish -l -C begin; set x y; end', true],
  ['a shell that runs a command', '50 1 bash /bin/bash -lic claude', false],
  ['a shell that runs a script', '50 1 bash bash build.sh', false],
  ['a shell with a background job', '50 1 bash bash -i\n51 50 sleep sleep 9', false],
  ['another program', '50 1 vim vim', false],
  ['no such process', '51 1 bash bash', false],
])('%s', (_case, table, isBare) => {
  expect(isShellAtBarePromptFromTable(50, parsePsProcessTable(table))).toBe(isBare);
});

// Each row names the group that has the keys first.
test.each([
  ['a shell that the start-up files end in', '51 51 51 50 fish fish', 51],
  ['one in the background', '50 51 51 50 bash bash', 50],
  ['an agent with a shell of its own', '51 51 51 50 claude claude\n52 52 52 51 bash bash -i', 50],
])('the innermost shell beside %s', (_case, table, pid) => {
  // The outer shell's `-c claude` does not matter here, because innermostShell judges children
  // only. With fish, child 51 is a shell that leads the group at the keys, so the search moves on
  // to it; in the background row the group at the keys is 50, so it stays. The shell 52 below
  // claude is not reached, as claude itself ends the descent.
  const rows = parseTerminalProcesses(
    `51 50 50 1 bash bash --rcfile /a.sh -i -c claude\n${table}`.replace(/^/gm, 'S '),
  );
  expect(innermostShell(50, rows)).toBe(pid);
});

// The shell is 50, its agent 60, which runs in a copy of the shell; each row begins with its state. Of two groups that
// have keys, the last is that of the pane of tmux.
test.each<[string, number[], string, number | undefined, number | undefined, boolean]>([
  ['runs', [60], 'S 60 60 60 50 bash bash -i\nS 60 60 61 60 pi pi', undefined, undefined, false],
  ['was stopped', [50], 'T 50 60 60 50 bash bash -i\nT 50 60 61 60 pi pi', undefined, 60, true],
  ['was stopped behind an editor', [70], 'T 70 60 60 50 pi pi\nS 70 70 70 50 vim vim', 60, 60, true],
  ['was stopped after an editor', [50], 'T 50 55 55 50 vim vim\nT 50 60 60 50 pi pi', undefined, 60, true],
  ['was called back, unlike the editor', [60], 'T 60 55 55 50 vim vim\nS 60 60 60 50 pi pi', 60, 60, false],
  ['works in the background', [70], 'S 70 60 60 50 pi pi\nS 70 70 70 50 vim vim', 60, 60, true],
  ['left its shell with a server', [50], 'S 50 60 60 50 node node', undefined, undefined, false],
  [
    'has stopped a command of its own',
    [60],
    'S 60 60 60 50 pi pi\nT 60 61 61 60 vim vim',
    undefined,
    undefined,
    false,
  ],
  ['runs beside an editor in tmux', [50, 60], 'S 60 60 60 55 pi pi\nT 80 81 81 80 vim vim', 81, 81, false],
  [
    'is behind another window of tmux',
    [50, 80],
    'S 70 60 60 70 pi pi\nS 80 80 80 1 bash bash',
    60,
    60,
    false,
  ],
  ['was stopped in front of tmux', [70, 80], 'T 70 60 60 50 pi pi\nS 80 80 80 1 bash bash', 60, 60, true],
])('an agent that %s', (_case, atKeys, table, known, stoppedJob, isStopped) => {
  // The shell's row takes the first group at the keys, while `atKeys` is passed in as it is. After
  // an editor, jobs 55 and 60 are both stopped children of shell 50, and the higher pid, 60, wins.
  // A known job needs no `T` state: 60 counts as stopped while it works behind vim, because its
  // group is not the one at the keys.
  const rows = parseTerminalProcesses(`S ${atKeys[0]} 50 50 1 bash bash -i\n${table}`);
  expect(findStoppedJob({ rows, atKeys }, known)).toEqual({ stoppedJob, isStopped });
});

// Each row names its process group first.
test.each([
  ['by itself', [60], '60 60 50 pi pi', true],
  ['under the name that it has given itself', [60], '60 60 50 /opt/node/bin/node pi', true],
  ['behind a wrapper', [60], '60 60 50 sh sh pi.sh\n60 61 60 node npm exec pi\n60 62 61 pi pi', true],
  ['beside an editor in a pipe', [60], '60 60 50 pi pi -p\n60 61 50 vim vim -', false],
  ['the same in a wrapper', [60], '60 60 50 sh sh a\n60 61 60 pi pi -p\n60 62 60 vim vim -', false],
  ['in the background', [70], '60 60 50 pi pi\n70 70 50 vim vim pi', false],
  ['behind tmux', [60, 70], '60 60 50 tmux tmux\n70 70 65 pi pi', false],
])('a program has the keys: %s', (_case, atKeys, table, expected) => {
  // Every row gets the same group at the keys, but only rows whose own group equals it are
  // searched. Behind the wrapper the search goes from 60 to 61 to 62 and finds pi. In the pipe, pi
  // and vim share parent 50, so neither leads; two groups at the keys, as behind tmux, are refused
  // outright.
  const rows = parseTerminalProcesses(table.replace(/^/gm, `S ${atKeys[0]} `));
  expect(isProgramAtKeys({ rows, atKeys }, 'pi')).toBe(expected);
});
