/*
 * Takes one request through a whole build: find the project, renew its harness, end the running
 * program, build, then choose an ending. A failed build is recorded for debugging, a build whose
 * file could only be guessed is merely reported, a product that is done once verified is answered
 * at once, and the rest goes on to the desktop or board finish. The helpers hand along the same
 * job, target and build, which become a Product as soon as the file is known to exist. Apart from
 * finding the job, all of it happens inside inProjectFolder.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { COMMAND_CODES } from '../../../node/process/commandResult';
import { trimmed } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import type { JsonObject } from '../../../shared/settings/records';
import { buildTurn } from '../../board/apps/buildCommand';
import type { BoardDeploy, BoardProbes } from '../../board/boardLink';
import { reasonIn } from '../../debug/failureReason';
import { withProjectPython } from '../../host/commands/windowsPython';
import type { DebugRuntime } from '../../host/debugRuntime';
import { isFile } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { _normalize_exec_mode } from '../../projectModel/rules/execModes';
import { DESKTOP_ABIS } from '../../projectModel/rules/projectTypes';
import { BACKEND_STACK_LANGS, BSP_STACK_LANGS, isOnlyVerified } from '../../projectModel/rules/stacks';
import { refuse } from '../../refusal';
import { harnessOptions } from '../operations/harnessOptions';
import { findProject, inProjectFolder } from '../projectFolders';
import type { ProjectServices } from '../projectServices';
import { load_studio_state } from '../projectStore';
import { finishBoardBuild } from './boardOutcome';
import { type BuildJob, findBuildJob, findManifestTarget, type ManifestTarget } from './buildJob';
import { type BuildResult, buildByManifest, buildForBoard } from './buildSteps';
import { builtToStart, finishDesktopBuild } from './desktopOutcome';
import { describeProduct, failureOf, type Product, productFacts } from './product';

export interface BuildServices extends ProjectServices {
  debug: DebugRuntime;
  board: BoardProbes & BoardDeploy;
  /** The folder is a real path. */
  makeRoomForBuild(folder: string, targetId: string, lang: string): Promise<void>;
}

/** Builds a project and, unless told not to, runs what came out: here, or on the board that is connected. */
export async function build_and_deploy_studio_project(body: JsonObject, services: BuildServices) {
  // A stack named in the request is stored during this call, so the harness and the build below
  // already work with the new one.
  const job = await findBuildJob(body);
  return inProjectFolder(job.project, services.folders, async () => {
    if (!job.builtin) await renewHarness(job, services);
    // Starts after the harness is renewed, so build_ms leaves that out but includes ending the old
    // program and making room.
    const started = Date.now();
    // buildGo and buildWithZig name their output files directly in this folder, so it is made
    // before either runs.
    await mkdir(join(job.folder, 'target'), { recursive: true });
    // target_id goes before app_id; with neither, findManifestTarget takes the first target.
    const target = findManifestTarget(job, trimmed(body.target_id) || trimmed(body.app_id));
    // A missing target passes, since runBuild can fall back to the stack's own build. A target
    // without a command is turned away here, before a running program is ended.
    if (target && !target.buildCommand)
      refuse(
        uiText('Configure build_cmd and host_artifact in ipc-deploy.json for the custom tech stack first.'),
      );

    // Only a missing deploy means yes by default: null, false and 0 mean no.
    const mayRun = body.deploy === undefined || Boolean(body.deploy);
    // The new program takes its place: its port, its log and often its file.
    if (mayRun) await services.debug.endProgram(job.folder);
    // Not tied to mayRun, because a build alone writes files too. Without a target id the step is
    // left out.
    if (target?.id) await services.makeRoomForBuild(resolveRealPath(job.folder), target.id, job.lang);
    const build = await buildTurn(job.folder, () => runBuild(job, target));
    const isMade = isFile(build.artifact);
    // Exit code 0 alone is not enough. With rc 0 and no file, a target whose artifact is a guess
    // goes on to answerBuilt, any other one fails. A non-zero rc fails even if a file from an
    // earlier build still lies there.
    if (build.rc !== 0 || !(isMade || target?.isGuess))
      return answerFailure({ job, target, build }, services);
    if (!isMade) return answerBuilt({ job, target, build }, mayRun, services);
    const mode = _normalize_exec_mode(
      target?.mode || job.project.exec_mode || '',
      job.desktop,
      job.lang,
      job.project.project_type ?? '',
    );
    // The file has to exist by now, because its size and hash are read from it.
    const product = await describeProduct({ job, target, mode, build, buildMs: Date.now() - started });
    // On the desktop the stack alone decides whether verifying is the end; for a board the file
    // name counts too.
    const isDone = job.desktop ? BSP_STACK_LANGS.has(job.lang) : isOnlyVerified(job.lang, product.name);
    if (isDone) return answerVerified(product, services);
    // Nobody could end the program of a project that was taken off the list meanwhile.
    if (mayRun) findProject(await load_studio_state(), job.project.id);
    return job.desktop
      ? finishDesktopBuild(product, mayRun, services)
      : finishBoardBuild(product, mayRun, services);
  });
}

