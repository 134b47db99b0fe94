import { runCommand } from '../../../node/process/runCommand';
import { agentProgram } from '../launch/agentCommand';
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
import type { LiveSessions, PtySession } from '../session/ptySession';
import { findTmuxPanes } from './tmuxPanes';

export const BARE_SHELL_BASENAMES: readonly string[] = [
  'sh',
  'bash',
  'zsh',
  'fish',
  'nu',
  'dash',
  'ksh',
  'tcsh',
  'csh',
  'ash',
];

const START_UP_MS = 5000;
/** Codex takes some seconds to end when it is offline. */
const FAREWELL_CHECKS_MS = [1500, 8000];
/** A busy agent takes its time to stop. By the last one the Autopilot still leaves the terminal to the user's key. */
const KEY_CHECKS_MS = [300, 1000, 2000];
const CTRL_Z = '\x1a';
const PS_OUTPUT_LIMIT = 2 * 1024 * 1024;
const FIRST_ORDINARY_PID = 11;

/** Finds shells that have their keys back: their agent has ended without a word, or Ctrl+Z has stopped it. */
export class BareShellCheck {
  private bareShellCheckInFlight = false;

  constructor(private readonly sessions: LiveSessions) {}

  /** The shell reports the end only of those agents that were launched for it, not of those that the user started. */
  checkAfterFarewell(): void {
    for (const delay of FAREWELL_CHECKS_MS) setTimeout(() => void this.checkBareShellExits(), delay).unref();
  }

  /** Ctrl+Z may stop the agent, and a line that is typed into its shell may call it back. */
  checkAfterKeys(session: PtySession, keys: string): void {
    if (!keys.includes(CTRL_Z) && !(session.isStopped && keys.includes('\r'))) return;
    for (const delay of KEY_CHECKS_MS) setTimeout(() => void this.check(session), delay).unref();
  }

  /** Another program has the keys, or the shell: an agent may begin seconds after it was called. */
  checkAfterPasteMode(session: PtySession): void {
    if (session.wasStopped) void this.check(session);
  }

  async checkBareShellExits(): Promise<void> {
    if (this.bareShellCheckInFlight) return;
    this.bareShellCheckInFlight = true;
    try {
      for (const session of this.sessions.all()) await this.check(session);
    } finally {
      this.bareShellCheckInFlight = false;
    }
  }

  async check(session: PtySession): Promise<void> {
    if (!this.mayHaveLostItsKeys(session)) {
      session.forgetStoppedJob();
      return;
    }
    const { generation } = session;
    const terminal = await lookAtTerminal(session.ptyProcess.pid);
    await session.flush();
    if (!terminal || !this.mayHaveLostItsKeys(session) || session.generation !== generation) return;
    // tmux may have the keys itself, to scroll.
    if (!terminal.atKeys.includes(0)) Object.assign(session, findStoppedJob(terminal, session.stoppedJob));
    session.wasStopped ||= session.isStopped;
    // Without its input box, as in `pi -p`, the agent takes no pasted text, and what is typed reaches the shell later.
    const takesText =
      session.monitor.isPasteMode() && isProgramAtKeys(terminal, agentProgram(session.agentType));
    if (takesText) session.isStopped = false;
    const isStarting = Date.now() - session.monitor.getStartedAt() < START_UP_MS;
    if (terminal.isBare && !session.isStopped && !isStarting)
      session.monitor.markAgentReturnedToShell('Foreground process returned to bare shell');
  }

  private mayHaveLostItsKeys(session: PtySession): boolean {
    const hasEnded = ['exited', 'agent_exited'].includes(session.status());
    return this.sessions.isLive(session) && session.agentType !== 'shell' && !hasEnded;
  }
}

interface TerminalSight {
  rows: readonly TerminalProcess[];
  /** The process groups that have the keys: that of the terminal, and behind tmux also that of the pane that shows. */
  atKeys: readonly number[];
  /** Its shell has nothing left to run. */
  isBare: boolean;
}

