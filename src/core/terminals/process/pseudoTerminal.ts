import { spawn } from '@lydell/node-pty';
import { isRunning } from './endProcesses';

export interface PseudoTerminalOptions {
  file: string;
  args: string[];
  cols: number;
  rows: number;
  cwd: string;
  env: Record<string, string>;
}

/** A program on a terminal of its own. */
export interface PseudoTerminal {
  readonly pid: number;
  readonly cols: number;
  readonly rows: number;
  /** After the program has ended this and the other operations do nothing. */
  write(data: string): void;
  resize(cols: number, rows: number): void;
  /** Hangs up: the program is told that its terminal is gone. */
  kill(): void;
  pause(): void;
  resume(): void;
  onData(listener: (text: string) => void): void;
  /** A program that a signal ended has 128 + the signal's number, as shells have it. */
  onExit(listener: (exitCode: number) => void): void;
}

export type StartPseudoTerminal = (options: PseudoTerminalOptions) => PseudoTerminal;

const ENDED_CHECK_MS = 50;

export const startPseudoTerminal: StartPseudoTerminal = ({ file, args, cols, rows, cwd, env }) => {
  const pty = spawn(file, args, { name: 'xterm-256color', cols, rows, cwd, env });
  let ended = false;
  let endedCheck: NodeJS.Timeout | undefined;

  const resume = () => {
    clearInterval(endedCheck);
    endedCheck = undefined;
    if (!ended) pty.resume();
  };
  pty.onExit(() => {
    ended = true;
    clearInterval(endedCheck);
  });

  return {
    pid: pty.pid,
    get cols() {
      return pty.cols;
    },
    get rows() {
      return pty.rows;
    },
    write: (data) => {
      if (!ended) pty.write(data);
    },
    resize: (newCols, newRows) => {
      if (!ended) pty.resize(newCols, newRows);
    },
    kill: () => {
      if (!ended) pty.kill();
    },
    pause: () => {
      if (ended || endedCheck) return;
      pty.pause();
      // Shortly after the program's end the library drops what was not read. That is never much: take it.
      endedCheck = setInterval(() => {
        if (!isRunning(pty.pid)) resume();
      }, ENDED_CHECK_MS);
    },
    resume,
    onData: (listener) => void pty.onData(listener),
    onExit: (listener) =>
      void pty.onExit(({ exitCode, signal }) => listener(signal ? 128 + signal : exitCode)),
  };
};
