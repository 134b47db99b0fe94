import { spawn } from 'node:child_process';
import { basename } from 'node:path';
import { COMMAND_CODES } from '../../../node/process/commandResult';
import { exitCodeFromSpawn } from '../../debug/exitCodes';
import { CappedLog } from './cappedLog';
import { fromArguments, type PumpJob } from './pumpJob';
import { writeStatus } from './status';

// A program of its own: it runs another one, keeps its output in a log of limited size and tells how it ended. It
// outlives the request that started it, and if need be the backend.
pump(fromArguments(process.argv.slice(2)));

function pump({ log: path, cap, status, folder, nodeOptions, program, args }: PumpJob): void {
  const log = new CappedLog(path, cap);
  const child = spawn(program, args, {
    cwd: folder,
    env: { ...process.env, ...(nodeOptions && { NODE_OPTIONS: nodeOptions }) },
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
    windowsVerbatimArguments: /^cmd(\.exe)?$/i.test(basename(program)),
  });
  const pid = child.pid ?? null;
  const tell = (exited: boolean, exitCode: number | null, signal: string | null) => {
    try {
      writeStatus(status, { pid, pumpPid: process.pid, exited, exitCode, signal });
    } catch {
      // On a full disk, for example: nobody can be told, but the program goes on.
    }
  };

  // Signals go to the whole group, so the program has its own; the pump stays to tell how it ended.
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => {});
  child.stdout.on('data', (chunk: Buffer) => log.add(chunk));
  child.stderr.on('data', (chunk: Buffer) => log.add(chunk));
  child.once('error', (error) => {
    if (pid !== null) return;
    log.add(Buffer.from(`${error.message}\n`));
    tell(true, COMMAND_CODES.notFound, null);
    process.exit();
  });
  // What the program has started may hold its output open for long.
  child.once('exit', (code, signal) => tell(false, exitCodeFromSpawn(code, signal), signal));
  child.once('close', (code, signal) => {
    tell(true, exitCodeFromSpawn(code, signal), signal);
    process.exit();
  });
  if (pid !== null) tell(false, null, null);
}
