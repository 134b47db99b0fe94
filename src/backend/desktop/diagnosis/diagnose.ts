/*
 * Runs one program of a project under a time limit and turns what happened into an answer and a
 * failure record. The request is first narrowed to a target, a path and arguments; findProgram may
 * build the program on the way. The run then goes through findCrash, and report decides from
 * signal and exit code whether it was a crash. An artifact that is never run itself is judged by
 * its build command instead. Refusals along the way become the answer.
 */
import type { CrashReport, DiagnosisAnswer } from '../../../shared/answers/desktop';
import { _strip_ansi_and_redact, lastCharacters, SHOWN_OF_ENDLESS } from '../../debug/cleanOutput';
import type { DebugFacts } from '../../debug/context/record';
import { firstText } from '../../debug/runtime/projectFacts';
import { debugRuntime } from '../../host/debugRuntime';
import { printingLines } from '../../host/printedLines';
import { describeFileFormat, formatOfFile, isForThisMachine } from '../../process/fileFormat';
import { splitShellWords } from '../../process/quoting';
import { answerRefusals, refuse } from '../../refusal';
import {
  type Finished,
  isNeverRun,
  projectEnvironment,
  runProgram,
  runShellCapture,
} from '../deploy/hostCommands';
import { type Neighbours, noteFailure, type Project } from '../deploy/project';
import {
  argumentsOf,
  desktopTypeOf,
  discoveredTargets,
  manifestTargets,
  stackOf,
  workFolderOf,
} from '../deploy/targets';
import { findCrash, type Probe } from './crashChain';
import { about, findProgram, isNamedBy, type Subject } from './findProgram';
import type { Findings } from './toolOutput';

/** The answer when the program has run. */
export type DesktopDiagnoseResult = DiagnosisAnswer & CrashReport;

/**
 * Takes the place of the program's stderr after a timeout; the 8 repeats the limit in runDirectly
 * and must change with it.
 */
const HANGS = 'Process timed out after 8s (possible hang or infinite loop; or normal GUI loop).';

/** Runs one program of a project once, and tells how and where it has crashed. */
export function _diagnose_desktop_app(
  project: Project,
  spec: string,
  argsText: string,
  neighbours: Neighbours,
): Promise<DiagnosisAnswer> {
  return answerRefusals(async () => {
    const declared = manifestTargets(project);
    // Inspection is the fallback for a manifest that declares no targets.
    const targets = declared.length > 0 ? declared : await discoveredTargets(project, neighbours);
    // A spec that names no target still gets the first one, whose build command, arguments and
    // stack then apply. Without any targets this is undefined.
    const target = targets.find((each) => isNamedBy(spec, each)) ?? targets[0];
    const subject = {
      project,
      target,
      lang: await stackOf(project, target),
      env: await projectEnvironment(),
    };

    const path = await findProgram(subject, spec);
    // Arguments in the request replace the target's own altogether; they are not added to them.
    const args = argsText ? splitShellWords(argsText) : argumentsOf(target);
    // The raw text is tested besides the words, because a line break between two words could
    // disappear in the split.
    if ([argsText, ...args].some((text) => /[\0\r\n]/.test(text))) {
      refuse('Diagnostic arguments contain unsafe control characters.', about(path));
    }
    // The program runs in the project's folder, even where its target is built in a folder below
    // it.
    const probe = {
      ...subject,
      path,
      args,
      cwd: project.folder,
      format: await describeFileFormat(path),
      since: Date.now() / 1000,
    };
    const run = isNeverRun(path) ? await buildAgain(subject) : await runDirectly(probe);
    if (!run.notStarted) return report(probe, run);
    // Recorded with crashed: false, since a program that could not start has not crashed. This has
    // to come before refuse, which ends the request.
    await noteFailure(project, { ...runFacts(probe, run), crashed: false, error: run.stderr });
    return refuse(run.stderr, about(path));
  });
}

