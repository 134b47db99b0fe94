import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import { LONGEST_TASK_MS } from '../../shared/answers/host';
import { errorText } from '../../shared/errorText';
import { isMissing } from '../readIfThere';
import { childEnvironment, childEnvironmentWithSafePath } from './childEnvironment';
import { endGroup, killGroup, killSession, spawnGroup } from './childGroup';
import { COMMAND_CODES, type CommandResult } from './commandResult';

const MIB = 1024 * 1024;
const MAX_TEXT = 32 * MIB;
const MAX_BYTES = 128 * MIB;
/** How long the last output of a program that has ended may take to arrive. */
const LAST_WORDS_MS = 1000;

/** The `timeout` of every build, in seconds: a first one also makes all that the program depends on. */
export const BUILD_TIMEOUT = LONGEST_TASK_MS / 1000;
/** The `graceMs` of every build: `make` then removes what it was writing, which would spoil all later builds. */
export const BUILD_GRACE_MS = 3000;

export interface CommandOptions {
  /** In seconds. */
  timeout?: number;
  cwd?: string;
  /** The complete environment; without it the child gets this process's own. */
  env?: NodeJS.ProcessEnv;
  input?: string | Uint8Array;
  /** At the time-out it is asked to end and has this long to tidy up; without, it is ended at once. */
  graceMs?: number;
  /** The most bytes that it may write on each of its outputs; with more it is ended and has failed. */
  most?: number;
  /** What it has left running in the background is ended with it. */
  leavesNothing?: boolean;
  /** Is told that the program could not be started; its result looks like any failure. */
  onStartFailure?(): void;
  /** Is told the output as it comes. */
  onOutput?(chunk: Buffer, stream: 'stdout' | 'stderr'): void;
}

/** A finished child process whose output is taken as it is. */
export type BytesResult = Omit<CommandResult, 'stdout' | 'stderr'> & { stdout: Buffer; stderr: Buffer };

/** Runs a program directly, through no shell. Never fails: every outcome is a result. */
export async function runCommand(
  argv: readonly string[],
  { timeout = 15, env, ...options }: CommandOptions = {},
): Promise<CommandResult> {
  const [program = '', ...args] = argv;
  if (program === '' || program.startsWith('-') || program.includes('\0')) {
    return { rc: COMMAND_CODES.failed, stdout: '', stderr: 'Unsafe or empty command executable.' };
  }
  const result = await run({
    ...options,
    ...forCommandInterpreter(program, args),
    program,
    timeout,
    env: childEnvironmentWithSafePath(env),
    signalledCode: COMMAND_CODES.signalled,
  });
  return asText(result, (text) => text.trim());
}

/** The same for a program whose output is no text, such as the image of a disk. */
export function runForBytes(
  [program = '', ...args]: readonly string[],
  { timeout = 30, env, most = MAX_BYTES, ...options }: CommandOptions = {},
): Promise<BytesResult> {
  const codes = { signalledCode: COMMAND_CODES.failed, notFoundCode: COMMAND_CODES.failed };
  return run({ ...options, ...codes, env: childEnvironment(env), most, program, args, timeout });
}

/** Runs one command line of a project through the system's shell. The output comes back untrimmed. */
export async function runShell(
  line: string,
  { timeout = 60, env, ...options }: CommandOptions = {},
): Promise<CommandResult> {
  const shell =
    process.platform === 'win32'
      ? { program: 'cmd.exe', ...forCommandInterpreter('cmd.exe', ['/d', '/s', '/c', line]) }
      : { program: '/bin/sh', args: ['-c', line] };
  const settled = { env: childEnvironment(env), signalledCode: COMMAND_CODES.shellSignalled };
  return asText(await run({ ...options, ...shell, ...settled, timeout }));
}

function asText({ stdout, stderr, ...end }: BytesResult, edit = (text: string) => text): CommandResult {
  return { ...end, stdout: edit(stdout.toString('utf8')), stderr: edit(stderr.toString('utf8')) };
}

/** Windows' command interpreter reads its line itself: quoted like ordinary arguments it would break. */
function forCommandInterpreter(program: string, args: string[]): { args: string[]; verbatim?: true } {
  if (process.platform !== 'win32' || !/^cmd(\.exe)?$/i.test(basename(program))) return { args };
  const last = args.at(-1);
  const runsLine = last !== undefined && /^\/[ck]$/i.test(args.at(-2) ?? '');
  return { args: runsLine ? [...args.slice(0, -1), `"${last}"`] : args, verbatim: true };
}

