import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { closeSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { childEnvironment } from '../../node/process/childEnvironment';
import { spawnChild } from '../../node/process/spawnChild';
import { backendState } from '../context';
import { BoundedLogProcess } from './boundedLogProcess';
import { LEAST_CAP, openAnew } from './logPump/cappedLog';
import { type PumpJob, toArguments } from './logPump/pumpJob';

/** The build puts the pump's program beside the backend's. */
const LOG_PUMP = fileURLToPath(new URL('./logPump.js', import.meta.url));
const DEFAULT_CAP = 262_144;

/** The programs that this backend has started and that may still run. */
let _DETACHED_DESKTOP_PROCS: BoundedLogProcess[] = [];
let mayStart = true;

export interface DetachedCommand {
  /** The program, then its arguments. */
  cmd: readonly string[];
  cwd: string;
  env: NodeJS.ProcessEnv;
  log_path: string;
  /** The most bytes that the log may have. */
  max_bytes?: number;
}

/** Starts a program that goes on when the request that asked for it has been answered. */
export async function _spawn_bounded_log_process(
  { cmd, cwd, env, log_path, max_bytes }: DetachedCommand,
  pumpProgram = LOG_PUMP,
): Promise<BoundedLogProcess> {
  const [program, ...args] = cmd;
  if (program === undefined) throw new Error('Cannot spawn empty command');
  const { NODE_OPTIONS: nodeOptions = '', ...pumpEnvironment } = childEnvironment(env);
  const job: PumpJob = {
    log: resolve(log_path),
    cap: capOf(max_bytes),
    status: join(tmpdir(), `kest-logpump-${process.pid}-${randomUUID()}.json`),
    folder: resolve(cwd),
    nodeOptions,
    program,
    args,
  };
  await mkdir(dirname(job.log), { recursive: true });
  // From here to the list of programs nothing waits: what the end of the backend does not find there would outlive it.
  if (!mayStart) throw new Error('No program is started any more: the backend is ending.');
  closeSync(openAnew(job.log));
  const pump = spawnChild(process.execPath, [pumpProgram, ...toArguments(job)], {
    cwd: tmpdir(),
    env: pumpEnvironment,
    detached: true,
    stdio: 'ignore',
    windowsHide: true,
  });
  const running = new BoundedLogProcess(pump, job.status, job.log);
  pruneFinishedDetachedProcs();
  _DETACHED_DESKTOP_PROCS.push(running);
  await once(pump, 'spawn');
  pump.unref();
  await running.reported(250);
  return running;
}

/** Forgets the programs that have ended. */
export function pruneFinishedDetachedProcs(): void {
  _DETACHED_DESKTOP_PROCS = _DETACHED_DESKTOP_PROCS.filter((running) => !running.isOver());
}

/** Whether a program that this backend has started still writes to this log. */
export function isLogInUse(path: string): boolean {
  return writerOf(path) !== undefined;
}

/** The program that was started last of those that still write to this log. */
export function writerOf(path: string): BoundedLogProcess | undefined {
  return _DETACHED_DESKTOP_PROCS.findLast((running) => running.logFile === path && !running.isOver());
}

/** Ends all that still run, at once. */
export async function _reap_detached_procs(): Promise<void> {
  const programs = _DETACHED_DESKTOP_PROCS;
  _DETACHED_DESKTOP_PROCS = [];
  await Promise.all(programs.map((running) => running.kill('SIGKILL')));
  for (const running of programs) running.cleanupStatusFiles();
}

/** All of them as a whole, for a backend that ends or that changes hands. They have time to save their work. */
export const detachedPrograms = {
  stop: async () => {
    mayStart = false;
    await Promise.all(_DETACHED_DESKTOP_PROCS.map((running) => running.end()));
    await _reap_detached_procs();
  },
  resume: () => {
    mayStart = true;
  },
};

function capOf(wanted: number | undefined): number {
  const usual = backendState.DEBUG_MAX_APP_LOG_BYTES;
  const cap = wanted ?? (usual > 0 ? usual : DEFAULT_CAP);
  return Math.max(LEAST_CAP, Math.floor(cap));
}
