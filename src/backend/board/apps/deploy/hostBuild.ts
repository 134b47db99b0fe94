/*
 * Turns one manifest entry into everything a deploy sends to the board, held in memory, without
 * touching the board itself. Id, path and arguments are checked first, then the working folder is
 * resolved and the build command runs in it; only afterwards are the config files and the artifact
 * read, since the build may produce them. A failed step throws through `failAt` under the name of
 * its stage and ends this application's turn, whereas a config record that cannot be used merely
 * leaves a note.
 */
import { readFile, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { errorText } from '../../../../shared/errorText';
import { isJsonObject, trimmed } from '../../../../shared/jsonValues';
import type { JsonValue } from '../../../../shared/settings/records';
import { reasonIn } from '../../../debug/failureReason';
import { isInside, resolveContainedPath } from '../../../paths/containment';
import { isFile } from '../../../paths/fileTests';
import { isSafeHttpUrl, isSafeRemoteAbsPath, isSafeTargetIdToken } from '../../../process/safeValues';
import { isValidTargetCwd } from '../../../projectModel/manifest/targetCwd';
import { runBuildCommand } from '../buildCommand';
import type { ProjectApplication } from '../projectApplications';
import { argumentsOf } from '../registry';
import { SANDBOX } from '../running/processScripts';
import { UNSAFE_ARGUMENTS } from '../running/systemdUnit';
import { type ConfigFile, readConfigFiles } from './configFiles';
import { failAt } from './deployResult';

/** An application with all that goes to the board. A later build cannot change it while it waits for the board. */
export interface BuiltApplication {
  id: string;
  name: string;
  lang: string;
  mode: string;
  binary: string;
  args: string[];
  /**
   * Undefined when the entry has no usable HTTP check; `tryService` then judges the service by its
   * start alone.
   */
  healthUrl: string | undefined;
  program: Buffer;
  configFiles: ConfigFile[];
  /** What to tell of the others that the manifest wants. */
  notes: string[];
  /** The manifest's records of them. */
  configs: JsonValue[];
  buildMs: number;
}

/**
 * Only a missing or null id becomes 'app'; an empty one stays empty and is left to the token check
 * in `buildApplication`.
 */
export const idOf = ({ id }: ProjectApplication) => String(id ?? 'app').trim();

/** The half of a deploy that leaves the board alone. */
export async function buildApplication(
  entry: ProjectApplication,
  project: string,
): Promise<BuiltApplication> {
  const id = idOf(entry);
  // Without a path of its own the program is named after its id inside `SANDBOX`. The id is
  // unchecked here, but the checks below throw before the path is used.
  const binary = trimmed(entry.target_bin_path) || `${SANDBOX}/${id}`;
  const args = argumentsOf(entry);
  if (!isSafeTargetIdToken(id)) failAt('validate', { error: `Unsafe target id '${id}'.` });
  if (!isSafeRemoteAbsPath(binary)) failAt('validate', { error: `Unsafe target_bin_path '${binary}'.` });
  // A process argument ends at its first NUL, so the program would get a shortened word. Other
  // control characters pass here; `asPromoted` refuses them for an application that runs from a
  // systemd unit.
  if (args.some((word) => word.includes('\0'))) failAt('validate', { error: UNSAFE_ARGUMENTS });
  const folder = await workingFolder(project, entry.cwd);

  const started = Date.now();
  const command = trimmed(entry.build_cmd);
  // With no build command nothing runs, and the artifact must already be in the folder.
  const build = command ? await runBuildCommand({ folder, project, command }) : undefined;
  if (build && build.rc !== 0) failAt('build', { error: reasonIn(build) || 'Build failed' });
  const buildMs = Date.now() - started;

  const configs = Array.isArray(entry.configs) ? entry.configs : [];
  const { files: configFiles, notes } = await readConfigFiles(project, configs);
  return {
    id,
    name: trimmed(entry.name) || id,
    lang: trimmed(entry.lang) || 'rust',
    mode: trimmed(entry.mode) || 'oneshot',
    binary,
    args,
    healthUrl: healthUrlOf(entry.health_check),
    program: await readArtifact(folder, trimmed(entry.host_artifact)),
    configFiles,
    notes,
    configs,
    buildMs,
  };
}

async function workingFolder(project: string, cwd: JsonValue | undefined): Promise<string> {
  if (!isValidTargetCwd(cwd)) failAt('target_cwd', { error: 'Unsafe target cwd' });
  // `realpath` follows links and fails when the folder does not exist, so both cases are settled
  // before a build starts. Backslashes become slashes first: 'apps\blink' is looked up as
  // 'apps/blink'.
  const folder = await realpath(join(project, trimmed(cwd).replaceAll('\\', '/'))).catch((error) =>
    failAt('target_cwd', { error: errorText(error) }),
  );
  // Both sides are real paths. A link that leads out of the project is caught, and a project that
  // is itself reached through a link still matches its own folders.
  if (!isInside(await realpath(project), folder))
    failAt('target_cwd', { error: 'Target cwd escapes project' });
  return folder;
}

function healthUrlOf(check: JsonValue | undefined): string | undefined {
  return isJsonObject(check) && check.type === 'http' && isSafeHttpUrl(check.url)
    ? check.url.trim()
    : undefined;
}

function readArtifact(folder: string, artifact: string): Promise<Buffer> {
  const fail = (error: string) => failAt('artifact_check', { error });
  const path = resolveContainedPath(folder, artifact);
  if (!path) return fail(`Unsafe host_artifact '${artifact}' escapes target directory or crosses symlink.`);
  if (!isFile(path)) return fail(`Compiled artifact not found at ${path}`);
  // The file can vanish or be unreadable despite the check above. Turned into a stage failure,
  // that ends this application only; `answerStageFailure` rethrows other errors.
  return readFile(path).catch((error) => fail(errorText(error)));
}
