/*
 * Runs the snapshot tasks on a worker thread: a message names a task and brings its input, and the
 * answer carries the result or the error. Readings travel both ways, so a later order can build on
 * them.
 */
import { parentPort } from 'node:worker_threads';
import { hashVerificationLogic, readWorktree } from './fingerprint';
import { copyOnce, makeCopy } from './gateCopy';
import { type Reading, readings } from './readings';
import { removeTree } from './removeTree';

const tasks = { readWorktree, hashVerificationLogic, makeCopy, copyOnce, removeTree };
export type Tasks = typeof tasks;

export interface Order {
  task: keyof Tasks;
  input: unknown;
  /** No longer 0 when the work is to end. */
  stopped: Int32Array;
  readings: ReadonlyMap<string, Reading>;
}

export type Answer = { error: unknown } | { result: unknown; readings: ReadonlyMap<string, Reading> };

/** Does one order after another. */
export function work(): void {
  parentPort?.on('message', async (order: Order) => parentPort?.postMessage(await carryOut(order)));
}

async function carryOut({ task, input, stopped, ...order }: Order): Promise<Answer> {
  for (const [folder, reading] of order.readings) readings.set(folder, reading);
  const stop = {
    throwIfAborted() {
      // Looked up in memory, since a message would have to wait while synchronous file work holds
      // the thread.
      if (Atomics.load(stopped, 0) !== 0) throw new Error('Aborted.');
    },
  };
  try {
    const run = tasks[task] as (input: unknown, stop: unknown) => unknown;
    return { result: await run(input, stop), readings };
  } catch (error) {
    // A failure is answered too, or the sender would wait for nothing.
    return { error };
  }
}
