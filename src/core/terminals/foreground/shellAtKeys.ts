import { readFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { runCommand } from '../../../node/process/runCommand';
import {
  baseName,
  groupAtKeys,
  LOOK_TIMEOUT_S,
  nameOf,
  type ProcessRow,
  parseTerminalProcesses,
  TERMINAL_COLUMNS,
  type TerminalProcess,
} from '../process/processTable';
import type { PtySession } from '../session/ptySession';
import { BARE_SHELL_BASENAMES, isBareShellCommand } from './bareShell';
import { findTmuxPanes, isTmux } from './tmuxPanes';

/** Shells run the commands of their prompt like any other, and zsh those of its start-up files too. */
const PROMPT_MS = 1000;
const ASK_AGAIN_MS = 100;

const SHELLS = [...BARE_SHELL_BASENAMES, 'mksh', 'oksh', 'yash', 'pwsh', 'elvish', 'xonsh'];

/** What reads the keys runs on another machine or terminal, where nobody can see it from here. */
const LEAD_ELSEWHERE = new Set(
  [
    'ssh slogin sshpass autossh plink dbclient telnet adb dtach abduco',
    'picocom microcom tio cu kermit',
  ].flatMap((names) => names.split(' ')),
);
/** The same, and they draw the whole screen themselves, whatever it shows. */
const DRAW_ELSEWHERE = new Set(['mosh', 'mosh-client', 'screen', 'zellij', 'minicom', 'tmux', 'tmux:']);
const CONTAINERS = new Set(['docker', 'podman', 'nerdctl', 'kubectl', 'oc', 'lxc', 'incus']);
const ENTERS_CONTAINER = / (start|attach|debug|shell|console)( |$)/;
const TTY_OPTION = /^(-\w*t\w*|--tty)$/;
/** They can show a shell in a part of their screen, and have the keys all the same. */
const EDITORS = new Set(['vi', 'vim', 'nvim', 'emacs']);

/** Where the kernel holds a process until another one ends or writes; fish waits for its own thread meanwhile. */
const WAITS_FOR_PROGRAM = /pipe|^do_wait|sigsuspend/;
const FISH_WAITS = /pipe|futex/;
/** Shells with several threads are held like this at their prompt, too. */
const WAITS_FOR_THREAD = /futex/;

export interface ReadingShell {
  pid: number;
  /** Undefined for a shell that cannot be seen. */
  name?: string;
  /** The keys go to another machine or terminal: perhaps a shell reads them there, perhaps anything else. */
  isElsewhere?: boolean;
  /** Whether something fills the screen there; undefined where the terminal's own screen tells. */
  fillsScreen?: boolean;
}

/**
 * The shell that reads what is typed into a terminal; undefined while another program does. The terminal's own
 * process stands for every shell that cannot be seen, and is the answer where the system tells nothing.
 */
export async function shellAtKeys(terminal: number): Promise<ReadingShell | undefined> {
  if (process.platform === 'win32') return { pid: terminal };
  for (const end = Date.now() + PROMPT_MS; ; await sleep(ASK_AGAIN_MS)) {
    const shell = await findReader(terminal);
    if (shell !== undefined || Date.now() > end) return shell;
  }
}

/** A shell that reads its keys itself is at its prompt, whatever that looks like. */
export async function settleShell(session: PtySession): Promise<void> {
  if (session.agentType !== 'shell' || process.platform === 'win32') return;
  const { inputRevision } = session;
  const reader = await findReader(session.ptyProcess.pid);
  const isSeen = reader?.name !== undefined;
  if (isSeen && session.inputRevision === inputRevision)
    session.monitor.calibrateIdle('Agent is ready for user input');
}

async function findReader(terminal: number): Promise<ReadingShell | undefined> {
  const { rc, stdout, timedOut } = await runCommand(['ps', '-eo', TERMINAL_COLUMNS], {
    timeout: LOOK_TIMEOUT_S,
  });
  // A busy computer tells nothing yet; one without such a `ps` never will.
  if (rc !== 0) return timedOut ? undefined : { pid: terminal };
  const rows = parseTerminalProcesses(stdout);
  const panes = await findTmuxPanes(terminal, rows);
  const pid = panes ? leadingShell(panes.atKeys, rows) : shellAtKeysFromTable(terminal, rows);
  if (pid === undefined) return undefined;
  if (typeof pid !== 'number') {
    const fillsScreen = pid === 'drawn elsewhere' ? false : panes?.fillsScreen;
    return { pid: terminal, isElsewhere: true, fillsScreen };
  }
  const shell = rows.find((row) => row.pid === pid && row.pid === row.tpgid);
  if (!shell) return { pid };
  if (runsSomething(shell, rows, await readWait(shell.pid))) return undefined;
  return { pid: shell.pid, name: nameOf(shell) };
}

/** What holds a process in the kernel; empty where the system does not tell. */
async function readWait(pid: number): Promise<string> {
  const wait = await readFile(`/proc/${pid}/wchan`, 'utf8').catch(() => '');
  return wait === '0' ? '' : wait;
}

/**
 * Brackets, loops and `$(…)` run in the shell itself or in a copy of it, which looks like a shell at its prompt. Where
 * the system does not tell what a shell waits for, a copy is known by its parent's arguments and by what it runs.
 */
export function runsSomething(
  shell: TerminalProcess,
  rows: readonly TerminalProcess[],
  waitsFor: string,
): boolean {
  if (shell.state === 'R') return true;
  if (nameOf(shell) === 'fish' && waitsFor) return FISH_WAITS.test(waitsFor);
  const hasCompany = rows.some(({ pid, pgid }) => pgid === shell.pid && pid !== shell.pid);
  if (WAITS_FOR_THREAD.test(waitsFor)) return hasCompany;
  if (waitsFor) return WAITS_FOR_PROGRAM.test(waitsFor);
  return hasCompany && rows.some(({ pid, args }) => pid === shell.ppid && args === shell.args);
}

type Reader = number | Elsewhere | undefined;
type Elsewhere = 'elsewhere' | 'drawn elsewhere';

export function shellAtKeysFromTable(terminal: number, rows: readonly TerminalProcess[]): Reader {
  const group = groupAtKeys(terminal, rows);
  if (group > 0 && group !== terminal) return leadingShell(terminal, rows);
  const own = rows.find(({ pid }) => pid === terminal);
  // Start-up files may go on as tmux, which does not always tell what it shows.
  return (own && !isTmux(own) && placeOfShell(own)) || terminal;
}

/** Only the leader of the group counts: git and make run shells and `ssh` in theirs. */
function leadingShell(terminal: number, rows: readonly TerminalProcess[]): Reader {
  const leader = rows.find(({ pid }) => pid === groupAtKeys(terminal, rows));
  if (!leader) return undefined;
  if (isShell(leader)) return leader.pid;
  return placeOfShell(leader) ?? (EDITORS.has(nameOf(leader)) ? undefined : shellBehind(leader, rows));
}

/** Undefined for a program that passes its keys on to nobody out of sight. */
function placeOfShell(program: ProcessRow): Elsewhere | undefined {
  const name = nameOf(program);
  if (DRAW_ELSEWHERE.has(name)) return 'drawn elsewhere';
  const leads = CONTAINERS.has(name)
    ? entersContainer(program.args)
    : LEAD_ELSEWHERE.has(name) || program.args.includes('miniterm');
  return leads ? 'elsewhere' : undefined;
}

/** A server or a database's console in a container takes no commands either. */
function entersContainer(args: string): boolean {
  const [, ...words] = args.split(/\s+/);
  const names = (list: string[]) => words.some((word) => list.includes(baseName(word)));
  if (names(['exec'])) return names([...SHELLS, 'su']);
  if (names(['run'])) return names(['compose']) || words.some((word) => TTY_OPTION.test(word));
  return ENTERS_CONTAINER.test(args);
}

/** `sudo` and `script` pass the keys on to a shell that waits on a terminal of its own. */
function shellBehind(program: ProcessRow, rows: readonly TerminalProcess[]): number | undefined {
  const below = rows.filter(({ ppid }) => ppid === program.pid);
  const shell = below.find((row) => row.pid === row.tpgid && isShell(row));
  // `sudo` puts another process of its own between.
  const helper = below.find(({ comm }) => comm === program.comm);
  return shell?.pid ?? (helper && shellBehind(helper, rows));
}

const isShell = ({ comm, args }: ProcessRow) => isBareShellCommand(comm, args, SHELLS);
