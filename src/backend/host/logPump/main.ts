import { basename } from 'node:path';
import { COMMAND_CODES } from '../../../node/process/commandResult';
import { spawnChild } from '../../../node/process/spawnChild';
import { isSameJson } from '../../../shared/jsonValues';
import { exitCodeFromSpawn } from '../../debug/exitCodes';
import { laterAddress } from '../output/findInOutput';
import { WholeLines } from '../output/wholeLines';
import { CappedLog } from './cappedLog';
import { fromArguments, type PumpJob } from './pumpJob';
import { type LogPumpStatus, writeStatus } from './status';

/** A server may tell an address with every request. */
const ADDRESS_PAUSE_MS = 100;

// A program of its own: it runs another one, keeps its output in a log of limited size and tells how it ended. It
// outlives the request that started it, and if need be the backend. Whoever ends all programs called "node" does not
// mean it.
process.title = 'pelm-log';
pump(fromArguments(process.argv.slice(2)));

function pump({ log: path, cap, status, folder, nodeOptions, program, args }: PumpJob): void {
  const log = new CappedLog(path, cap);
  const child = spawnChild(program, args, {
    cwd: folder,
    env: { ...process.env, ...(nodeOptions && { NODE_OPTIONS: nodeOptions }) },
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
    windowsVerbatimArguments: /^cmd(\.exe)?$/i.test(basename(program)),
  });
  const pid = child.pid ?? null;
  const known: LogPumpStatus = { pid, pumpPid: process.pid, exited: false, exitCode: null, signal: null };
  const tell = (news: Partial<LogPumpStatus> = {}) => {
    try {
      writeStatus(status, Object.assign(known, news));
    } catch {
      // On a full disk, for example: nobody can be told, but the program goes on.
    }
  };
  let isWaiting = false;
  const lookForAddress = (output: string) => {
    const address = laterAddress(known.address, output);
    if (isSameJson(address, known.address)) return;
    known.address = address;
    if (isWaiting) return;
    isWaiting = true;
    setTimeout(() => {
      isWaiting = false;
      tell();
    }, ADDRESS_PAUSE_MS);
  };

  // Signals go to the whole group, so the program has its own; the pump stays to tell how it ended.
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => {});
  for (const stream of [child.stdout, child.stderr]) {
    const lines = new WholeLines(lookForAddress);
    stream?.on('data', (chunk: Buffer) => {
      log.add(chunk);
      lines.add(chunk.toString());
    });
  }
  child.once('error', (error) => {
    if (pid !== null) return;
    log.add(Buffer.from(`${error.message}\n`));
    tell({ exited: true, exitCode: COMMAND_CODES.notFound });
    process.exit();
  });
  // What the program has started may hold its output open for long.
  child.once('exit', (code, signal) => tell({ exitCode: exitCodeFromSpawn(code, signal), signal }));
  child.once('close', (code, signal) => {
    tell({ exited: true, exitCode: exitCodeFromSpawn(code, signal), signal });
    process.exit();
  });
  if (pid !== null) tell();
}
