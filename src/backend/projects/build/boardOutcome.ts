/*
 * Takes over after a build has made its product: checks the format, then brings the program onto a
 * connected board or reports it as only built. Services of a manifest target go through the
 * board's deployment, while other programs are uploaded and run once to see their exit code.
 * Either result ends up as `build_deploy` inside the projects payload; an architecture mismatch is
 * answered earlier, without that payload.
 */
import { readFile } from 'node:fs/promises';
import type { ConnectedBoard } from '../../../shared/projects/board';
import type { BoardDeploy, BoardProbes } from '../../board/boardLink';
import { usingBoard } from '../../board/link/boardOperation';
import type { DebugRuntime } from '../../host/debugRuntime';
import { isSafeRemoteAbsPath } from '../../process/safeValues';
import { refuse } from '../../refusal';
import type { ProjectsPayload } from '../projectsPayload';
import { runDirectlyOnBoard } from './boardRun';
import { failureOf, type Product, productFacts } from './product';

/**
 * Both markers must occur in the format text: "ELF 64-bit, ARM aarch64" passes, "ELF 32-bit, ARM"
 * does not.
 */
const BOARD_FORMAT = ['ELF 64-bit', 'ARM aarch64'];

interface Needs {
  payload: ProjectsPayload;
  debug: DebugRuntime;
  board: BoardProbes & BoardDeploy;
}

/** Checks that a build made a board program, and brings it onto the board that is connected. */
export async function finishBoardBuild(product: Product, mayRun: boolean, needs: Needs) {
  const { job, build, format, mode, target } = product;
  // A Rust library is an archive and no program, so it skips the format check and no board is
  // looked for.
  const isLibrary = product.extension === '.rlib';
  if (!isLibrary && !BOARD_FORMAT.every((marker) => format.includes(marker))) {
    return {
      ok: false,
      branch: '2C_ELF_ARCH_MISMATCH',
      error: `Architecture mismatch: build produced '${format}' instead of 'ELF 64-bit LSB ... ARM aarch64'. Check if your Makefile hardcodes host gcc/clang instead of $(CC).`,
      lang: job.lang,
      build_command: build.command,
      elf_file_info: format,
    };
  }
  // Stays undefined when the program may not run or is a library; the result is then the same as
  // with no board connected.
  const connection =
    mayRun && !isLibrary ? await needs.board.discover({ selfHealing: true, fast: false }) : undefined;
  // All three conditions are needed. A built-in project, or one without a manifest target, is run
  // directly even in service mode.
  const deploysService = mode === 'service' && target !== undefined && !job.builtin;
  const bringOnto = deploysService ? deployService : runDirectly;
  const result = connection?.connected
    ? await usingBoard(connection, () => bringOnto(product, connection, needs))
    : builtOnly(product, isLibrary);
  // The payload is asked for after the board work has ended, so it is not older than the result
  // beside it.
  return { ...(await needs.payload.get_enriched_projects_payload()), build_deploy: result };
}

/**
 * `ok` is true although nothing was deployed, since the build itself succeeded.
 */
function builtOnly(product: Product, isLibrary: boolean) {
  return {
    ...productFacts(product),
    ok: true,
    deployed: false,
    note: isLibrary
      ? 'Library crate cross-compiled on host (.rlib).'
      : 'Cross-compiled ARM64 binary on host; target board is currently offline.',
  };
}

async function deployService(product: Product, { ssh_target }: ConnectedBoard, { board }: Needs) {
  const { job, target } = product;
  const started = Date.now();
  const deploy = await board.deploy({
    project_dir: job.folder,
    app_id: target?.id,
    target_bin_path: target?.boardPath || undefined,
    mode: 'service',
  });
  // Only an answer with `results` lists applications. Without one, path and digest below fall back
  // to the target's and the product's own values, and `sha256_matched` follows `deploy.ok`.
  const application = 'results' in deploy ? deploy.deployed_applications[0] : undefined;
  const running = `Service deployed and running (PID ${application?.pid ?? 'active'})`;
  return {
    ...productFacts(product),
    ok: deploy.ok,
    deployed: deploy.ok,
    exec_mode: 'service',
    deploy_and_run_ms: Date.now() - started,
    target_path: application?.target_bin_path || target?.boardPath || `/usr/local/bin/${product.name}`,
    target_sha256: application?.target_sha256 || product.sha256,
    sha256_matched: application?.sha256_matched ?? deploy.ok,
    exit_code: deploy.ok ? 0 : 1,
    ssh_target,
    stdout: deploy.ok ? [running, ...(application?.notes ?? [])].join('\n') : '',
    stderr: deploy.ok ? '' : String(deploy.error ?? application?.error ?? application?.oracle_detail ?? ''),
    hardware_verification: { service_pid: application?.pid, oracle_passed: application?.ok },
  };
}

/**
 * Uploads and runs the program under the default time limit of `runDirectlyOnBoard`. The path is
 * settled before anything is read or sent, so a refused path leaves the board untouched.
 */
async function runDirectly(product: Product, { ssh_target }: ConnectedBoard, { debug }: Needs) {
  const { job, name, target } = product;
  const path = directPath(product);
  const started = Date.now();
  // `chosenBy` is set only when the manifest's own path is used; it makes the run check first
  // whether another project's program lies there.
  const run = await runDirectlyOnBoard(ssh_target, {
    content: await readFile(product.path),
    path,
    restoresLeds: name === 'am64x-device-service',
    chosenBy: path === target?.boardPath ? job.folder : undefined,
  });
  if (run.exit_code === 0) {
    await debug.clean(job.folder, { reason: 'verified_target_pass', target_id: target?.id });
  } else {
    // The error is the first text that is not empty: stderr, then stdout, then a sentence with the
    // exit code.
    await debug.writeFailure(
      job.folder,
      failureOf(product, {
        stage: 'target_runtime',
        command: run.command,
        target_bin_path: path,
        ssh_target,
        exit_code: run.exit_code,
        signal: debug.exitSignal(run.exit_code),
        error: run.stderr || run.stdout || `Target binary exited with code ${run.exit_code}`,
        stdout: run.stdout,
        stderr: run.stderr,
      }),
    );
  }
  // The command belongs in the failure record only and is taken out of what is spread into the
  // answer.
  const { command: _, ...outcome } = run;
  return {
    ...productFacts(product),
    ...outcome,
    ok: run.exit_code === 0,
    deployed: true,
    deploy_and_run_ms: Date.now() - started,
    target_path: path,
    // The upload is refused when the board's digest differs.
    target_sha256: product.sha256,
    sha256_matched: true,
    ssh_target,
  };
}

/** A manifest that came with an imported project may name any path; a relative one would be looked up on the board. */
function directPath({ job, target }: Product): string {
  // The manifest's path counts for imported projects only. Others get a path made from id and
  // language: project "app" in C ends in "app-c".
  const path = job.imported && target?.boardPath;
  if (!path) return `/tmp/brenvik/projects/${job.project.id}-${job.lang}`;
  return isSafeRemoteAbsPath(path)
    ? path.trim()
    : refuse(`Unsafe target_bin_path '${path}': must be an absolute path on the board without '..'.`);
}
