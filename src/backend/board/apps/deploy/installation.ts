import { isDeepStrictEqual } from 'node:util';
import { trimmed } from '../../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../../shared/settings/records';
import { shellSingleQuote } from '../../../process/quoting';
import { isSafeRemoteAbsPath, isSafeTargetIdToken } from '../../../process/safeValues';
import { declaredIds } from '../../../projectModel/manifest/readManifest';
import { type BoardRunner, failureText, runnerFor } from '../../link/boardShell';
import { hasDigest, uploadStaged } from '../../link/upload';
import { copyOnBoard, previousPath, stagingPath } from '../boardFiles';
import { reasonAgainst } from '../owner';
import { type Owner, ownerOf } from '../projectIdentity';
import { _save_target_registry, appOf, type BoardRegistry, dropEntries, entriesOf } from '../registry';
import { rivalUnitOf, stopBoardApp } from '../running/lifecycle';
import { transportOf } from '../running/observation';
import { STATE_FOLDER } from '../running/processScripts';
import { hasControlCharacters, rewriteUnit, UNSAFE_ARGUMENTS } from '../running/systemdUnit';
import { installConfigFiles } from './configFiles';
import { type DeployItem, failAt } from './deployResult';
import type { BuiltApplication } from './hostBuild';
import { type Trial, tryOneShot, tryService } from './oracle';
import { type Changes, rollBack } from './rollback';

/** What the applications of one deploy share. */
export interface Deployment {
  host: string;
  project: string;
  registry: BoardRegistry;
  /** Counts every program as failed after its run, to try the rollback. */
  mustFail: boolean;
}

/** What the registry knows of the application that a new one replaces. */
type Predecessor = ReturnType<typeof appOf> & {
  isService: boolean;
  unit: string;
  /** Those of the version that is kept beside it; an older build has noted none. */
  previousArgs: JsonValue;
};

/** The half of a deploy that happens on the board: either the new program works, or the old one is back. */
export async function installApplication(
  built: BuiltApplication,
  deployment: Deployment,
): Promise<DeployItem> {
  const run = runnerFor(deployment.host);
  const old = findPredecessor(built, deployment);
  const app = { ...(old?.unit ? asPromoted(built, old) : built), cwd: old?.cwd ?? '' };
  const owner = await ownerOf(deployment.project);
  const error = await reasonAgainst(app, owner, deployment.registry);
  if (error) failAt('validate', { error });
  const isDetached = old?.id === app.id && !old.unit;
  const rival = isDetached ? '' : await rivalUnitOf(app, run);
  if (rival) {
    const advice = 'Nothing was replaced. Give this target an id of its own.';
    failAt('validate', { error: `${rival} on the board runs another program. ${advice}` });
  }

  const started = Date.now();
  const sha256 = await upload(app, deployment.host);
  await stopPredecessor(app, old, run);
  // Only now: a service may save its settings when it ends.
  const { configs, overwritten, notes } = await installConfigFiles(app.configFiles, run);
  const changes: Changes = {
    binary: app.binary,
    program: 'staged',
    overwrittenConfigs: overwritten,
    unitRewritten: false,
    service: old?.isService ? old : undefined,
  };
  changes.program = await swap(changes, sha256, run);
  // A service whose entry was never written is known only by the program that it has left.
  if (!old && app.mode === 'service' && changes.program !== 'added') changes.service = app;
  changes.unitRewritten = Boolean(old?.unit) && !isDeepStrictEqual(old?.args, app.args);
  const trial = await tryOut(app, changes.unitRewritten, deployment.mustFail, run);

  const item = {
    id: app.id,
    lang: app.lang,
    mode: app.mode,
    target_bin_path: app.binary,
    host_sha256: sha256,
    target_sha256: sha256,
    sha256_matched: true,
    size_bytes: app.program.length,
    build_ms: app.buildMs,
    deploy_ms: Date.now() - started,
    configs,
    notes: [...app.notes, ...notes],
    ...trial,
  };
  if (!trial.ok) return { ...item, ...(await takeBack(app, trial, changes, run)) };
  const state = { pid: trial.pid, run_state: trial.pid ? 'running' : 'exited' } as const;
  const versions = { host_sha256: sha256, previous_args: argumentsBefore(app, old, changes.program) };
  if (!(await register(app, versions, old, owner, deployment))) {
    const error = 'Application execution was observed, but its registry update was not acknowledged.';
    failAt('registry_save', { ...state, transport_state: 'unknown', error });
  }
  return { ...item, ...state, rolled_back: false, transport_state: 'connected' };
}

function findPredecessor(app: BuiltApplication, { registry, project }: Deployment): Predecessor | undefined {
  const entries = entriesOf(registry);
  const entry =
    entries.find(({ id }) => id === app.id) ?? entries.find((other) => isFormerName(other, app, project));
  if (!entry || !isSafeRemoteAbsPath(entry.target_bin_path)) return undefined;
  return {
    ...appOf(entry),
    isService: entry.mode === 'service',
    unit: trimmed(entry.systemd_unit),
    previousArgs: entry.previous_args ?? null,
  };
}

