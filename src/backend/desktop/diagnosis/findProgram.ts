/*
 * Resolves what a diagnosis was asked for to an existing file inside the project. The spec is
 * tried first, then the target's artifact if the target is meant; if neither exists, the build
 * command runs once and the artifact is looked up again. The search ends with a path or a refusal,
 * so callers need not handle a missing program. A failed build is recorded before it is refused.
 */
import { isAbsolute } from 'node:path';
import { uiText } from '../../../shared/language/authoredText';
import { firstText } from '../../debug/runtime/projectFacts';
import { readDebugContext } from '../../host/debugRuntime';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import type { TargetRecord } from '../../projectModel/manifest/targetRecord';
import { refuse } from '../../refusal';
import { buildError, runShellCapture, THIS_COMPUTER } from '../deploy/hostCommands';
import { noteFailure, type Project } from '../deploy/project';
import { desktopTypeOf, workFolderOf } from '../deploy/targets';

/** What a diagnosis is about. */
export interface Subject {
  project: Project;
  target: TargetRecord | undefined;
  lang: string;
  env: NodeJS.ProcessEnv;
}

/**
 * An empty spec names nothing, not even a target whose id is empty.
 */
export const isNamedBy = (spec: string, target?: TargetRecord) =>
  spec !== '' && (target?.id === spec || target?.host_artifact === spec);

/**
 * Spread into answers and refusals alike, so both name the computer and the path in the same
 * fields.
 */
export const about = (target_bin_path: string) => ({ ssh_target: THIS_COMPUTER, target_bin_path });

/** The program that a spec names, or else the target's. It is built when it is missing. */
export async function findProgram(subject: Subject, spec: string): Promise<string> {
  const { project, target } = subject;
  const artifact = firstText('host_artifact', target) ?? '';
  // Another name must not be answered with the target's existing artifact, so that one is tried
  // just for an empty spec or one that names the target.
  const isTargetMeant = spec === '' || isNamedBy(spec, target);
  const found =
    resolveInsideProject(subject, spec) ??
    (isTargetMeant ? resolveInsideProject(subject, artifact) : undefined);
  if (found) return found;
  // Reached when nothing was found, and ahead of the build, so a path like ../app is refused
  // without running a command. A plain name like app goes on.
  if (/[/\\]|^(\.\.|~)/.test(spec) || isAbsolute(spec)) {
    refuse(
      `Unsafe target_bin_path '${spec}': must reside inside the project directory without symlinks.`,
      about(spec),
    );
  }

  const command = firstText('build_cmd', target);
  if (command) await build(subject, command, artifact);
  // After the build the target's artifact is looked up, whatever plain name the spec had.
  const built = command && resolveInsideProject(subject, artifact);
  if (built) return built;
  // What is known of an earlier failure goes along with the refusal, or null if it cannot be read.
  const read = await readDebugContext(project.folder, { persist_if_supplemented: false });
  return refuse(
    uiText(
      'Artifact not found in {p0}. Build the project first or inspect .agents/runtime/debug-context.json.',
      {
        p0: project.folder,
      },
    ),
    { ...about(artifact || spec || project.folder), debug_context: read.ok ? read.context : null },
  );
}

function resolveInsideProject({ project, target }: Subject, name: string): string | undefined {
  if (name === '') return undefined;
  // The work folder comes first: if both folders hold a file of this name, the target's own wins.
  return [workFolderOf(project, target), project.folder]
    .map((folder) => resolveContainedPath(folder, name))
    .find((path) => path !== undefined && isFile(path));
}

async function build(
  { project, target, lang, env }: Subject,
  command: string,
  artifact: string,
): Promise<void> {
  const cwd = workFolderOf(project, target);
  // A nonzero code is the sole sign of failure here; whether the artifact exists is checked by the
  // caller.
  const result = await runShellCapture(command, { cwd, env, timeout: 60, leavesNothing: true });
  if (result.rc === 0) return;
  const error = buildError(result);
  await noteFailure(project, {
    source: 'diagnose',
    stage: 'build',
    project_type: desktopTypeOf(project),
    lang,
    command,
    exit_code: result.rc,
    error,
    stdout: result.stdout,
    stderr: result.stderr,
  });
  // Does not return, so findProgram goes on to its second lookup after a successful build alone.
  refuse(`Build failed before runtime diagnosis:\n${error}`, {
    ...about(artifact || command),
    stage: 'build',
    gdb_output: error,
  });
}
