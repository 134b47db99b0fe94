/*
 * Settles the facts on which the other injection steps rely. The folder is resolved first, then
 * the wished kind is derived from the options, and only an existing project about which too little
 * is known is inspected, so that findings can correct the wishes. Known targets come last, because
 * choosing them needs the corrected kind and the inspection.
 */
import { realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { ProjectInspection } from '../../../shared/projects/inspection';
import type { Catalogs } from '../../catalog/catalogs';
import { backendState } from '../../context';
import { isFile } from '../../paths/fileTests';
import { makeFolder } from '../../paths/makeFolder';
import { resolveRealPath } from '../../paths/realPath';
import { _is_kest_repo_root } from '../discovery/ownSourceTree';
import { inspect_existing_project } from '../inspection/inspectProject';
import { _read_existing_deploy_targets, MANIFEST_FILE } from '../manifest/readManifest';
import type { TargetRecord } from '../manifest/targetRecord';
import { _infer_project_type, _is_desktop_target } from '../rules/projectTypes';
import { BSP_STACK_LANGS, normalizeStackId } from '../rules/stacks';
import { boardProfileOf } from '../skills/profileSnapshot';
import type { HarnessProject } from './harnessProject';
import type { InjectOptions } from './options';

/** Settles what kind of project a folder holds, or is to hold. Only makes the folder when it is missing. */
export async function settleProject(
  targetDir: string,
  options: InjectOptions,
  catalogs: Catalogs,
): Promise<HarnessProject> {
  const place = await settleFolder(targetDir, options);
  const wanted = wantedKind(options);
  const isExisting = Boolean(options.is_existing) || isFoundExisting(place, options);
  // Inspecting is pointless where the caller already brings an inspection, wants only other
  // settings, or means the application's own folder.
  const isUnknown = isExisting && !options.preserve_sources && !options.inspection && !place.isSelfBootstrap;
  const found = isUnknown ? await inspect(place.folder, wanted, options, catalogs) : undefined;
  const kind = withFindings(wanted, found);

  // An empty list of peripherals counts as none named, so those of the profile are taken.
  const project = {
    ...place,
    ...kind,
    isExisting,
    preservesSources: Boolean(options.preserve_sources),
    regenerates: Boolean(options.regenerate_deploy_json),
    stack_config: options.stack_config ?? {},
    modules: options.modules ?? [],
    peripherals: options.peripherals?.length
      ? options.peripherals
      : catalogs.profilePeripherals(wanted.target_profile),
    inspection: options.inspection ?? found,
    takenIds: options.taken_ids,
    skipDocs: Boolean(options.skip_docs),
    skipSkill: Boolean(options.skip_skill),
  };
  const targets = knownTargets(project, options);
  return { ...project, targets, boardProfile: boardProfileOf(kind, targets) };
}

type Place = Pick<HarnessProject, 'folder' | 'isSelfBootstrap' | 'isOwnSourceTree'>;
type Kind = Pick<HarnessProject, 'lang' | 'desktop' | 'target_profile' | 'project_type'>;

/**
 * The application's sample stands for the application's own folder. That folder counts as itself, unless the request
 * treats it as a project.
 */
async function settleFolder(targetDir: string, options: InjectOptions): Promise<Place> {
  const wanted = resolveRealPath(targetDir);
  const root = resolveRealPath(backendState.ROOT);
  const isSample = wanted === resolveRealPath(join(backendState.ROOT, 'examples', 'dual-ui'));
  // Asking for the root as an existing project, or for a new manifest in it, makes it an ordinary
  // project. The sample has no such way out.
  const isPlainRoot = wanted === root && !options.is_existing && !options.regenerate_deploy_json;
  const folder = isSample ? root : wanted;
  const isOwnSourceTree = _is_kest_repo_root(folder);
  // Has to come before realpath, which fails on a folder that does not exist.
  await makeFolder(folder);
  return { folder: await realpath(folder), isSelfBootstrap: isSample || isPlainRoot, isOwnSourceTree };
}

function wantedKind(options: InjectOptions): Kind {
  const { project_type = '', template_id = '', abi = '' } = options;
  // An empty string counts as not given here, as it does for the profile below.
  const lang = normalizeStackId(options.lang || 'rust');
  const wantedProfile = options.target_profile || REFERENCE_BOARD_PROFILE;
  // A driver cannot be meant for the desktop: kernel-module with the desktop profile is moved to
  // the reference board.
  const isMisplacedDriver = BSP_STACK_LANGS.has(lang) && wantedProfile === DESKTOP_PROFILE_ID;
  const boardProfile = isMisplacedDriver ? REFERENCE_BOARD_PROFILE : wantedProfile;
  const desktop = _is_desktop_target(boardProfile, template_id, abi, lang, project_type);
  // The stack or type can still make it a desktop project. A web stack without a profile starts
  // from the reference board and ends with the desktop profile.
  const target_profile = desktop ? DESKTOP_PROFILE_ID : boardProfile;
  const type = project_type || options.inspection?.project_type;
  return {
    lang,
    desktop,
    target_profile,
    project_type: _infer_project_type(type, target_profile, template_id, abi, lang),
  };
}

function isFoundExisting({ folder, isSelfBootstrap }: Place, options: InjectOptions): boolean {
  // Regenerating starts afresh, so a manifest left from before must not make the project existing.
  // An explicit is_existing still does, as the caller asks for that first.
  if (options.regenerate_deploy_json || isSelfBootstrap) return false;
  return [MANIFEST_FILE, 'CMakeLists.txt'].some((name) => isFile(join(folder, name)));
}

/** A folder that cannot be inspected is made ready all the same. */
async function inspect(
  folder: string,
  { target_profile, project_type }: Kind,
  { abi, exec_mode, skip_docs, skip_skill }: InjectOptions,
  catalogs: Catalogs,
): Promise<ProjectInspection | undefined> {
  const wishes = { target_profile, project_type, abi, exec_mode, skip_docs, skip_skill };
  const inspection = await inspect_existing_project(folder, wishes, catalogs);
  return inspection.ok ? inspection : undefined;
}

/**
 * Findings can turn a board project into a desktop one but never the reverse: without is_desktop
 * the wished side and profile stay. The language is not taken over either.
 */
function withFindings(kind: Kind, inspection: ProjectInspection | undefined): Kind {
  if (!inspection) return kind;
  const project_type = inspection.project_type || kind.project_type;
  return inspection.is_desktop
    ? { ...kind, project_type, desktop: true, target_profile: DESKTOP_PROFILE_ID }
    : { ...kind, project_type };
}

/** The targets that the caller names, else those that were found, else those of the manifest. */
function knownTargets(
  project: Kind &
    Pick<HarnessProject, 'folder' | 'isExisting' | 'preservesSources' | 'regenerates' | 'inspection'>,
  { targets = [] }: InjectOptions,
): readonly TargetRecord[] {
  if (targets.length > 0) return targets;
  const found = project.inspection?.discovered_targets ?? [];
  if (found.length > 0) return found;
  // Only the first target can be adapted to new settings; the others are passed on as they are.
  const [first, ...others] = _read_existing_deploy_targets(project.folder)[0];
  if (!first) return [];
  const { target_profile, project_type, regenerates, preservesSources, isExisting } = project;
  // For example, regenerating an existing project without preserve_sources keeps the first
  // target's own profile and type, while with it both follow the new settings.
  const followsSettings = regenerates && (preservesSources || !isExisting);
  return [followsSettings ? { ...first, target_profile, project_type } : first, ...others];
}
