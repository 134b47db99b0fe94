/*
 * Checks on running terminals that children get no descriptor of a terminal's controlling side,
 * and that a pane with a missing start folder runs a shell. Each test opens its own set, which is
 * closed after it.
 */
import { afterEach, expect, test } from 'vitest';
import { runShell } from '../../../node/process/runCommand';
import { runGit } from '../../git/runGit';
import { outputOf, shows, TestTerminals } from '../testing/testTerminals';

let terminals: TestTerminals;
afterEach(() => terminals.close());

test.runIf(process.platform === 'linux')(
  'no terminal and no other child can type into a terminal',
  async () => {
    terminals = new TestTerminals();
    const window = await terminals.open('kest-arm');
    for (const id of ['first', 'second', 'third']) terminals.create(id);
    const list = 'ls -l /proc/$$/fd';
    terminals.manager.write('third', `${list}; echo listed$?\r`);
    // The typed line shows "listed$?", so "listed0" can come only from the shell, once ls has
    // succeeded.
    await shows(window, 'third', 'listed0');
    const others = [await runShell(list), await runGit('/', ['-c', `alias.list=!${list}`, 'list'])];
    for (const listed of [outputOf(window, 'third'), ...others.map(({ stdout }) => stdout)]) {
      // The arrow of a link proves that descriptors were listed; without it, a missing "ptmx"
      // would prove nothing.
      expect(listed).toContain(' -> ');
      expect(listed).not.toContain('ptmx');
    }
  },
);

test('the pane of an agent whose folder is gone is known to run a shell', async () => {
  terminals = new TestTerminals();
  terminals.create('gone', { agentType: 'claude', autoStartAgent: true, cwd: '/no/such/folder' });
  expect(await terminals.manager.programOf('gone')).toMatchObject({ runs: 'shell' });
  expect(await terminals.manager.programOf('never started')).toBeNull();
});
