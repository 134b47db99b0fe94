import { runCommand } from '../../../node/process/runCommand';
import type { LiveSessions, PtySession } from '../session/ptySession';
import {
  type ProcessRow,
  parseTerminalProcesses,
  TERMINAL_COLUMNS,
  type TerminalProcess,
} from './processTable';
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
const PS_TIMEOUT_S = 1.5;
const PS_OUTPUT_LIMIT = 2 * 1024 * 1024;
const FIRST_ORDINARY_PID = 11;

/** Finds agents that ended without a word: their terminal's shell has nothing left to run. */
export class BareShellCheck {
  private bareShellCheckInFlight = false;

  constructor(
    private readonly sessions: LiveSessions,
    private readonly isAtBarePrompt = isShellAtBarePrompt,
  ) {}

  /** The shell reports the end only of those agents that were launched for it, not of those that the user started. */
  checkAfterFarewell(): void {
    for (const delay of FAREWELL_CHECKS_MS) setTimeout(() => void this.checkBareShellExits(), delay).unref();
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
    if (!mayHaveLostItsAgent(session)) return;
    const { generation } = session;
    const isBare = await this.isAtBarePrompt(session.ptyProcess.pid);
    if (isBare && this.sessions.isLive(session) && session.generation === generation) {
      session.monitor.markAgentReturnedToShell('Foreground process returned to bare shell');
    }
  }
}

function mayHaveLostItsAgent(session: PtySession): boolean {
  const hasEnded = ['exited', 'agent_exited'].includes(session.status());
  const isStarting = Date.now() - session.monitor.getStartedAt() < START_UP_MS;
  return session.agentType !== 'shell' && !hasEnded && !isStarting;
}

/** Behind tmux every pane counts: an agent may work in one that does not show. */
export async function isShellAtBarePrompt(pid: number): Promise<boolean> {
  if (process.platform === 'win32' || !Number.isInteger(pid) || pid < FIRST_ORDINARY_PID) return false;
  const options = { timeout: PS_TIMEOUT_S, most: PS_OUTPUT_LIMIT };
  const { rc, stdout } = await runCommand(['ps', '-eo', TERMINAL_COLUMNS], options);
  if (rc !== 0) return false;
  const rows = parseTerminalProcesses(stdout);
  const panes = (await findTmuxPanes(pid, rows))?.all ?? [pid];
  return (
    panes.length > 0 && panes.every((pane) => isShellAtBarePromptFromTable(innermostShell(pane, rows), rows))
  );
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
