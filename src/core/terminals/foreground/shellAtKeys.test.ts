/*
 * Checks the two decisions that findReader takes in turn: which process reads the keys, and
 * whether that shell is busy after all. The first needs only the process table; the second also
 * takes the name of the kernel function that holds the shell, given here as plain text instead of
 * being read from the system. An empty name stands for a system that does not tell.
 */
import { expect, test } from 'vitest';
import { parseTerminalProcesses } from '../process/processTable';
import { runsSomething, shellAtKeysFromTable } from './shellAtKeys';

// The terminal's own process is 50; each row names the group that has the keys of its terminal first.
test.each([
  ['a prompt', '50 50 50 1 bash bash -i', 50],
  ['a shell of an unusual name', '50 50 50 1 xonsh python xonsh', 50],
  ['a background job', '50 50 50 1 bash bash -i\n50 51 51 50 make make', 50],
  ['a system that does not tell', '-1 50 50 1 bash bash -i\n-1 51 51 50 vim vim', 50],
  ['a shell inside the shell', '51 50 50 1 bash bash\n51 51 51 50 bash bash --rcfile /tmp/nix/rc', 51],
  ['another kind of shell', '51 50 50 1 bash bash\n51 51 51 50 mksh mksh', 51],
  ['script', '51 50 50 1 bash bash\n51 51 51 50 script script -q log\n52 52 52 51 bash bash -i', 52],
  [
    'sudo',
    '51 50 50 1 bash bash\n51 51 51 50 sudo sudo -s\n53 52 52 51 sudo sudo -s\n53 53 53 52 bash /bin/bash',
    53,
  ],
  ['ssh', '51 50 50 1 bash bash\n51 51 51 50 ssh ssh board', 'elsewhere'],
  ['ssh in place of the shell', '50 50 50 1 ssh ssh board', 'elsewhere'],
  ['mosh', '51 50 50 1 bash bash\n51 51 51 50 mosh-client mosh-client', 'drawn elsewhere'],
  ['tmux that does not answer', '51 50 50 1 bash bash\n51 51 51 50 tmux: client tmux', 'drawn elsewhere'],
  ['the same in place of the shell', '50 50 50 1 tmux: client tmux', 50],
  ['a container', '51 50 50 1 bash bash\n51 51 51 50 docker docker compose exec web sh', 'elsewhere'],
  ['a new container', '51 50 50 1 bash bash\n51 51 51 50 docker docker run --rm -it debian', 'elsewhere'],
  ['what containers print', '51 50 50 1 bash bash\n51 51 51 50 docker docker compose up', undefined],
  ['a server in one', '51 50 50 1 bash bash\n51 51 51 50 docker docker run -p 80:80 nginx', undefined],
  ['a database in one', '51 50 50 1 bash bash\n51 51 51 50 docker docker exec -it db psql', undefined],
  [
    'a pager that the shell of git runs',
    '51 50 50 1 zsh zsh\n51 51 51 50 git git log\n51 51 52 51 less less',
    undefined,
  ],
  [
    'git, which runs ssh',
    '51 50 50 1 zsh zsh\n51 51 51 50 git git push\n51 51 52 51 ssh ssh git@host',
    undefined,
  ],
  [
    'an editor inside script',
    '51 50 50 1 sh sh\n51 51 51 50 script script\n53 52 52 51 bash bash\n53 53 53 52 vim vim',
    undefined,
  ],
  ['an editor that shows a shell', '51 50 50 1 sh sh\n51 51 51 50 vim vim\n52 52 52 51 bash bash', undefined],
  ['a script that asks', '51 50 50 1 bash bash\n51 51 51 50 bash bash ask.sh', undefined],
  ['the end of a pipe, whose beginning has ended', '51 50 50 1 bash bash\n51 51 52 50 less less', undefined],
])('%s', (_case, table, shell) => {
  // For sudo, 51 leads the group at the keys but is no shell; its child 52 is another sudo, and
  // below that 53 is a shell that leads its own terminal, so the answer is 53. At the end of the
  // pipe the group is 51 but no process 51 is left, so there is no leader and the answer is
  // undefined. A group of -1 falls back to the terminal's own process, 50.
  expect(shellAtKeysFromTable(50, parseTerminalProcesses(table.replace(/^/gm, 'S ')))).toBe(shell);
});

// A wait that is told decides before the table does: bash held in `poll_schedule_timeout` is idle
// although cat shares its group. `futex` is ambiguous except for fish, so elvish is busy only once
// tail joins its group.
test.each([
  ['at its prompt', '51 51 51 50 zsh zsh', 'wait_woken', false],
  ['a program in brackets', '51 51 51 50 bash bash\n51 51 52 51 vim vim', 'do_wait', true],
  ['a loop in zsh', '51 51 51 50 zsh zsh', 'sigsuspend.isra.0', true],
  ['what $(…) runs', '51 51 51 50 bash bash', 'anon_pipe_read', true],
  ['fish, which waits for its job', '51 51 51 50 fish fish', 'futex_do_wait', true],
  ['elvish at its prompt', '51 51 51 50 elvish elvish', 'futex_do_wait', false],
  ['elvish with a program', '51 51 51 50 elvish elvish\n51 51 52 51 tail tail', 'futex_do_wait', true],
  [
    'a helper of its start-up file',
    '51 51 51 50 bash bash\n51 51 52 51 cat cat',
    'poll_schedule_timeout',
    false,
  ],
  ['brackets, untold', '51 51 51 50 bash bash -i\n51 51 52 51 vim vim', '', true],
  ['a shell in the shell, untold', '51 51 51 50 bash bash -i\n51 52 52 51 make make', '', false],
  ['a helper of another shell, untold', '51 51 51 50 bash bash\n51 51 52 51 cat cat', '', false],
])('a shell runs something: %s', (_case, table, waitsFor, expected) => {
  // Shell 50 is put in front as the parent, with the arguments `bash -i`. With no wait told, 51
  // counts as a busy copy only if it has the same arguments and another process in its group: vim
  // in group 51 qualifies, make in group 52 does not, and plain `bash` beside cat differs from its
  // parent. No row has state `R`, which would settle the answer at once.
  const rows = parseTerminalProcesses(`51 50 50 1 bash bash -i\n${table}`.replace(/^/gm, 'S '));
  const shell = rows.find(({ pid }) => pid === 51);
  expect(shell && runsSomething(shell, rows, waitsFor)).toBe(expected);
});
