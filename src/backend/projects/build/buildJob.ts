import { join } from 'node:path';
import { textOf, trimmed, word } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { StudioProject } from '../../../shared/projects/records';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { isGuessedArtifact } from '../../host/targets/artifact';
import { MANIFEST_FILE, manifestToBuild, targetList } from '../../projectModel/manifest/readManifest';
import { normalizeTargetCwd } from '../../projectModel/manifest/targetCwd';
import { isDesktopProject } from '../../projectModel/rules/projectFacts';
import { ALL_SUPPORTED_LANGS, DESKTOP_STACK_LANGS } from '../../projectModel/rules/stacks';
import { Refusal, refuse } from '../../refusal';
import { findProject, presentFolder } from '../projectFolders';
import { changeStudioState, load_studio_state } from '../projectStore';
import { _unknown_stack_warning } from '../unknownStack';

/** One project as a build sees it. */
export interface BuildJob {
  project: StudioProject;
  folder: string;
  lang: string;
  desktop: boolean;
  /** The project is a sample that came with the application. */
  builtin: boolean;
  imported: boolean;
}

/** The target of the deploy manifest that is built. */
export interface ManifestTarget {
  id?: string;
  buildCommand: string;
  hostArtifact: string;
  /** The working folder inside the project. */
  cwd: string;
  mode: string;
  boardPath: string;
  /** The build may be good without the artifact. */
  isGuess: boolean;
}

/** Finds the project of a request. A stack that the request names becomes the project's own. */
export async function findBuildJob(body: JsonObject): Promise<BuildJob> {
  const stored = findProject(await load_studio_state(), trimmed(body.id));
  const warning = _unknown_stack_warning(stored);
  if (warning) throw new Refusal(warning);
  const folder = presentFolder(stored);
  const builtin = Boolean(stored.builtin) || folder === join(backendState.ROOT, 'examples', 'dual-ui');
  const requested = word(body.lang);
  const lang = ALL_SUPPORTED_LANGS.has(requested) ? requested : stored.lang || 'rust';

  let project: StudioProject = { ...stored, lang };
  if (!builtin && lang !== stored.lang) {
    const changes = DESKTOP_STACK_LANGS.has(lang)
      ? { lang, target_profile: DESKTOP_PROFILE_ID, abi: 'host-native' }
      : { lang };
    project = await changeStudioState((state) => ({
      ...Object.assign(findProject(state, stored.id), changes),
    }));
  }
  const facts = {
    ...project,
    target_profile: project.target_profile || REFERENCE_BOARD_PROFILE,
    abi: project.abi || 'musl',
  };
  return {
    project: facts,
    folder,
    lang,
    desktop: isDesktopProject(facts),
    builtin,
    imported: stored.imported_existing ?? !builtin,
  };
}

/** The target with the wanted id, or the first one. Without any, a board project gets its stack's own build. */
export function findManifestTarget(
  { folder, lang, builtin, imported, desktop }: BuildJob,
  wantedId: string,
): ManifestTarget | undefined {
  if (builtin && !imported && !desktop) return undefined;
  const entries = targetList(manifestToBuild(folder, desktop) ?? {});
  const entry = wantedId
    ? entries.find((target) => isPlainObject(target) && target.id === wantedId)
    : entries[0];
  if (!isPlainObject(entry)) return desktop ? refuseWithoutTarget(folder, wantedId) : undefined;
  const cwd = normalizeTargetCwd(entry.cwd);
  return {
    id: textOf(entry.id) || undefined,
    buildCommand: textOf(entry.build_cmd),
    hostArtifact: textOf(entry.host_artifact),
    cwd,
    mode: textOf(entry.mode),
    boardPath: textOf(entry.target_bin_path),
    isGuess: desktop && isGuessedArtifact({ lang, ...entry }, join(folder, cwd)),
  };
}

/** The stacks' own builds make programs for the board, which are of no use here. */
function refuseWithoutTarget(folder: string, id: string): never {
  const path = join(folder, MANIFEST_FILE);
  refuse(
    id
      ? uiText("{path} has no target '{id}'.", { path, id })
      : uiText('{path} has no target to build.', { path }),
  );
}
