import { once } from 'node:events';
import { SHARE_ENV, Worker } from 'node:worker_threads';
import type { Answer, Order, Tasks } from './thread/main';

type Input<Name extends keyof Tasks> = Parameters<Tasks[Name]>[0];
type Result<Name extends keyof Tasks> = Awaited<ReturnType<Tasks[Name]>>;

/** A verification has several tasks, with its gates between them. */
const REST_MS = 60_000;

let resting: Worker | undefined;
let readings: Order['readings'] = new Map();

/**
 * Does a task in a thread of its own. Over tens of thousands of small files synchronous calls are several times as fast
 * as others, but would hold the core.
 */
export async function inThread<Name extends keyof Tasks>(
  task: Name,
  input: Input<Name>,
  signal?: AbortSignal,
): Promise<Result<Name>> {
  const stopped = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
  const stop = () => void Atomics.store(stopped, 0, 1);
  signal?.addEventListener('abort', stop);
  if (signal?.aborted) stop();
  const thread = resting ?? (await startThread());
  if (thread === resting) resting = undefined;
  thread.ref();
  try {
    thread.postMessage({ task, input, stopped, readings } satisfies Order);
    const [answer]: Answer[] = await once(thread, 'message');
    rest(thread);
    if (!answer || 'error' in answer) throw answer?.error;
    readings = answer.readings;
    return answer.result as Result<Name>;
  } finally {
    signal?.removeEventListener('abort', stop);
  }
}

async function startThread(): Promise<Worker> {
  const { default: source } = await import('./thread/main?script');
  return new Worker(`${source}\nscript.work();`, { eval: true, execArgv: [], env: SHARE_ENV });
}

function rest(thread: Worker): void {
  thread.unref();
  if (resting) return void thread.terminate();
  resting = thread;
  setTimeout(() => {
    if (resting !== thread) return;
    resting = undefined;
    void thread.terminate();
  }, REST_MS).unref();
}
