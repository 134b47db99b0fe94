import { setTimeout as sleep } from 'node:timers/promises';
import { runCommand } from '../../../node/process/runCommand';
import { isBareShellCommand, type ProcessRow, parsePsProcessTable } from './bareShell';

/** Shells run the commands of their prompt like any other, and zsh those of its start-up files too. */
const PROMPT_MS = 1000;
const ASK_AGAIN_MS = 100;

/** Their shells run on another machine or terminal, where nobody can see them from here. */
const FAR_SHELLS = new Set(
  [
    'ssh slogin sshpass autossh plink dbclient mosh mosh-client telnet adb',
    'tmux tmux: screen zellij dtach abduco',
    'picocom minicom microcom tio cu kermit',
  ].flatMap((names) => names.split(' ')),
);
const CONTAINERS = new Set(['docker', 'podman', 'nerdctl', 'kubectl', 'oc', 'lxc', 'incus']);
const ENTERS_CONTAINER = / (exec|run|start|attach|debug|shell|console)( |$)/;
/** They can show a shell in a part of their screen, and have the keys all the same. */
const EDITORS = new Set(['vi', 'vim', 'nvim', 'emacs']);

export interface TerminalProcess extends ProcessRow {
  /** The process group that has the keys of its terminal. */
  tpgid: number;
}

/**
 * The process of the shell that reads what is typed into a terminal; undefined while another program does. The
 * terminal's own process stands for every shell that cannot be seen, and is the answer where the system tells nothing.
 */
export async function shellAtKeys(terminal: number): Promise<number | undefined> {
  if (process.platform === 'win32') return terminal;
  for (const end = Date.now() + PROMPT_MS; ; await sleep(ASK_AGAIN_MS)) {
    const { rc, stdout } = await runCommand(['ps', '-eo', 'tpgid=,pid=,ppid=,comm=,args='], { timeout: 1.5 });
    const shell = rc === 0 ? shellAtKeysFromTable(terminal, parseTerminalProcesses(stdout)) : terminal;
    if (shell !== undefined || Date.now() > end) return shell;
  }
}

export function parseTerminalProcesses(table: string): TerminalProcess[] {
  return table.split('\n').flatMap((line) => {
    const [, tpgid, rest = ''] = /^\s*(-?\d+)(.*)$/.exec(line) ?? [];
    return parsePsProcessTable(rest).map((row) => ({ ...row, tpgid: Number(tpgid) }));
  });
}

/** Only the leader of the group counts: git and make run shells and `ssh` in theirs. */
export function shellAtKeysFromTable(terminal: number, rows: readonly TerminalProcess[]): number | undefined {
  const group = rows.find(({ pid }) => pid === terminal)?.tpgid ?? 0;
  if (group <= 0 || group === terminal) return terminal;
  const leader = rows.find(({ pid }) => pid === group);
  if (!leader) return undefined;
  if (isBareShellCommand(leader.comm, leader.args)) return leader.pid;
  if (hidesItsShell(leader)) return terminal;
  return EDITORS.has(nameOf(leader)) ? undefined : shellBehind(leader, rows);
}

function hidesItsShell(program: ProcessRow): boolean {
  const name = nameOf(program);
  if (CONTAINERS.has(name)) return ENTERS_CONTAINER.test(program.args);
  return FAR_SHELLS.has(name) || program.args.includes('miniterm');
}

/** `sudo` and `script` pass the keys on to a shell that waits on a terminal of its own. */
function shellBehind(program: ProcessRow, rows: readonly TerminalProcess[]): number | undefined {
  const below = rows.filter(({ ppid }) => ppid === program.pid);
  const shell = below.find(({ pid, tpgid, comm, args }) => pid === tpgid && isBareShellCommand(comm, args));
  // `sudo` puts another process of its own between.
  const helper = below.find(({ comm }) => comm === program.comm);
  return shell?.pid ?? (helper && shellBehind(helper, rows));
}

const nameOf = ({ comm }: ProcessRow) => comm.slice(comm.lastIndexOf('/') + 1);
