import { isPidAlive } from '../../../node/process/processes';
import { endTerminalProcesses } from '../process/endProcesses';
import type { PtySession } from './ptySession';

/** Sees to it that the programs of closed terminals end, while everything else goes on. */
export class ProcessEndings {
  private readonly underWay = new Set<Promise<void>>();

  end(sessions: readonly PtySession[]): void {
    if (process.platform === 'win32') {
      // A pseudo-terminal takes all programs of its console with it there.
      for (const { ptyProcess } of sessions) ptyProcess.kill();
      return;
    }
    // The number of a shell that has ended may be another program's by now.
    const own = sessions.filter(({ hasExited, ptyProcess }) => !hasExited || !isPidAlive(ptyProcess.pid));
    const ending = endTerminalProcesses(new Set(own.map(({ ptyProcess }) => ptyProcess.pid)));
    this.underWay.add(ending);
    void ending.finally(() => this.underWay.delete(ending));
  }

  /** Resolves when all of them are gone. */
  async settled(): Promise<void> {
    await Promise.all(this.underWay);
  }
}
