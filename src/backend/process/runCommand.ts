import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import { childEnvironment, childEnvironmentWithSafePath } from './childEnvironment';
import { killGroup, spawnGroup } from './childGroup';
import { COMMAND_CODES, type CommandResult } from './commandResult';

const MAX_OUTPUT_BYTES = 32 * 1024 * 1024;

export interface CommandOptions {
  /** In seconds. */
  timeout?: number;
  cwd?: string;
  /** The complete environment; without it the child gets the backend's own. */
  env?: NodeJS.ProcessEnv;
  input?: string | Uint8Array;
}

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
  return { ...result, stdout: result.stdout.trim(), stderr: result.stderr.trim() };
}

/** Runs one command line of a project through the system's shell. The output comes back untrimmed. */
export function runShell(
  line: string,
  { timeout = 60, env, ...options }: CommandOptions = {},
): Promise<CommandResult> {
  const shell =
    process.platform === 'win32'
      ? { program: 'cmd.exe', ...forCommandInterpreter('cmd.exe', ['/d', '/s', '/c', line]) }
      : { program: '/bin/sh', args: ['-c', line] };
  return run({
    ...options,
    ...shell,
    timeout,
    env: childEnvironment(env),
    signalledCode: COMMAND_CODES.shellSignalled,
  });
}

/** Windows' command interpreter reads its line itself: quoted like ordinary arguments it would break. */
function forCommandInterpreter(program: string, args: string[]): { args: string[]; verbatim?: true } {
  if (process.platform !== 'win32' || !/^cmd(\.exe)?$/i.test(basename(program))) return { args };
  const last = args.at(-1);
  const runsLine = last !== undefined && /^\/[ck]$/i.test(args.at(-2) ?? '');
  return { args: runsLine ? [...args.slice(0, -1), `"${last}"`] : args, verbatim: true };
}

interface Run {
  program: string;
  args: string[];
  verbatim?: true;
  timeout: number;
  cwd?: string;
  env: NodeJS.ProcessEnv;
  input?: string | Uint8Array;
  signalledCode: number;
}

async function run({ program, args, cwd, env, ...options }: Run): Promise<CommandResult> {
  const stdout = new OutputBuffer();
  const stderr = new OutputBuffer();
  let stopped: { rc: number; why: string } | undefined;
  try {
    const child = spawnGroup(program, args, {
      cwd,
      env,
      stdio: [options.input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
      windowsVerbatimArguments: options.verbatim,
    });
    const stop = (rc: number, why: string) => {
      stopped ??= { rc, why };
      killGroup(child);
      // What left the group may still hold the pipes open.
      child.stdout?.destroy();
      child.stderr?.destroy();
    };
    const overflow = () => stop(COMMAND_CODES.failed, `${program}: more than 32 MiB of output`);
    child.stdout?.on('data', (chunk: Buffer) => stdout.add(chunk) || overflow());
    child.stderr?.on('data', (chunk: Buffer) => stderr.add(chunk) || overflow());
    // A program that does not read its input closes the pipe early: that is its own business.
    child.stdin?.on('error', () => {});
    child.stdin?.end(options.input);

    const timer = setTimeout(
      () => stop(COMMAND_CODES.timedOut, `Timeout after ${options.timeout}s`),
      options.timeout * 1000,
    );
    await once(child, 'close').finally(() => clearTimeout(timer));

    const endCode = child.signalCode ? options.signalledCode : COMMAND_CODES.failed;
    return {
      rc: stopped?.rc ?? child.exitCode ?? endCode,
      stdout: stdout.text(),
      stderr: stopped?.why ?? stderr.text(),
      signal: child.signalCode ?? undefined,
      timedOut: stopped?.rc === COMMAND_CODES.timedOut || undefined,
    };
  } catch (error) {
    return startFailure(error, program, cwd);
  }
}

function startFailure(error: unknown, program: string, cwd: string | undefined): CommandResult {
  // A missing working folder is reported with the same code as a missing program.
  const folderIsThere = cwd === undefined || existsSync(cwd);
  if (error instanceof Error && 'code' in error && error.code === 'ENOENT' && folderIsThere) {
    return { rc: COMMAND_CODES.notFound, stdout: '', stderr: `Command not found: ${program}` };
  }
  const stderr = error instanceof Error ? error.message : String(error);
  return { rc: COMMAND_CODES.failed, stdout: '', stderr };
}

class OutputBuffer {
  private readonly chunks: Buffer[] = [];
  private size = 0;

  /** Answers false when the chunk does not fit any more. */
  add(chunk: Buffer): boolean {
    if (this.size + chunk.length > MAX_OUTPUT_BYTES) return false;
    this.size += chunk.length;
    this.chunks.push(chunk);
    return true;
  }

  text(): string {
    return Buffer.concat(this.chunks).toString('utf8');
  }
}
