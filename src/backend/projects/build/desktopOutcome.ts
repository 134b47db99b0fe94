/*
 * Turns a finished desktop build into the answer for the caller. The artifact is first sorted into
 * data or program, and a program of unknown format ends the work with a recorded failure.
 * Otherwise it is run if that is allowed and possible, the debug context is cleared or filled by
 * the outcome, and build facts, run and note are joined with the projects payload. A run that is
 * undefined means that nothing was started, and it counts as exit code 0.
 */
import { join } from 'node:path';
import { uiText } from '../../../shared/language/authoredText';
import { ONLY_CHECKS } from '../../host/commands/detectCommands';
import type { DebugRuntime } from '../../host/debugRuntime';
import { isForThisMachine } from '../../process/fileFormat';
import type { ProjectsPayload } from '../projectsPayload';
import { inBrackets, type RunResult, runDesktopProgram } from './desktopRun';
import { failureOf, type Product, productFacts } from './product';

/** Artifacts of desktop stacks that are no programs of their own. */
const DATA_EXTENSIONS = ['.html', '.json', '.js', '.mjs', '.cjs', '.py', '.rlib'];
/**
 * Looked for anywhere in the format's description, so 'PE32' also finds 'PE32+'.
 */
const PROGRAM_FORMATS = ['Mach-O 64-bit', 'PE32', 'MS Windows', 'ELF 64-bit'];

interface Needs {
  payload: ProjectsPayload;
  debug: DebugRuntime;
}

/** Checks what a desktop build made and runs it, if this computer can and may. */
export async function finishDesktopBuild(product: Product, mayRun: boolean, { payload, debug }: Needs) {
  const { job, build, name, path, format, mode } = product;
  // Decided by the extension alone: a file without one, as is usual for programs on Unix, counts
  // as a program and must pass the format test.
  const isProgram = !DATA_EXTENSIONS.includes(product.extension);
  if (isProgram && !isKnownProgram(product)) {
    const error = `Desktop build produced unexpected artifact format '${format}'.`;
    await debug.writeFailure(
      job.folder,
      failureOf(product, { stage: 'artifact_check', command: build.command, exit_code: 1, error }),
    );
    // This answer carries neither the projects payload nor a build_deploy part.
    return { ok: false, error, lang: job.lang, build_command: build.command, elf_file_info: format };
  }

  // Both halves matter: a script is never native, and a program for another machine passes the
  // format test but must not be started.
  const native = isProgram && isForThisMachine(format);
  const targetId = product.target?.id;
  const { folder, lang } = job;
  const workDir = join(folder, product.target?.cwd ?? '');
  const program = { folder, workDir, targetId, artifact: path, name, lang, mode, native };
  const run = mayRun ? await runDesktopProgram(program, debug) : undefined;
  const isShownElsewhere = mayRun && ['.html', '.json'].includes(product.extension);
  // Pages and JSON count as executed even when no process was started for them; launched_pid is
  // then null.
  const executed = run !== undefined || isShownElsewhere;
  const exitCode = run?.exit_code ?? 0;
  const signal = debug.exitSignal(exitCode);
  // Made in any case, but it enters the answer only when the exit code is not 0.
  const error = run?.stderr || `${name} exited with code ${exitCode}`;
  await noteRun(product, run, signal, debug);

  const result = {
    ...productFacts(product),
    stdout: run?.stdout || build.stdout,
    stderr: run ? run.stderr : build.stderr,
    ok: exitCode === 0,
    deployed: executed,
    desktop_executed: executed,
    deploy_ms: 0,
    target_path: path,
    target_sha256: product.sha256,
    sha256_verified: true,
    exit_code: exitCode,
    signal: signal ?? null,
    launched_pid: run?.launched_pid ?? null,
    note: noteOf(product, mayRun, run),
  };
  const answer = await payload.get_enriched_projects_payload(payload.offlineBoard());
  // The ok after the spread belongs to the run, so a failed run still brings the full payload,
  // with ok false and an error.
  return { ...answer, ok: exitCode === 0, ...(exitCode !== 0 && { error }), build_deploy: result };
}

function noteOf(
  { job, build, name, format, extension }: Product,
  mayRun: boolean,
  run: RunResult | undefined,
) {
  // The cases below are tried in order: it ran, it was not to run, it waits for "Start", or it is
  // for another computer.
  const artifact = `Desktop OS artifact (${name}, ${format})`;
  if (run) return `Built & executed Desktop OS target (${name}) on host.`;
  if (!mayRun) return `Built & verified ${artifact}.`;
  // '.py' gives true; '.rlib' is in the same list but gives false, since a Rust library cannot be
  // started.
  const isScript = extension !== '.rlib' && DATA_EXTENSIONS.includes(extension);
  // A check prints nothing. Behind it, the page was built that the program has become.
  const built = ONLY_CHECKS.test(build.command) && build.stdout ? job.project.name : artifact;
  return isScript || process.platform === 'win32'
    ? builtToStart(built)
    : uiText('Built {p0}. It was not run: it is no program for this computer.', { p0: artifact });
}

export const builtToStart = (what: string) =>
  uiText('Built {p0}. It was not run: "Start" in the run tab does that.', { p0: what });

/**
 * On Windows the .exe ending is enough, whatever the description says. Other files need one of the
 * markers.
 */
function isKnownProgram({ format, extension }: Product): boolean {
  if (process.platform === 'win32' && extension === '.exe') return true;
  return PROGRAM_FORMATS.some((marker) => format.includes(marker));
}

/** Coding agents find a failed run in the debug context; a good one clears what was there. */
async function noteRun(
  product: Product,
  run: RunResult | undefined,
  signal: string | undefined,
  debug: DebugRuntime,
): Promise<void> {
  const { job, target, name, path } = product;
  if (!run || run.exit_code === 0) {
    // A program that was launched is still writing its log, so the log is kept. Without a run, or
    // after one that ended, there is no pid and it is not.
    const keepAppLog = typeof run?.launched_pid === 'number';
    await debug.clean(job.folder, { reason: 'verified_desktop_pass', keepAppLog, target_id: target?.id });
    return;
  }
  const { exit_code, stdout, stderr } = run;
  // What the program wrote to stderr is the error. If it wrote nothing, a text such as "demo
  // exited with code 3" takes its place.
  await debug.writeFailure(
    job.folder,
    failureOf(product, {
      stage: 'runtime',
      command: path,
      target_bin_path: path,
      exit_code,
      signal,
      error: stderr || `${name} exited with code ${exit_code}${inBrackets(signal)}`,
      stdout,
      stderr,
    }),
  );
}