/** Undefined where the system tells nothing, or not in time. */
async function lookAtTerminal(pid: number): Promise<TerminalSight | undefined> {
  if (process.platform === 'win32' || !Number.isInteger(pid) || pid < FIRST_ORDINARY_PID) return undefined;
  const options = { timeout: LOOK_TIMEOUT_S, most: PS_OUTPUT_LIMIT };
  const { rc, stdout } = await runCommand(['ps', '-eo', TERMINAL_COLUMNS], options);
  if (rc !== 0) return undefined;
  const rows = parseTerminalProcesses(stdout);
  const tmux = await findTmuxPanes(pid, rows);
  const atKeys = [pid, ...(tmux ? [tmux.atKeys] : [])].map((terminal) => groupAtKeys(terminal, rows));
  return { rows, atKeys, isBare: isShellAtBarePrompt(tmux?.all ?? [pid], rows) };
}

/** Behind tmux every pane counts: an agent may work in one that does not show. */
const isShellAtBarePrompt = (panes: readonly number[], rows: readonly TerminalProcess[]) =>
  panes.length > 0 && panes.every((pane) => isShellAtBarePromptFromTable(innermostShell(pane, rows), rows));

/**
 * The agent's job, from when its shell has the keys until the agent is called back; it may work on in the background, and
 * the user may run other programs meanwhile, or look at another window of tmux. Of several it is the one that was started
 * last: the others were stopped before the agent began.
 */
export function findStoppedJob(
  { rows, atKeys }: Pick<TerminalSight, 'rows' | 'atKeys'>,
  known?: number,
): Pick<PtySession, 'stoppedJob' | 'isStopped'> {
  const behind = rows.filter(({ pgid, tpgid }) => pgid !== tpgid && atKeys.includes(tpgid));
  if (behind.some(({ pid }) => pid === known)) return { stoppedJob: known, isStopped: true };
  const shell = rows.find(({ pid, comm, args }) => pid === atKeys.at(-1) && isBareShellCommand(comm, args));
  const jobs = behind.filter(
    ({ state, ppid, pid, pgid }) => state === 'T' && ppid === shell?.pid && pid === pgid,
  );
  if (jobs.length === 0) return { stoppedJob: known, isStopped: false };
  return { stoppedJob: Math.max(...jobs.map(({ pid }) => pid)), isStopped: true };
}

/**
 * Whether this program has the keys, by itself or behind wrappers. In a pipe another program may read them, and not every
 * tmux tells what the program behind it takes.
 */
export function isProgramAtKeys(
  { rows, atKeys }: Pick<TerminalSight, 'rows' | 'atKeys'>,
  program: string | undefined,
): boolean {
  const group = rows.filter(({ pgid }) => pgid === atKeys[0]);
  const isIt = (row: ProcessRow) =>
    [nameOf(row), baseName(row.args.replace(/ .*/s, ''))].includes(program ?? '');
  const leads = (parent: number | undefined): boolean => {
    const [row, ...others] = group.filter(({ ppid }) => ppid === parent);
    return row !== undefined && others.length === 0 && (isIt(row) || leads(row.pid));
  };
  return atKeys.length === 1 && leads(group.find(({ pid }) => pid === atKeys[0])?.ppid);
}

/** Start-up files may end in another shell, such as "fish" without "exec": it has the keys then. */
export function innermostShell(pid: number, rows: readonly TerminalProcess[]): number {
  const [child, ...others] = rows.filter(({ ppid }) => ppid === pid);
  const isShell = child && child.pid === child.tpgid && isBareShellCommand(child.comm, child.args);
  return isShell && others.length === 0 ? innermostShell(child.pid, rows) : pid;
}

/** A shell with a child runs something: an agent, a command or a background job. */
export function isShellAtBarePromptFromTable(pid: number, rows: readonly ProcessRow[]): boolean {
  const shell = rows.find((row) => row.pid === pid);
  if (!shell || rows.some((row) => row.ppid === pid)) return false;
  return isBareShellCommand(shell.comm, shell.args);
}

/** An interactive shell, which was given neither a command nor a script. */
export function isBareShellCommand(comm: string, args: string, names = BARE_SHELL_BASENAMES): boolean {
  const name = comm.trim().replace(/^-+/, '');
  const baseName = name.slice(name.lastIndexOf('/') + 1).toLowerCase();
  if (!names.includes(baseName)) return false;
  // What the application has bash and fish read at their start is nothing to run.
  const [, ...words] = args
    .trim()
    .replace(/ --(?:rcfile|init-file) (?:.*\.sh(?= )|\S+)/, '')
    .replace(baseName === 'fish' ? / -C .*/s : '', '')
    .split(/\s+/);
  return words.every(
    (word) => word.startsWith('-') && word !== '--command' && !/^-[A-Za-z]*c[A-Za-z]*$/.test(word),
  );
}
