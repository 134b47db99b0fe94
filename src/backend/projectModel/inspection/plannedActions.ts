/*
 * Builds a preview of what would happen to each file of a described project; it looks at the disk
 * but writes nothing. The application's own source tree gets a short fixed list, while other
 * projects get entries for their document manifest, instruction files, skills and deploy manifest.
 * Entries for cross-compilation files follow in both cases. Whether a file is already there
 * usually decides between creating it and updating, merging or preserving it, and a skip flag
 * overrides that.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import type { PlannedFileAction } from '../../../shared/projects/inspection';
import type { Catalogs } from '../../catalog/catalogs';
import { isFile } from '../../paths/fileTests';
import { CMAKE_TOOLCHAIN_FILE } from '../buildFiles/cmake';
import { instructionFiles } from '../harness/harnessBlock';
import { CARGO_CONFIG, usesCargoForBoard } from '../injection/cargoConfig';
import { usesCMakeForBoard } from '../injection/cmakeToolchain';
import { MANIFEST_FILE } from '../manifest/readManifest';
import { usesReferenceBoard } from '../skills/boardSkill';
import { DOC_MANIFEST_FILE } from '../skills/docManifest';
import { downloadedSkillsFor } from '../skills/downloadedSkills';
import { boardProfileOf, PROFILE_SNAPSHOT_FILE } from '../skills/profileSnapshot';
import { kindsOfPrograms } from '../skills/projectSkills';
import { BOARD_SKILL, skillFile, skillName } from '../skills/skillNames';
import { zigOnBoard } from '../starters/nativeBuild';
import type { ProjectDescription } from './describeProject';

/**
 * The two skip flags have an effect only outside the application's own tree, because the list for
 * that tree is made without them.
 */
export interface ActionPlan {
  isOwnSourceTree: boolean;
  skip_docs: boolean;
  skip_skill: boolean;
}

type PlanCatalogs = Pick<Catalogs, 'modules' | 'downloadedSkills'>;

/** What making the folder ready for coding agents would do to each file; of a skill, its instructions stand for all. */
export function planFileActions(
  project: ProjectDescription,
  plan: ActionPlan,
  catalogs: PlanCatalogs,
): PlannedFileAction[] {
  const actions = plan.isOwnSourceTree ? actionsInOwnTree(project) : usualActions(project, plan, catalogs);
  // Toolchain entries come last and depend on the project alone, so neither skip flag can suppress
  // them.
  return [...actions, ...toolchainActions(project)];
}

function actionsInOwnTree({ path, discovered_targets: targets }: ProjectDescription): PlannedFileAction[] {
  // Used only when the manifest is missing; an existing one is preserved and gets a different
  // detail.
  const detail = uiText('Create local build and execution manifest ({p0} targets, target=Desktop Host OS)', {
    p0: targets.length,
  });
  return [
    {
      file: 'AGENTS.md & docs/*',
      action: 'preserve',
      detail: uiText(
        'Pelm (brenvik) repository detected. Preserve the existing AGENTS.md and docs/ structure without duplicate template injection.',
      ),
    },
    existsSync(join(path, MANIFEST_FILE))
      ? {
          file: MANIFEST_FILE,
          action: 'preserve',
          detail: uiText(
            'Existing ipc-deploy.json detected; preserve user-defined build settings by default',
          ),
        }
      : { file: MANIFEST_FILE, action: 'create', detail },
  ];
}

function usualActions(
  {
    path,
    project_type,
    is_desktop: desktop,
    recommended_profile: profile,
    discovered_targets: targets,
    modules,
  }: ProjectDescription,
  { skip_docs, skip_skill }: ActionPlan,
  catalogs: PlanCatalogs,
): PlannedFileAction[] {
  // Looks for the file relative to the project folder. A missing file gives create and a present
  // one gives `forExisting`, but `skip` wins over both. An instruction file planned with merge is
  // thus create when absent, merge when present, and skip when documents are skipped.
  const plan = (
    file: string,
    detail: UiText,
    skip: boolean,
    forExisting: PlannedFileAction['action'] = 'update',
  ): PlannedFileAction => {
    const action = existsSync(join(path, file)) ? forExisting : 'create';
    return { file, action: skip ? 'skip' : action, detail: String(detail) };
  };
  // All skill entries share one flag, and a skill whose file exists is planned as an update.
  const skill = (name: string, detail: UiText) => plan(skillFile(name), detail, skip_skill);

  // May be empty-handed: without a board profile, both the profile snapshot and the reference
  // board skill are left out of the list below.
  const boardProfile = boardProfileOf({ desktop, target_profile: profile }, targets);
  const downloads = downloadedSkillsFor(profile, targets, catalogs);
  // BOARD_SKILL is filtered out of the downloads because it has a condition of its own just before
  // them; otherwise it could be listed twice. The deploy manifest closes the list with a fixed
  // false for skip, so it is planned even when documents and skills are skipped.
  return [
    plan(DOC_MANIFEST_FILE, 'Where agents find the documents and skills of this project', skip_docs),
    ...instructionFiles(path).map((file) => plan(file, 'Project resource navigation', skip_docs, 'merge')),
    ...kindsOfPrograms(project_type, targets).map((type) =>
      skill(`kest-${type}`, 'Project verification workflow'),
    ),
    ...modules.map((key) => skill(`kest-${key}`, catalogs.modules[key]?.summary ?? '')),
    ...(boardProfile ? [plan(PROFILE_SNAPSHOT_FILE, boardProfile, skip_skill)] : []),
    ...(boardProfile && usesReferenceBoard(boardProfile, profile)
      ? [skill(BOARD_SKILL, 'PHYTEC board tools and references')]
      : []),
    ...downloads
      .filter((download) => skillName(download) !== BOARD_SKILL)
      .map((download) => skill(skillName(download), download.name ?? 'Downloaded skill')),
    plan(MANIFEST_FILE, 'Build, run and deployment settings', false, 'preserve'),
  ];
}

function toolchainActions(project: ProjectDescription): PlannedFileAction[] {
  const { path: folder, is_desktop: desktop, lang, build_system, discovered_targets: targets } = project;
  const actions: PlannedFileAction[] = [];
  // Checked independently of the CMake condition below, so a project can get both entries, one, or
  // an empty list.
  if (usesCargoForBoard({ desktop, lang })) {
    const detail = uiText(
      'Configure [target.aarch64-unknown-linux-musl] linker = "rust-lld" while preserving existing settings',
    );
    // Merge tells the user that an existing Cargo configuration keeps its other settings.
    const action = isFile(join(folder, CARGO_CONFIG)) ? 'merge' : 'create';
    actions.push({ file: CARGO_CONFIG, action, detail });
  }
  if (usesCMakeForBoard({ desktop, folder, build_system }, targets)) {
    const { target } = zigOnBoard(project.recommended_abi);
    const detail = uiText('Generate CMake ARM64 Zig cross-compilation toolchain ({p0})', { p0: target });
    actions.push({ file: CMAKE_TOOLCHAIN_FILE, action: 'create', detail });
  }
  return actions;
}