/** What is no program of its own can only fail in its build. */
async function buildAgain({ project, target, env }: Subject): Promise<Finished> {
  const command = firstText('build_cmd', target);
  // Without a build command there is nothing that could fail, so the result is a success with no
  // output.
  if (!command) return { rc: 0, stdout: '', stderr: '' };
  const cwd = workFolderOf(project, target);
  return runShellCapture(command, { cwd, env, timeout: 15, leavesNothing: true });
}

export async function runDirectly({ path, args, env, lang, cwd }: Probe): Promise<Finished> {
  const header = await formatOfFile(path);
  // The system would hand it to a shell, which would read it as a script.
  if (header.startsWith('ELF') && !isForThisMachine(header)) {
    const stderr = `${path} cannot be started on this computer: it is built for another machine (${header}).`;
    // notStarted makes the diagnosis refuse with this text instead of looking for a crash.
    return { rc: 1, stdout: '', stderr, notStarted: true };
  }
  const options = { cwd, env: await printingLines(env, lang, path), timeout: 8, leavesNothing: true };
  const run = await runProgram([path, ...args], options);
  // The reason must not be lost before so much text.
  if (run.saidTooMuch) return { ...run, stdout: lastCharacters(run.stdout, SHOWN_OF_ENDLESS) };
  // What the program wrote to stdout before the timeout is kept.
  return run.timedOut ? { ...run, stderr: HANGS } : run;
}

async function report(probe: Probe, run: Finished): Promise<DesktopDiagnoseResult> {
  const { rc, stdout, stderr } = run;
  // In a debugger it would write as much again.
  const found: Findings = run.saidTooMuch ? { frames: [] } : await findCrash(probe, run);
  const { signal, reason, frames, output } = found;
  const log = await debugRuntime.appLogTail(probe.project.folder);
  const summary = [stderr, stdout, log].filter(Boolean).join('\n');
  // A signal counts even with exit code 0: a Rust thread may panic while the main thread ends
  // well. A nonzero code alone does not count after a timeout or endless output, because the run
  // was cut short.
  const crashed = signal !== undefined || (rc !== 0 && !run.timedOut && !run.saidTooMuch);
  // An exit with 3 and no signal is named EXIT_3.
  const name = signal ?? `EXIT_${rc}`;
  if (crashed) {
    const why = reason ?? `Process exited with status ${rc}`;
    // Written before the answer is returned, so the project's agents find the record once the
    // caller has the result.
    await noteFailure(probe.project, {
      ...runFacts(probe, run),
      crashed,
      signal: name,
      signal_reason: why,
      error: stderr || why,
      app_log_tail: log,
      stack_frames: frames,
      debugger_output: output || summary,
    });
  }
  // Heads the log in dmesg_tail, which therefore has content even when the log is empty.
  const host = `[Host OS: ${process.platform} · Artifact: ${probe.format}]`;
  return {
    ok: true,
    ...about(probe.path),
    is_desktop: true,
    exit_code: rc,
    crashed,
    signal: crashed ? name : null,
    signal_reason: reason ?? (crashed ? `Process exited with code ${rc}` : null),
    stack_frames: frames.map((frame) => _strip_ansi_and_redact(frame)),
    gdb_output: _strip_ansi_and_redact(output || summary),
    strace_tail: _strip_ansi_and_redact(summary),
    dmesg_tail: _strip_ansi_and_redact(`${host}\n${log}`.trim()),
  };
}

/**
 * The facts that both records share. Callers spread them first and then add or replace fields such
 * as error and crashed.
 */
function runFacts({ project, lang, path, args }: Probe, { rc, stdout, stderr }: Finished): DebugFacts {
  return {
    source: 'diagnose',
    stage: 'runtime_diagnose',
    project_type: desktopTypeOf(project),
    lang,
    command: [path, ...args].join(' ').trim(),
    target_bin_path: path,
    exit_code: rc,
    stdout,
    stderr,
  };
}
