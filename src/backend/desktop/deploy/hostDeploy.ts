/*
 * Builds a project's desktop targets one after another, checks that each has its artifact and lets
 * `proveArtifact` judge it. `deployTarget` returns a receipt for the answer together with details
 * meant for the debug context; a failed stage ends the work on that target only. When all are
 * through, the first failure is recorded, or the old record is forgotten if none failed. The
 * answer's `ok` and `error` come from that same first failure.
 */
import { stat } from 'node:fs/promises';
import { sha256_file } from '../../../node/digest';
import { BUILD_TIMEOUT } from '../../../node/process/runCommand';
import type { DeployReceipt, DeployResult } from '../../../shared/answers/desktop';
import { uiText } from '../../../shared/language/authoredText';
import { _strip_ansi_and_redact } from '../../debug/cleanOutput';
import type { DebugFacts } from '../../debug/context/record';
import { _describe_exit_signal } from '../../debug/exitCodes';
import { firstText } from '../../debug/runtime/projectFacts';
import { withCapturableWindow } from '../../host/capturableWindows';
import { withProjectPython } from '../../host/commands/windowsPython';
import { printingLines } from '../../host/printedLines';
import { isGuessedArtifact } from '../../host/targets/artifact';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import { withPythonEnvironment } from '../../process/pythonEnvironment';
import { isSafeTargetIdToken } from '../../process/safeValues';
import type { TargetRecord } from '../../projectModel/manifest/targetRecord';
import { _normalize_exec_mode } from '../../projectModel/rules/execModes';
import { _detect_project_lang } from '../../projectModel/stacks/stackGuess';
import type { Failure } from '../../refusal';
import {
  buildError,
  type Finished,
  projectEnvironment,
  runShellCapture,
  THIS_COMPUTER,
} from './hostCommands';
import { type BuiltProgram, proveArtifact } from './hostRun';
import { forgetFailure, type Neighbours, noteFailure, type Project } from './project';
import { argumentsOf, desktopTypeOf, type TargetChoice, targetsToDeploy, workFolderOf } from './targets';

export interface DesktopDeployResult extends DeployResult<DesktopDeployItem> {
  is_desktop: true;
  /** That of the first target that has failed. */
  error: string;
}

export interface DesktopDeployItem
  extends DeployReceipt<'build' | 'artifact_check' | 'runtime' | 'verified'> {
  signal?: string | null;
}

interface Deployed {
  receipt: DesktopDeployItem;
  /** What the debug context says of a failure, beyond the receipt. */
  details: DebugFacts;
  /**
   * Comes from the outcome of the proof. One such target is enough to keep the live app's log when
   * the failure is forgotten.
   */
  isLive?: true;
}

/** Builds every target and proves it on this computer. A target that fails does not stop the next. */
export async function _deploy_desktop_project(
  project: Project,
  choice: TargetChoice,
  neighbours: Neighbours,
): Promise<DesktopDeployResult | Failure> {
  const targets = await targetsToDeploy(project, choice, neighbours);
  // Without this check an empty list would hold no failure and so count as a passed deploy.
  if (targets.length === 0) {
    return {
      ok: false,
      error: uiText('No runnable Desktop applications found in {p0}', { p0: project.folder }),
    };
  }
  const all: Deployed[] = [];
  // Each target is awaited before the next, so builds do not overlap and the results keep the
  // order of the targets, which decides what the first failure is.
  for (const target of targets) all.push(await deployTarget(project, target, neighbours, choice.mode));

  const failed = all.find(({ receipt }) => !receipt.ok);
  if (failed) await noteFirstFailure(project, failed);
  else await forgetFailure(project, { reason: PASSED, keep_live_app_log: all.some(({ isLive }) => isLive) });
  return {
    ok: !failed,
    ssh_target: THIS_COMPUTER,
    is_desktop: true,
    application_count: all.length,
    results: all.map(({ receipt }) => receipt),
    error: failed?.receipt.error ?? '',
  };
}

const PASSED = 'verified_deploy_pass';
const BUILT = { stage: 'verified', exit_code: 0, oracle_detail: 'Build finished.' } as const;
/**
 * Stands in for a target without a build command: its `rc` of 0 passes the build check, and its
 * texts are empty.
 */
const NO_BUILD: Finished = { rc: 0, stdout: '', stderr: '' };

