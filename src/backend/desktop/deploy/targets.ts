/*
 * Chooses the targets of a deploy and settles the facts about them: stack, project type, work
 * folder and arguments. Declared targets come first, then application recipes, then binaries found
 * by inspecting the folder; a later source is asked when the earlier one gave nothing. The small
 * readers below are shared with the diagnosis, so both see the same folder and arguments for a
 * target.
 */
import { join } from 'node:path';
import { isJsonObject } from '../../../shared/jsonValues';
import { DESKTOP_PROFILE_ID } from '../../../shared/projects/defaults';
import { _resolve_project_applications } from '../../board/apps/projectApplications';
import { firstText, runsHere } from '../../debug/runtime/projectFacts';
import { resolveRealPath } from '../../paths/realPath';
import { targetList } from '../../projectModel/manifest/readManifest';
import { normalizeTargetCwd } from '../../projectModel/manifest/targetCwd';
import type { TargetRecord } from '../../projectModel/manifest/targetRecord';
import { _detect_project_lang } from '../../projectModel/stacks/stackGuess';
import type { Neighbours, Project } from './project';

export interface TargetChoice {
  /** Only this target. */
  app_id?: string;
  /** Takes the place of the targets' own. */
  mode?: string;
}

/** What a deploy works on: the manifest's targets for this computer, else what the sources suggest. */
export async function targetsToDeploy(
  project: Project,
  { app_id, mode }: TargetChoice,
  neighbours: Neighbours,
): Promise<TargetRecord[]> {
  // Without an app_id this lets every target pass.
  const isMeant = ({ id }: TargetRecord) => !app_id || id === app_id;
  const lang = await stackOf(project);
  // A target asked for by its id skips the test whether it runs on this computer. In that test the
  // target's own lang replaces the project's, as it is spread later.
  const declared = manifestTargets(project).filter(
    (target) => isMeant(target) && (app_id || runsHere({ lang, ...target }, project)),
  );
  if (declared.length > 0) return declared;
  // An error here counts as no recipes, so the search goes on with the discovered binaries.
  const recipes = await _resolve_project_applications(project.folder, app_id, null, mode).catch(() => []);
  // The recipes were already asked for by app_id; the discovered binaries are not, and are
  // filtered here.
  const found = recipes.length > 0 ? recipes : (await discoveredTargets(project, neighbours)).filter(isMeant);
  return Promise.all(found.map(async (target) => ({ ...target, lang: await stackOf(project, target) })));
}

export function manifestTargets({ manifest }: Project): TargetRecord[] {
  return targetList(manifest ?? {}).filter(isJsonObject);
}

export async function discoveredTargets(
  { folder }: Project,
  { inspect }: Neighbours,
): Promise<TargetRecord[]> {
  // An inspection that is refused gives an empty list, not an error.
  const found = await inspect(folder, { target_profile: DESKTOP_PROFILE_ID });
  return found.ok ? found.discovered_binaries : [];
}

export async function stackOf({ folder, studioEntry }: Project, target?: TargetRecord): Promise<string> {
  // The target's own lang wins over the studio's entry; the folder's sources are examined when
  // neither names one.
  return firstText('lang', target, studioEntry) ?? _detect_project_lang(folder);
}

export function desktopTypeOf({ studioEntry, manifest }: Project): string {
  return firstText('project_type', studioEntry, manifest) ?? 'desktop-app';
}

/** Where a target is built and its artifact lies. Its program runs in the project's own folder. */
export function workFolderOf({ folder }: Project, target?: TargetRecord): string {
  return resolveRealPath(join(folder, normalizeTargetCwd(target?.cwd)));
}

export function argumentsOf(target?: TargetRecord): string[] {
  // Numbers in a manifest become text: [8080, "-v"] gives ["8080", "-v"]. Anything but a list
  // gives no arguments.
  return Array.isArray(target?.args) ? target.args.map(String) : [];
}