/** Two targets may share a program, but one that the manifest names no more has become this one. */
function isFormerName(entry: JsonObject, app: BuiltApplication, project: string): boolean {
  const { id, binary } = appOf(entry);
  if (binary !== app.binary || !isSafeTargetIdToken(id) || entry.systemd_unit) return false;
  return !declaredIds(project).has(id);
}

/** systemd starts the program that the unit names, whatever the manifest says. */
function asPromoted(app: BuiltApplication, { binary, cwd }: Predecessor): BuiltApplication {
  if (hasControlCharacters([...app.args, cwd])) failAt('validate', { error: UNSAFE_ARGUMENTS });
  return { ...app, binary, mode: 'service' };
}

async function upload({ program, binary }: BuiltApplication, host: string): Promise<string> {
  const options = { executable: true, alsoFolders: [STATE_FOLDER] };
  const { ok, hostSha256, boardSha256, stderr } = await uploadStaged(
    host,
    program,
    stagingPath(binary),
    options,
  );
  if (ok) return hostSha256;
  const error = `Staging SHA-256 mismatch: host=${hostSha256}, target=${boardSha256}`;
  return failAt('staging_sha256', { error, stderr });
}

async function stopPredecessor(app: BuiltApplication, old: Predecessor | undefined, run: BoardRunner) {
  let stop = await stopBoardApp(old ?? app, run);
  // A deploy to a new path that was cut before its entry was written has left the program there running.
  const isRefused = stop.run_state === 'unknown' && stop.transport_state === 'connected';
  if (isRefused && old && old.binary !== app.binary) stop = await stopBoardApp(app, run);
  if (!stop.ok) failAt('stop_before_swap', stop);
}

/** The same version again stays where it is, and so does the one before it. */
async function swap(changes: Changes, sha256: string, run: BoardRunner): Promise<Changes['program']> {
  const { binary } = changes;
  const [file, staging] = [shellSingleQuote(binary), shellSingleQuote(stagingPath(binary))];
  // The digest is looked at again: a computer that has slept meanwhile has lost its turn.
  const script = `${hasDigest(staging, sha256)} || { echo 'The staged program has changed.' >&2; exit 1; }
if [ -x ${file} ] && ${hasDigest(file, sha256)}; then rm -f ${staging}; echo SAME; exit; fi
if [ -e ${file} ]; then ${copyOnBoard(binary, previousPath(binary))} || exit 1; kept=KEPT_PREV; fi
mv -f ${staging} ${file} && echo "$kept"`;
  const swapped = await run(script, 8);
  if (swapped.rc === 0) return OUTCOMES[swapped.stdout] ?? 'added';

  const error =
    swapped.stderr ||
    swapped.stdout ||
    'Artifact swap was not acknowledged; reconcile the board before retrying.';
  if (transportOf(swapped) === 'unknown')
    return failAt('artifact_swap', { transport_state: 'unknown', error });
  const { trouble, ...rollback } = await rollBack(changes, run);
  return failAt('artifact_swap', { ...rollback, error: `${error}${trouble}` });
}

const OUTCOMES: Record<string, Changes['program']> = { SAME: 'staged', KEPT_PREV: 'replaced' };

async function tryOut(
  app: BuiltApplication,
  needsUnit: boolean,
  mustFail: boolean,
  run: BoardRunner,
): Promise<Trial> {
  const unit = needsUnit ? await rewriteUnit(app, run) : undefined;
  if (unit && unit.rc !== 0) {
    const { stdout, stderr } = unit;
    return { ok: false, exit_code: 1, oracle_detail: failureText(unit), pid: null, stdout, stderr };
  }
  return (app.mode === 'service' ? tryService : tryOneShot)(app, mustFail, run);
}

async function takeBack(app: BuiltApplication, trial: Trial, changes: Changes, run: BoardRunner) {
  const stop = await stopBoardApp(app, run);
  if (!stop.ok) {
    const { oracle_detail, stderr } = trial;
    failAt('rollback_stop', { ...stop, oracle_detail, stderr: stderr || stop.stderr });
  }
  const { trouble, ...rollback } = await rollBack(changes, run);
  return { ...rollback, oracle_detail: `${trial.oracle_detail}${trouble}` };
}

/** The arguments of the version that lies beside the new one. */
function argumentsBefore(
  { binary }: BuiltApplication,
  old: Predecessor | undefined,
  program: Changes['program'],
): JsonValue {
  if (old?.binary !== binary) return null;
  return program === 'replaced' ? old.args : old.previousArgs;
}

function register(
  app: BuiltApplication & { cwd: string },
  versions: { host_sha256: string; previous_args: JsonValue },
  old: Predecessor | undefined,
  owner: Owner,
  { host, registry }: Deployment,
): Promise<boolean> {
  dropEntries(registry, ({ id }) => id === app.id || id === old?.id);
  registry.applications.push({
    id: app.id,
    name: app.name,
    ...owner,
    lang: app.lang,
    mode: app.mode,
    target_bin_path: app.binary,
    args: app.args,
    cwd: app.cwd,
    configs: app.configs,
    ...versions,
    deployed_at: new Date().toISOString(),
    ...(old?.unit ? { systemd_unit: old.unit } : {}),
  });
  return _save_target_registry(host, registry);
}
