import type { CrashReport } from '../../../shared/answers/desktop';
import { shellSingleQuote } from '../../process/quoting';
import { commandLine, MARK_FUNCTIONS, MARKED, PROCESS_FUNCTIONS } from './running/processScripts';

const MISSING_PROGRAM = 'MISSING_BINARY:';
const MISSING_DEBUGGER = 'MISSING_DEBUGGER';
const DEBUGGER = '=== GDB_BATCH_START ===';
const TRACER = '=== STRACE_SUMMARY_START ===';
const KERNEL_LOG = '=== DMESG_TAIL_START ===';

/**
 * Runs a program under the debugger and under the tracer, and shows the end of the kernel's log. What the program has
 * started outlives both tools and would hold their outputs open, so it is ended after each.
 */
export function diagnosisScript(path: string, args: readonly string[]): string {
  const program = shellSingleQuote(path);
  // The debugger hands what follows "run" to a shell.
  const run = `run ${commandLine(args)}`.trim();
  const orders = ['set pagination off', run, 'bt full', 'info registers pc sp lr', 'quit'];
  const traced = 'trace=openat,connect,bind,write,exit_group';
  return `export PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin
${PROCESS_FUNCTIONS}${MARK_FUNCTIONS}
mark=:diagnosis
end_copies() { signal=TERM; allow 10; end_marked || { signal=KILL; allow 10; end_marked; }; }
[ -f ${program} ] || { echo ${MISSING_PROGRAM}${program}; exit 2; }
command -v gdb >/dev/null || echo ${MISSING_DEBUGGER}
echo '${DEBUGGER}'
${MARKED} timeout 8 gdb -batch ${commandLine(orders.flatMap((order) => ['-ex', order]))} -- ${program} 2>&1
end_copies
echo '${TRACER}'
{ ${MARKED} timeout 5 strace -f -s 96 -e ${traced} -- ${commandLine([path, ...args])}; end_copies; } 2>&1 | tail -n 25
echo '${KERNEL_LOG}'
dmesg 2>/dev/null | tail -n 15`;
}

/** How far the script has come, and what it has found. */
export function readDiagnosis(output: string) {
  // What the program itself prints comes after the first marker.
  const [checks = '', sections] = output.split(DEBUGGER);
  const [debugging, rest] = cutAt(sections ?? '', TRACER);
  const [tracing, kernelLog = ''] = cutAt(rest ?? '', KERNEL_LOG);
  const signalLine = /(?:Program|Thread [\d.]+(?: ".*")?) received signal (SIG[A-Z0-9]+),[ \t]*(.*)/;
  const [, signal = null, signal_reason = null] = signalLine.exec(debugging) ?? [];
  const report: CrashReport = {
    crashed: signal !== null,
    signal,
    signal_reason,
    stack_frames: debugging
      .split('\n')
      .map((line) => line.trim())
      .filter((line) => line.startsWith('#')),
    gdb_output: debugging.trim(),
    strace_tail: tracing.trim(),
    dmesg_tail: kernelLog.trim(),
  };
  return {
    lacksProgram: checks.includes(MISSING_PROGRAM),
    lacksDebugger: checks.includes(MISSING_DEBUGGER),
    hasBegun: sections !== undefined,
    /** Without this, "no crash" would be a guess. */
    isConclusive: rest !== undefined || report.crashed,
    report,
  };
}

function cutAt(text: string, marker: string): [before: string, after?: string] {
  const at = text.indexOf(marker);
  return at < 0 ? [text] : [text.slice(0, at), text.slice(at + marker.length)];
}