interface Run extends CommandOptions {
  program: string;
  args: string[];
  verbatim?: true;
  timeout: number;
  env: NodeJS.ProcessEnv;
  signalledCode: number;
  notFoundCode?: number;
}

async function run({ program, args, cwd, env, most = MAX_TEXT, ...options }: Run): Promise<BytesResult> {
  const stdout = new OutputBuffer(most);
  const stderr = new OutputBuffer(most);
  let stopped: { rc: number; why: string } | undefined;
  let ending: Promise<void> | undefined;
  try {
    const child = spawnGroup(program, args, {
      cwd,
      env,
      stdio: [options.input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
      windowsVerbatimArguments: options.verbatim,
    });
    const endAll = () => {
      killGroup(child);
      // What left the group may still hold the pipes open. One more turn of the loop reads what has arrived already.
      setImmediate(() => {
        child.stdout?.destroy();
        child.stderr?.destroy();
      });
    };
    const stop = (rc: number, why: string) => {
      if (stopped) return;
      stopped = { rc, why };
      if (options.graceMs) ending = endGroup(child, options.graceMs).then(endAll);
      else endAll();
    };
    const overflow = () => stop(COMMAND_CODES.failed, `${program}: more than ${most / MIB} MiB of output`);
    child.stdout?.on('data', (chunk: Buffer) => stdout.add(chunk) || overflow());
    child.stderr?.on('data', (chunk: Buffer) => stderr.add(chunk) || overflow());
    child.stdout?.on('data', (chunk: Buffer) => options.onOutput?.(chunk, 'stdout'));
    child.stderr?.on('data', (chunk: Buffer) => options.onOutput?.(chunk, 'stderr'));
    // A program that does not read its input closes the pipe early: that is its own business.
    child.stdin?.on('error', () => {});
    child.stdin?.end(options.input);

    let timer = setTimeout(
      () => stop(COMMAND_CODES.timedOut, `Timeout after ${options.timeout}s`),
      options.timeout * 1000,
    );
    // A program that it has left in the background would keep its outputs open, and it would seem to run on.
    child.once('exit', () => {
      clearTimeout(timer);
      if (!ending) timer = setTimeout(endAll, LAST_WORDS_MS);
    });
    await once(child, 'close').finally(() => clearTimeout(timer));
    await ending;
    if (options.leavesNothing) await killSession(child);

    const endCode = child.signalCode ? options.signalledCode : COMMAND_CODES.failed;
    return {
      rc: stopped?.rc ?? child.exitCode ?? endCode,
      stdout: stdout.bytes(),
      stderr: stopped ? Buffer.from(stopped.why) : stderr.bytes(),
      signal: stopped ? undefined : (child.signalCode ?? undefined),
      timedOut: stopped?.rc === COMMAND_CODES.timedOut || undefined,
      saidTooMuch: stopped?.rc === COMMAND_CODES.failed || undefined,
    };
  } catch (error) {
    options.onStartFailure?.();
    return startFailure(error, program, cwd, options.notFoundCode);
  }
}

function startFailure(
  error: unknown,
  program: string,
  cwd: string | undefined,
  notFoundCode: number = COMMAND_CODES.notFound,
): BytesResult {
  const failed = (rc: number, why: string) => ({ rc, stdout: Buffer.alloc(0), stderr: Buffer.from(why) });
  // A missing working folder is reported with the same code as a missing program.
  const folderIsThere = cwd === undefined || existsSync(cwd);
  if (isMissing(error) && folderIsThere) {
    return failed(notFoundCode, `Command not found: ${program}`);
  }
  return failed(COMMAND_CODES.failed, errorText(error));
}

class OutputBuffer {
  private readonly chunks: Buffer[] = [];
  private size = 0;

  constructor(private readonly most: number) {}

  /** Answers false when the chunk does not fit any more. */
  add(chunk: Buffer): boolean {
    if (this.size + chunk.length > this.most) return false;
    this.size += chunk.length;
    this.chunks.push(chunk);
    return true;
  }

  bytes(): Buffer {
    return Buffer.concat(this.chunks);
  }
}
