/*
 * Runs a gate as a child process in the chosen isolation and reports its exit code and the end of
 * its output. Launch and pipes are prepared first; supervision then waits for an exit, a timeout,
 * an abort or a start error, whichever comes first. After that it stops what is left, gives the
 * outputs a moment to close and destroys the streams. Failures on this path become fields of the
 * result, while an abort shows only in the absence of `signs`, `timedOut` and an error.
 */
import type { ChildProcess } from 'node:child_process';
import type { EventEmitter } from 'node:events';
import { closeSync } from 'node:fs';
import { dirname } from 'node:path';
import { spawnGroup } from '../../node/process/childGroup';
import type { GateIsolationMode } from '../../shared/autopilot/gates';
import { errorText } from '../../shared/errorText';
import { isDirectory } from '../git/paths';
import { makeOutputPipes, type OutputPipe, openOutputPipe } from './outputPipes';
import { OutputSigns } from './outputSigns';
import { bubblewrapLaunch } from './sandbox/bubblewrap';
import { SCOPE_VARIABLE } from './sandbox/gateEnvironment';
import type { GateStart, Launch, StartFailure } from './sandbox/launch';
import { ABORT_GRACE_MS, terminateProcessScope } from './sandbox/processScope';
import { seatbeltLaunch } from './sandbox/seatbelt';
import { windowsJobLaunch } from './sandbox/windowsJob';

const MAX_OUTPUT_BYTES = 8192;
const SWEEP_GRACE_MS = 250;
const LAST_WORDS_MS = 500;
/**
 * The start of a colour code that still lacks its closing letter, at the end of the text.
 */
