import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { PoolOptions, PoolRunnerInitializer, PoolWorker, WorkerRequest } from 'vitest/node';
import { deskArguments } from './desk.mjs';

/** Runs each test file on a desk of its own, and with it all that the file starts. */
export const deskPool: PoolRunnerInitializer = {
  name: 'desk',
  createPoolWorker: (options) => new DeskWorker(options),
};

class DeskWorker implements PoolWorker {
  readonly name = 'desk';
  readonly cacheFs = true;
  private desk: ChildProcess | undefined;

  constructor(private readonly options: PoolOptions) {}

  async start(): Promise<void> {
    const { distPath, execArgv, env } = this.options;
    const worker = [process.execPath, ...execArgv, join(distPath, 'workers/forks.js')];
    const desk = deskArguments();
    // Why there is no desk is the failure of this one file.
    await promisify(execFile)('unshare', [...desk, 'true']);
    this.desk ??= spawn('unshare', [...desk, ...worker], {
      env,
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      serialization: 'advanced',
    });
  }

  async stop(): Promise<void> {
    // The only signal that `unshare` hands on.
    if (this.desk?.kill('SIGKILL')) await once(this.desk, 'exit');
    this.desk = undefined;
  }

  on(event: string, callback: (value: unknown) => void): void {
    this.desk?.on(event, callback);
  }

  off(event: string, callback: (value: unknown) => void): void {
    this.desk?.off(event, callback);
  }

  send(message: WorkerRequest): void {
    // A worker that has gone is reported once. A second error would end the whole run.
    this.desk?.send(message, () => undefined);
  }

  deserialize(data: unknown): unknown {
    return data;
  }
}
