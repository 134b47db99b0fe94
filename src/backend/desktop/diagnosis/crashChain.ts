/*
 * Finds out where a program crashed, starting from a run that has already ended. The exit code
 * gives a first signal; then debugger, crash shim, system report and a sanitizer build are asked
 * in turn, and their findings are merged until one brings stack frames. If none does, the
 * program's own output is searched for panics and tracebacks. The Probe carries the same path,
 * arguments, environment and folder to all of them, so a repeated run resembles the first.
 */
import { rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { runCommand } from '../../../node/process/runCommand';
import { whichSync } from '../../../node/process/which';
import { type CrashReportSummary, lookUpSymbol } from '../../debug/crashCapture/crashSummary';
import { _read_recent_macos_ips_crash_report } from '../../debug/crashCapture/macCrashReport';
import { _run_native_crash_shim_probe } from '../../debug/crashCapture/shimProbe';
import { _describe_exit_signal } from '../../debug/exitCodes';
import { _ensure_debug_runtime_dir } from '../../debug/runtime/runtimeFolder';
import { isFile } from '../../paths/fileTests';
import { shellSingleQuote } from '../../process/quoting';
import { type Finished, isNeverRun } from '../deploy/hostCommands';
import { passOverDiskError } from '../deploy/project';
import type { Subject } from './findProgram';
import { type Findings, readGdb, readLldb, readOwnOutput, readSanitizer } from './toolOutput';

/** One run of a program under diagnosis. */
export interface Probe extends Subject {
  path: string;
  args: string[];
  /** Where it runs. */
  cwd: string;
  /**
   * Tested for "Mach-O" or "ELF" to choose between lldb and gdb.
   */
  format: string;
  /** When it began, in seconds. */
  since: number;
}

/** Asks one tool after the other until one knows where the program was. */
export async function findCrash(probe: Probe, { rc, stdout, stderr }: Finished): Promise<Findings> {
  const said = [stderr, stdout].filter(Boolean).join('\n');
  let known: Findings = { signal: _describe_exit_signal(rc), frames: [] };
  // A Rust panic already prints its place, so no tool is started for it and readOwnOutput reads it
  // below.
  if (rc !== 0 && !isNeverRun(probe.path) && !said.includes('panicked at')) {
    // The sanitizer comes last because it has to compile the program again before it can run it.
    for (const ask of [askDebugger, askCrashShim, askSystem, askSanitizer]) {
      // A system error in one tool, such as a full disk, counts as no finding and the next is
      // asked; other errors go on to the caller.
      known = withFindings(known, await ask(probe, known).catch(passOverDiskError));
      // With no signal known the chain ends after the first tool. A plain exit with 1 thus costs
      // one debugger run, unless the debugger itself sees a signal.
      if (known.frames.length > 0 || !known.signal) break;
    }
  }
  if (known.frames.length > 0) return known;
  const own = readOwnOutput(said);
  return {
    ...known,
    frames: own.frames,
    signal: known.signal ?? own.signal,
    reason: known.reason ?? own.reason,
  };
}

/**
 * Merges field by field: an empty reason or output does not erase an earlier one. The frames are
 * replaced outright, which loses nothing, as the loop stops at the first tool that has any.
 */
function withFindings(known: Findings, found: Findings | undefined): Findings {
  return {
    signal: found?.signal ?? known.signal,
    reason: found?.reason || known.reason,
    frames: found?.frames ?? [],
    output: found?.output || known.output,
  };
}

async function askDebugger(probe: Probe, known: Findings): Promise<Findings | undefined> {
  const { path, format, args } = probe;
  // The debugger reads this as one line, so the arguments are quoted: "a b" and c become run 'a b'
  // 'c'.
  const run = ['run', ...args.map(shellSingleQuote)].join(' ');
  if (process.platform === 'darwin' && format.includes('Mach-O') && whichSync('lldb')) {
    // lldb carries out the commands after -k when the program crashes in batch mode, so a run that
    // ends well prints no backtrace.
    const onCrash = ['bt', 'frame variable', 'register read', 'quit'].flatMap((command) => ['-k', command]);
    const found = readLldb(
      await outputOf(['lldb', '--no-lldbinit', '--batch', '-o', run, ...onCrash, '--', path], probe, 3),
    );
    // The signal read from the exit code is kept in preference to the one that lldb names, such as
    // EXC_BAD_ACCESS.
    return { ...found, signal: known.signal ?? found.signal };
  }
  if (process.platform !== 'linux' || !format.includes('ELF') || !whichSync('gdb')) return undefined;
  // Pagination is turned off before the run, or gdb could wait for a key in the middle of a long
  // backtrace.
  const commands = ['set pagination off', run, 'bt full', 'quit'].flatMap((command) => ['-ex', command]);
  return readGdb(await outputOf(['gdb', '-batch', ...commands, '--', path], probe, 6));
}

async function outputOf(argv: string[], { cwd, env }: Probe, timeout: number): Promise<string> {
  const { stdout, stderr } = await runCommand(argv, { cwd, env, timeout, leavesNothing: true });
  return `${stdout}\n${stderr}`.trim();
}

async function askCrashShim({ path, project, args, env, cwd }: Probe): Promise<Findings | undefined> {
  return ifWithFrames(await _run_native_crash_shim_probe(path, project.folder, args, env, cwd));
}

async function askSystem({ path, since }: Probe): Promise<Findings | undefined> {
  if (process.platform !== 'darwin') return undefined;
  return ifWithFrames(await _read_recent_macos_ips_crash_report(path, since));
}

function ifWithFrames({ frames, signal_reason, raw_output }: CrashReportSummary): Findings | undefined {
  // A report without frames counts as nothing found, so that its reason is not taken over and the
  // chain goes on.
  return frames?.length ? { frames, reason: signal_reason ?? undefined, output: raw_output } : undefined;
}

const C_PLUS_PLUS = { entry: 'src/main.cpp', compiler: 'c++', standard: '-std=c++17' };
const REBUILDS = new Map([
  ['c', { entry: 'src/main.c', compiler: 'cc', standard: '-std=gnu11' }],
  ['cpp', C_PLUS_PLUS],
  ['c++', C_PLUS_PLUS],
]);
/**
 * Without optimisation and with frame pointers kept, the frames stay close to the source.
 */
const SANITIZED = ['-g', '-O0', '-fno-omit-frame-pointer', '-fsanitize=address,undefined'];
/**
 * With symbolize=0 the frames name a module and an offset, which withSymbol can resolve
 * afterwards. Leaks are left out because they would be reported for programs that did not crash.
 */
const SANITIZER_OPTIONS = {
  ASAN_OPTIONS: 'symbolize=0:abort_on_error=0:detect_leaks=0',
  UBSAN_OPTIONS: 'symbolize=0',
};

/** Builds the entry file again with the sanitizers, and runs that. */
async function askSanitizer({ project, lang, args, env, cwd }: Probe): Promise<Findings | undefined> {
  const rebuild = REBUILDS.get(lang);
  // The entry file is looked for in the folder where the program runs, and is compiled alone.
  if (!rebuild || !isFile(join(cwd, rebuild.entry)) || !whichSync(rebuild.compiler)) return undefined;
  const { compiler, standard, entry } = rebuild;
  const program = join(await _ensure_debug_runtime_dir(project.folder), 'diag-asan-probe');
  try {
    const built = await runCommand([compiler, standard, ...SANITIZED, entry, '-o', program, '-lm'], {
      cwd,
      env,
      timeout: 15,
    });
    // A program that needs further source files or libraries fails to link here, which counts as
    // no finding.
    if (built.rc !== 0) return undefined;
    // The sanitizer options are spread last and so replace any that the environment already has.
    const options = { cwd, env: { ...env, ...SANITIZER_OPTIONS }, timeout: 6, leavesNothing: true };
    const { stdout, stderr } = await runCommand([program, ...args], options);
    const found = readSanitizer(`${stderr}\n${stdout}`.trim());
    const frames: string[] = [];
    for (const frame of found.frames) frames.push(await withSymbol(frame, program));
    return { ...found, frames };
  } finally {
    // Runs after a failed build or run too. The .dSYM beside the program is a folder on macOS,
    // hence recursive; force accepts that either may not exist.
    await Promise.allSettled(
      [program, `${program}.dSYM`].map((path) => rm(path, { recursive: true, force: true })),
    );
  }
}

const MAC_LOAD_ADDRESS = 0x100000000;

async function withSymbol(frame: string, program: string): Promise<string> {
  const offset = /\+(0x[0-9a-f]+)\)/i.exec(frame)?.[1];
  // Frames from other modules stay as they are, since the load address below applies to the
  // program itself.
  if (process.platform !== 'darwin' || !offset || !frame.includes(basename(program))) return frame;
  // An offset of 0x3f20 gives 0x100000000 and 0x100003f20: first the load address for -l, then the
  // address to look up.
  const addresses = [MAC_LOAD_ADDRESS, MAC_LOAD_ADDRESS + Number(offset)].map((at) => `0x${at.toString(16)}`);
  const symbol = await lookUpSymbol(['atos', '-o', program, '-l', ...addresses]);
  return symbol ? `${frame} -> ${symbol}` : frame;
}
