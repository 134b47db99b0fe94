/*
 * Checks, on small process tables, which shell is found to read the keys of terminal process 50.
 * The expected value is a pid: 50 itself also stands for shells that cannot be seen, such as those
 * behind ssh or tmux, and undefined means that another program has the keys.
 */
import { expect, test } from 'vitest';
import { parseTerminalProcesses, shellAtKeysFromTable } from './shellAtKeys';

// The terminal's own process is 50; each row names the group that has the keys of its terminal first.
test.each([
  ['a prompt', '50 50 1 bash bash -i', 50],
  ['a shell of an unusual name', '50 50 1 xonsh python xonsh', 50],
  ['a background job', '50 50 1 bash bash -i\n50 51 50 make make', 50],
  ['a system that does not tell', '-1 50 1 bash bash -i\n-1 51 50 vim vim', 50],
  ['a shell inside the shell', '51 50 1 bash bash\n51 51 50 bash bash --rcfile /tmp/nix/rc', 51],
  ['script', '51 50 1 bash bash\n51 51 50 script script -q log\n52 52 51 bash bash -i', 52],
  ['sudo', '51 50 1 bash bash\n51 51 50 sudo sudo -s\n53 52 51 sudo sudo -s\n53 53 52 bash /bin/bash', 53],
  ['ssh', '51 50 1 bash bash\n51 51 50 ssh ssh board', 50],
  ['tmux', '51 50 1 bash bash\n51 51 50 tmux: client tmux', 50],
  ['a container', '51 50 1 bash bash\n51 51 50 docker docker compose exec web sh', 50],
  ['what containers print', '51 50 1 bash bash\n51 51 50 docker docker compose up', undefined],
  [
    'a pager that the shell of git runs',
    '51 50 1 zsh zsh\n51 51 50 git git log\n51 52 51 less less',
    undefined,
  ],
  ['git, which runs ssh', '51 50 1 zsh zsh\n51 51 50 git git push\n51 52 51 ssh ssh git@host', undefined],
  [
    'an editor inside script',
    '51 50 1 sh sh\n51 51 50 script script\n53 52 51 bash bash\n53 53 52 vim vim',
    undefined,
  ],
  ['an editor that shows a shell', '51 50 1 sh sh\n51 51 50 vim vim\n52 52 51 bash bash', undefined],
  ['a script that asks', '51 50 1 bash bash\n51 51 50 bash bash ask.sh', undefined],
  ['the end of a pipe, whose beginning has ended', '51 50 1 bash bash\n51 52 50 less less', undefined],
])('%s', (_case, table, shell) => {
  // Columns are tpgid, pid, ppid, comm and args. In the sudo case 50 names group 51, whose leader
  // is sudo. Its child 52 is no leader of group 53 but has the same name, so the search goes on
  // below it and finds bash, where pid and tpgid are both 53.
  expect(shellAtKeysFromTable(50, parseTerminalProcesses(table))).toBe(shell);
});
