import { readFile } from 'node:fs/promises';
import { runCommand } from '../../../node/process/runCommand';
import {
  groupAtKeys,
  LOOK_TIMEOUT_S,
  nameOf,
  type ProcessRow,
  type TerminalProcess,
} from '../process/processTable';

export interface TmuxPanes {
  /** The process in the pane that gets the keys; 0 while tmux itself takes them to scroll there. */
  atKeys: number;
  /** Whether the program in that pane does. */
  fillsScreen: boolean;
  /** Those in all panes of the session, also behind the one that shows. */
  all: number[];
}

/** What tmux runs where it has the keys of a terminal. */
export async function findTmuxPanes(
  terminal: number,
  rows: readonly TerminalProcess[],
): Promise<TmuxPanes | undefined> {
  const client = rows.find(({ pid }) => pid === groupAtKeys(terminal, rows));
  if (!client || !isTmux(client)) return undefined;
  const server = / (-[LS]) ?(\S+)/.exec(client.args)?.slice(1) ?? [];
  const format = '#{client_pid} #{?pane_in_mode,0,#{pane_pid}} #{alternate_on} #{W:#{P:#{pane_pid} }}';
  const { stdout } = await runCommand(['tmux', ...server, 'list-clients', '-F', format], {
    timeout: LOOK_TIMEOUT_S,
    env: { ...process.env, ...(await readSocketFolder(client.pid)) },
  });
  const told = new RegExp(`^${client.pid} (\\d+) (\\d)(.*)$`, 'm').exec(stdout);
  if (!told) return undefined;
  const [, atKeys, isFull, all = ''] = told;
  return {
    atKeys: Number(atKeys),
    fillsScreen: isFull === '1',
    all: all.match(/\d+/g)?.map(Number) ?? [],
  };
}

/** The shell's start-up files may have chosen another one than this process would look into. */
async function readSocketFolder(client: number): Promise<NodeJS.ProcessEnv> {
  const variables = await readFile(`/proc/${client}/environ`, 'utf8').catch(() => '');
  const [, folder] = /(?:^|\0)TMUX_TMPDIR=([^\0]+)/.exec(variables) ?? [];
  return folder ? { TMUX_TMPDIR: folder } : {};
}

export const isTmux = (program: ProcessRow) => /^tmux:?$/.test(nameOf(program));