const BEGUN_COLOR = /\x1b[[\d;]*$/;

export interface GateRun extends StartFailure {
  exitCode: number | null;
  /** The end of both outputs, in the order of arrival. */
  output: string;
  /** Only when it came to its own end. */
  signs?: OutputSigns;
  timedOut?: true;
}

type Ending = 'exit' | 'timeout' | 'abort' | Error;

/** Runs one gate, and answers when none of its processes is left. Never fails. */
export async function runGate(
  start: GateStart,
  mode: GateIsolationMode,
  timeoutMs: number,
  signal?: AbortSignal,
): Promise<GateRun> {
  const notRun = { exitCode: null, output: '' };
  // Bubblewrap says so itself: it may know folders that are there only inside.
  if (mode !== 'linux_bwrap' && !(await isDirectory(start.cwd))) {
    return { ...notRun, launchError: `No such folder: ${start.cwd}` };
  }
  try {
    const launch = await launchFor(start, mode);
    const pipes = await makeOutputPipes(dirname(start.copy.tempDir));
    // A signal that is already aborted no longer fires its event. Nothing is awaited between this
    // check and the listener in `endingOf`, so no abort is missed.
    if (signal?.aborted) return notRun;
    // Nothing leaves bubblewrap's namespace, so nothing has to be searched for.
    const scopeId = mode === 'linux_bwrap' ? undefined : start.env[SCOPE_VARIABLE];
    // The `await` is needed: without it a rejection would bypass the `catch` below.
    return await supervise(launch, pipes.map(openOutputPipe), scopeId, timeoutMs, signal);
  } catch (error) {
    return { ...notRun, [mode === 'host_env_only' ? 'launchError' : 'sandboxError']: errorText(error) };
  }
}

async function launchFor(start: GateStart, mode: GateIsolationMode): Promise<Launch> {
  if (mode === 'linux_bwrap') return bubblewrapLaunch(start);
  if (mode === 'macos_seatbelt') return seatbeltLaunch(start);
  // On Windows the platform decides, so even `host_env_only` is started through the job.
  if (process.platform === 'win32') return windowsJobLaunch(start);
  return { program: start.executable, args: start.argv, cwd: start.cwd, env: start.env };
}

async function supervise(
  launch: Launch,
  pipes: readonly OutputPipe[],
  scopeId: string | undefined,
  timeoutMs: number,
  signal?: AbortSignal,
): Promise<GateRun> {
  const child = spawnLaunch(launch, pipes);
  // Listeners have to be attached before the first `await`, because the child may report an error
  // or its exit as soon as the event loop runs again.
  const ended = endingOf(child, timeoutMs, signal);
  // The child has no stream of its own where it was given a ready-made pipe; that pipe's reading
  // side is used then.
  const outputs = [child.stdout ?? pipes[0]?.output, child.stderr ?? pipes[1]?.output];
  const streams = [...child.stdio, ...outputs];
  const closed = Promise.all([child, ...pipes.map(({ output }) => output)].map(closeOf));
  let output = '';
  let status = '';
  const signs = new OutputSigns();
  for (const stream of outputs) {
    const watch = signs.watch();
    // Decoding by stream keeps a character whole when two chunks split it, even if the other
    // output arrives in between.
    stream?.setEncoding('utf8').on('data', (chunk: string) => {
      output = appendBounded(output, chunk);
      watch(chunk);
    });
    stream?.on('end', () => watch(''));
  }
  child.stdio[3]?.on('data', (chunk: Buffer) => {
    status = appendBounded(status, chunk.toString());
  });
  // Node throws an `error` event that nobody listens to, which would take down the whole process.
  for (const stream of streams) stream?.on('error', () => {});

  const ending = await ended;
  // The sweep also follows an ordinary exit, since background processes may outlive the gate.
  if (!launch.endsWithInput) {
    await terminateProcessScope(child, scopeId, ending === 'exit' ? SWEEP_GRACE_MS : ABORT_GRACE_MS);
  } else if (ending !== 'exit') {
    // Such a launch ends when its input closes, so that is tried first. Only if it then has
    // neither an exit code nor a signal is it terminated.
    child.stdin?.end();
    await atMost(ABORT_GRACE_MS, closed);
    if (child.exitCode === null && child.signalCode === null) await terminateProcessScope(child, scopeId);
  }
  // What got away may hold the outputs open for good.
  await atMost(LAST_WORDS_MS, closed);
  for (const stream of streams) stream?.destroy();

  // Thrown only now, when the streams have been destroyed; `runGate` turns it into a field of the
  // result.
  if (ending instanceof Error) throw ending;
  const { exitCode } = child;
  if (ending !== 'exit') return { exitCode, output, ...(ending === 'timeout' && { timedOut: true }) };
  const failure = launch.explain?.({ exitCode, output, status });
  // Output and exit code are then the launcher's, not the gate's.
  return failure ? { exitCode: null, output: '', ...failure } : { exitCode, output, signs };
}

function spawnLaunch(launch: Launch, pipes: readonly OutputPipe[]): ChildProcess {
  try {
    return spawnGroup(launch.program, launch.args, {
      cwd: launch.cwd,
      env: launch.env,
      stdio: [
        launch.endsWithInput ? 'pipe' : 'ignore',
        pipes[0]?.end ?? 'pipe',
        pipes[1]?.end ?? 'pipe',
        launch.hasStatusPipe ? 'pipe' : 'ignore',
      ],
    });
  } catch (error) {
    // If the spawn throws, `supervise` never gets to its own cleanup of these streams.
    for (const { output } of pipes) output.destroy();
    throw error;
  } finally {
    // The child holds its own copies. If this process kept the writing ends open, the readers
    // would never see the end of the output.
    for (const { end } of pipes) closeSync(end);
  }
}

const closeOf = (emitter: EventEmitter) =>
  new Promise<void>((resolve) => emitter.once('close', () => resolve()));

/** The exit counts, not the end of the output, which a process in the background may put off. */
function endingOf(child: ChildProcess, timeoutMs: number, signal?: AbortSignal): Promise<Ending> {
  // The first ending wins, as a settled promise ignores later calls. `error` keeps its listener
  // after that, so a late one is not thrown.
  return new Promise((resolve) => {
    const end = (ending: Ending) => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', abort);
      resolve(ending);
    };
    const abort = () => end('abort');
    const timer = setTimeout(() => end('timeout'), timeoutMs);
    signal?.addEventListener('abort', abort);
    child.once('exit', () => end('exit')).on('error', end);
  });
}

function atMost(limitMs: number, event: Promise<unknown>): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, limitMs);
    // Clearing the timer keeps an early event from holding the process open until the limit.
    void event.then(() => resolve()).finally(() => clearTimeout(timer));
  });
}

/** Keeps the end, cut between characters and never within a colour's code: test runners print the failure last. */
function appendBounded(captured: string, chunk: string): string {
  // With 8200 bytes the cut starts at 8. If bytes 8 and 9 continue a UTF-8 character, it moves on
  // to 10. If the text before it then ends in `ESC[3`, it goes back 3 bytes to keep the code
  // whole, so the result may slightly exceed the limit.
  const bytes = Buffer.from(captured + chunk);
  let from = Math.max(0, bytes.length - MAX_OUTPUT_BYTES);
  while (((bytes[from] ?? 0) & 0xc0) === 0x80) from++;
  // In latin1 one byte is one character, so the length of the match is a number of bytes.
  from -= BEGUN_COLOR.exec(bytes.toString('latin1', 0, from))?.[0].length ?? 0;
  return bytes.toString('utf8', from);
}
