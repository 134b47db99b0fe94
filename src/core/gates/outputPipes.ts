import { constants, openSync, rmSync } from 'node:fs';
import { Socket } from 'node:net';
import { join } from 'node:path';
import { runCommand } from '../../node/process/runCommand';

export interface OutputPipe {
  /** For the gate. To be closed here once that has started. */
  end: number;
  output: Socket;
}

/**
 * Names of pipes for both outputs. Linux lets a script open these by a name such as "/dev/stderr", but not what Node
 * makes, which are sockets. Empty where there can be none.
 */
export async function makeOutputPipes(folder: string): Promise<string[]> {
  if (process.platform !== 'linux') return [];
  const names = ['stdout', 'stderr'].map((name) => join(folder, name));
  const { rc } = await runCommand(['mkfifo', '-m', '600', ...names], { timeout: 3 });
  return rc === 0 ? names : [];
}

/** From then on, the pipe has no name any more. */
export function openOutputPipe(name: string): OutputPipe {
  // Without a reader, the gate's end could not be opened.
  const fd = openSync(name, constants.O_RDONLY | constants.O_NONBLOCK);
  const end = openSync(name, constants.O_WRONLY);
  rmSync(name);
  return { end, output: new Socket({ fd, readable: true, writable: false }) };
}
