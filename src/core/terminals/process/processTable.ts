export interface ProcessRow {
  pid: number;
  ppid: number;
  /** The program's name, as one word. */
  comm: string;
  args: string;
}

export interface TerminalProcess extends ProcessRow {
  /** The process group that has the keys of its terminal. */
  tpgid: number;
  /** Its own process group. */
  pgid: number;
  /** As `ps` has it: "T" when Ctrl+Z has stopped it, "R" while it waits for nothing, not for keys either. */
  state: string;
}

/** On a busy computer a text that arrives late is better than one that is refused, or that reaches another program. */
export const LOOK_TIMEOUT_S = 5;

/** The columns of `ps` that a `TerminalProcess` is read from. */
export const TERMINAL_COLUMNS = 'stat=,tpgid=,pgid=,pid=,ppid=,comm=,args=';

export function parsePsProcessTable(table: string): ProcessRow[] {
  return table.split('\n').flatMap((line) => {
    const [, pid, ppid, comm = '', args = ''] = /^\s*(\d+)\s+(\d+)\s+(\S+)\s*(.*)$/.exec(line) ?? [];
    return pid ? [{ pid: Number(pid), ppid: Number(ppid), comm: wholeName(comm, args), args }] : [];
  });
}

/** The `ps` of macOS gives a program's path as its name, and cuts it. */
const PS_NAME_LENGTH = 16;
const wholeName = (comm: string, args: string) =>
  comm.length === PS_NAME_LENGTH && args.startsWith(comm) ? args.replace(/\s.*/s, '') : comm;

export function parseTerminalProcesses(table: string): TerminalProcess[] {
  return table.split('\n').flatMap((line) => {
    const [, state = '', tpgid, pgid, rest = ''] = /^\s*(\S)\S*\s+(-?\d+)\s+(\d+)(.*)$/.exec(line) ?? [];
    const own = { state, tpgid: Number(tpgid), pgid: Number(pgid) };
    return parsePsProcessTable(rest).map((row) => ({ ...row, ...own }));
  });
}

export const groupAtKeys = (terminal: number, rows: readonly TerminalProcess[]) =>
  rows.find(({ pid }) => pid === terminal)?.tpgid ?? 0;

export const nameOf = ({ comm }: ProcessRow) => baseName(comm).replace(/^-/, '');
export const baseName = (path: string) => path.slice(path.lastIndexOf('/') + 1);