/**
 * A desktop project whose abi is missing or not in DESKTOP_ABIS gets its harness as host-native.
 * Only a copy of the options is changed, so the project keeps its own value.
 */
async function renewHarness({ project, folder, desktop }: BuildJob, { model }: BuildServices) {
  const options = harnessOptions(project);
  const isForeignAbi = desktop && !DESKTOP_ABIS.has(options.abi ?? '');
  await model.inject(folder, isForeignAbi ? { ...options, abi: 'host-native' } : options);
}

/** Board projects that were created here, in a stack of their own, build without their manifest. */
function runBuild(job: BuildJob, target: ManifestTarget | undefined): Promise<BuildResult> {
  const { project, folder, lang, imported, desktop } = job;
  const hasStackConfig = Object.keys(project.stack_config ?? {}).length > 0;
  // One of these signs is enough. A board project made here without stack_config, in a stack of
  // neither set, shows none, so its manifest command is passed over even when a target was found.
  const followsManifest =
    hasStackConfig || imported || desktop || BSP_STACK_LANGS.has(lang) || BACKEND_STACK_LANGS.has(lang);
  // A desktop project never turns off here: findManifestTarget has already refused if there was no
  // target.
  if (!target || !followsManifest) return buildForBoard(folder, lang);
  const place = { folder: join(folder, target.cwd), project: folder };
  const command = withProjectPython(target.buildCommand, place);
  // Without host_artifact the file is expected under the project's id: 'demo' gives target/demo,
  // which buildByManifest resolves from the target's working folder.
  return buildByManifest({ ...place, command }, target.hostArtifact || `target/${project.id}`);
}

async function answerFailure(
  { job, target, build }: Pick<Product, 'job' | 'target' | 'build'>,
  { debug }: BuildServices,
) {
  const { rc, stdout, stderr, command } = build;
  // What a good build prints does not tell why there is no artifact.
  const reason = rc === 0 ? '' : reasonIn(build);
  // With rc 0 the reason is empty, so this text names the missing artifact and ends in "(exit 0)".
  const failure = reason || `Build failed or expected artifact '${build.artifact}' not found (exit ${rc})`;
  const error =
    rc === COMMAND_CODES.timedOut
      ? uiText(
          '{error}. Where `build_cmd` in ipc-deploy.json starts the program, let it only check or compile it.',
          { error: failure },
        )
      : failure;
  // The record turns rc 0 into 1, so that a missing artifact counts as a failure there; the answer
  // below keeps the real code.
  await debug.writeFailure(
    job.folder,
    failureOf(
      { job, target },
      { stage: 'build', command, exit_code: rc || 1, error: String(error), stdout, stderr },
    ),
  );
  return {
    ok: false,
    stage: 'build',
    exit_code: rc,
    stdout,
    stderr,
    error,
    lang: job.lang,
    build_command: command,
  };
}

/** Nothing is known of what was made but that its tool was content. */
async function answerBuilt(
  { job, target, build }: Pick<Product, 'job' | 'target' | 'build'>,
  mayRun: boolean,
  { debug, payload }: BuildServices,
) {
  await debug.clean(job.folder, { reason: 'verified_desktop_pass', target_id: target?.id });
  const { stdout, stderr, command } = build;
  const note = mayRun ? builtToStart(job.project.name) : undefined;
  // The 0 is no guess: the caller comes here only after rc 0.
  const result = { ok: true, built: true, deployed: false, exit_code: 0, stdout, stderr, note };
  return {
    ...(await payload.get_enriched_projects_payload(payload.offlineBoard())),
    build_deploy: { ...result, project_id: job.project.id, lang: job.lang, build_command: command },
  };
}

/**
 * Ends a build whose product is not run from here. The path in the answer is the manifest's board
 * path if it has one, else the built file, and the note shows the first 12 characters of the hash.
 */
async function answerVerified(product: Product, { debug, payload }: BuildServices) {
  const { job, target, sha256, name } = product;
  await debug.clean(job.folder, { reason: 'verified_build_pass', target_id: target?.id });
  const result = {
    ...productFacts(product),
    ok: true,
    deployed: false,
    bsp_artifact_verified: BSP_STACK_LANGS.has(job.lang),
    project_type: job.project.project_type || 'bsp-driver-dts',
    target_path: target?.boardPath || product.path,
    target_sha256: sha256,
    sha256_verified: true,
    exit_code: 0,
    note: `Built & verified ${job.lang} artifact (${name}, SHA-256=${sha256.slice(0, 12)}).`,
  };
  return { ...(await payload.get_enriched_projects_payload()), build_deploy: result };
}