async function deployTarget(
  project: Project,
  target: TargetRecord,
  { makeRoomForBuild }: Neighbours,
  wantedMode?: string,
): Promise<Deployed> {
  const id = firstText('id', target) ?? 'desktop-app';
  const lang = firstText('lang', target) ?? (await _detect_project_lang(project.folder));
  // The request's mode goes before the manifest's; the general rule decides only when neither
  // gives one.
  const mode =
    wantedMode ?? firstText('mode', target) ?? _normalize_exec_mode('', true, lang, desktopTypeOf(project));
  const cwd = workFolderOf(project, target);
  const place = { folder: cwd, project: project.folder };
  const command = withProjectPython(firstText('build_cmd', target) ?? '', place);
  // The environment is made for the command as `withProjectPython` returned it, so that call has
  // to come first.
  const env = withPythonEnvironment(await projectEnvironment(), { ...place, command });

  // Awaited before the clock starts, so this time is not counted in `build_ms`.
  if (command) await makeRoomForBuild(project.folder, id, lang);
  const start = Date.now();
  const build = command ? await runShellCapture(command, { cwd, env, timeout: BUILD_TIMEOUT }) : NO_BUILD;
  const build_ms = Date.now() - start;
  const { stdout, stderr } = build;
  // Every early stop carries the build's output, so a missing artifact can still be traced to what
  // the build printed.
  const stopAt = (stage: DesktopDeployItem['stage'], exit_code: number, error: string, path?: string) => ({
    receipt: { id, lang, mode, ok: false, stage, exit_code, stdout, stderr, error },
    details: { command, target_bin_path: path },
  });
  // A build ended by a signal has a negative `rc`, so the test must be for anything but 0.
  if (build.rc !== 0) return stopAt('build', build.rc, buildError(build));

  // A target `app` that promises nothing is expected at `target/app` within its work folder.
  const promised = firstText('host_artifact', target) ?? `target/${id}`;
  const path = artifactPath(cwd, promised);
  if (!path) {
    return stopAt(
      'artifact_check',
      1,
      `Unsafe host_artifact '${promised}' escapes target directory or crosses symlink.`,
    );
  }
  const isMade = isFile(path);
  // A missing file is forgiven only if a command has run and the artifact's place was a guess.
  // Without a command nothing could have been built elsewhere.
  if (!isMade && !(command && isGuessedArtifact({ ...target, lang }, cwd)))
    return stopAt('artifact_check', 1, `Expected Desktop artifact not found at ${path}`, path);

  const program = {
    folder: project.folder,
    id,
    mode,
    path,
    args: argumentsOf(target),
    env: await printingLines(await withCapturableWindow(env, lang, place), lang, path),
  };
  // Where a guessed place stayed empty there is nothing to run, so the finished build is the whole
  // proof.
  const deployed = isMade
    ? await judge(program, { lang, build, build_ms })
    : { receipt: { id, lang, mode, ok: true, ...BUILT, build_ms, stdout, stderr }, details: {} };
  // Done for each target as it passes, so a later target's failure does not hold it back. An id
  // that is no safe token is not handed on.
  if (deployed.receipt.ok && isSafeTargetIdToken(id)) {
    await forgetFailure(project, { reason: PASSED, target_id: id, keep_live_app_log: true });
  }
  return deployed;
}

function artifactPath(folder: string, promised: string): string | undefined {
  const path = resolveContainedPath(folder, promised);
  // On Windows a build for `target/app` may leave `target/app.exe`. The exact name wins if it
  // exists, and the longer one is checked for containment as well. If neither is a file, the plain
  // path goes back, so the error names what was promised.
  if (process.platform !== 'win32' || !path || isFile(path)) return path;
  const program = resolveContainedPath(folder, `${promised}.exe`);
  return program && isFile(program) ? program : path;
}

async function judge(
  program: BuiltProgram,
  { lang, build, build_ms }: { lang: string; build: Finished; build_ms: number },
): Promise<Deployed> {
  const { id, mode, path, args } = program;
  // Digest and size are taken before the program runs, so they describe the file as the build left
  // it.
  const [sha256, { size }] = await Promise.all([sha256_file(path), stat(path)]);
  const start = Date.now();
  const outcome = await proveArtifact(program);
  // The build's output fills in only where the proof returns undefined; an empty text from the
  // program stays empty.
  const { exit_code, oracle_detail, isLive, stdout = build.stdout, stderr = build.stderr } = outcome;
  const ok = exit_code === 0;
  const signal = _describe_exit_signal(exit_code);
  // The artifact is proved at the path where it was built and not copied, so one digest fills both
  // fields.
  const receipt: DesktopDeployItem = {
    id,
    lang,
    mode,
    ok,
    stage: ok ? 'verified' : 'runtime',
    rolled_back: false,
    target_bin_path: path,
    host_sha256: sha256,
    target_sha256: sha256,
    sha256_matched: true,
    size_bytes: size,
    build_ms,
    deploy_ms: Date.now() - start,
    exit_code,
    signal: signal ?? null,
    oracle_detail,
    stdout: _strip_ansi_and_redact(stdout),
    stderr: _strip_ansi_and_redact(stderr),
    error: ok ? '' : runError(stderr, oracle_detail, signal),
  };
  const command = [path, ...args].join(' ').trim();
  // A named signal is what marks a crash: -11 gives SIGSEGV and so `crashed: true`.
  return { receipt, details: { command, target_bin_path: path, crashed: Boolean(signal), signal }, isLive };
}

/** A program's last words seldom say that a signal ended it. */
function runError(stderr: string, verdict: string, signal: string | undefined): string {
  // After a signal the verdict is put above the error output, unless that already contains it.
  // Otherwise the output stands alone, and the verdict serves when nothing was printed.
  const said = _strip_ansi_and_redact(stderr, 4096);
  return signal && !said.includes(verdict) ? `${verdict}\n${said}`.trim() : said || verdict;
}

/**
 * Later failures appear only in their receipts. The details are spread last, so they would win
 * over a field of the same name.
 */
function noteFirstFailure(project: Project, { receipt, details }: Deployed): Promise<void> {
  const { stage, lang, exit_code, error, stdout, stderr } = receipt;
  return noteFailure(project, {
    source: 'app_deploy',
    project_id: firstText('project_id', project.manifest),
    project_type: desktopTypeOf(project),
    ...{ stage, lang, exit_code, error, stdout, stderr },
    ...details,
  });
}
