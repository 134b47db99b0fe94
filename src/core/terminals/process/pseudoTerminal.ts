import { readSync } from 'node:fs';
import { type IPty, spawn } from '@lydell/node-pty';
import { isPidAlive } from '../../../node/process/processes';
import { keepFromChildren } from '../../../node/process/spawnChild';
import { TerminalInput } from './terminalInput';

export interface TerminalSize {
  cols: number;
  rows: number;
}

export interface PseudoTerminalOptions extends TerminalSize {
  file: string;
  args: string[];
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

const ENDED_CHECK_MS = 50;

export function startPseudoTerminal({
  file,
  args,
  cols,
  rows,
  cwd,
  env,
}: PseudoTerminalOptions): PseudoTerminal {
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

  const listeners: ((text: string) => void)[] = [];
  const tell = (text: string) => {
    for (const listener of listeners) listener(text);
  };
  pty.onData(tell);
  let input: Pick<IPty, 'write'> = pty;
  if (isUnixPty(pty)) {
    keepFromChildren(pty.fd);
    // The number of a closed terminal may be another file's.
    input = new TerminalInput(pty.fd, () => !ended && isPidAlive(pty.pid));
    pty.on('end', () => {
      tell(readRest(pty.fd));
      ended = true;
    });
  }

  return {
    pid: pty.pid,
    get cols() {
      return pty.cols;
    },
    get rows() {
      return pty.rows;
    },
    write: (data) => {
      if (!ended) input.write(data);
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
        if (!isPidAlive(pty.pid)) resume();
      }, ENDED_CHECK_MS);
    },
    resume,
    onData: (listener) => void listeners.push(listener),
    onExit: (listener) =>
      void pty.onExit(({ exitCode, signal }) => listener(signal ? 128 + signal : exitCode)),
  };
}

/** What the library's terminals have on Unix besides what it declares. */
interface UnixPty extends IPty {
  readonly fd: number;
  on(event: 'end', listener: () => void): void;
}

const isUnixPty = (pty: IPty): pty is UnixPty => 'fd' in pty && 'on' in pty;

/**
 * A terminal hands out a few kilobytes at a time, and when its program has ended the event loop takes the first
 * such part for the last one. The rest can still be read.
 */
function readRest(fd: number): string {
  const parts: Buffer[] = [];
  const part = Buffer.alloc(64 * 1024);
  try {
    for (let length = 1; length > 0; ) {
      length = readSync(fd, part);
      parts.push(Buffer.from(part.subarray(0, length)));
    }
  } catch {
    // Nothing is left.
  }
  return Buffer.concat(parts).toString();
}
