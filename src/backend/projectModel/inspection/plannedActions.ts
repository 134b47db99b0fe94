import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { PlannedFileAction } from '../../../shared/projects/inspection';
import type { Catalogs } from '../../catalog/catalogs';
import { isFile } from '../../paths/fileTests';
import { CMAKE_TOOLCHAIN_FILE } from '../buildFiles/cmake';
import { MANIFEST_FILE } from '../manifest/readManifest';
import type { ProjectDescription } from './describeProject';

export interface ActionPlan {
  /** The stack and frontend for which documents are chosen. */
  documentStack: string;
  frontend?: string;
  isOwnSourceTree: boolean;
  /** The board, as the C compiler names it. */
  zigTarget: string;
  skip_docs: boolean;
  skip_skill: boolean;
}

type PlanCatalogs = Pick<Catalogs, 'selectedDocuments' | 'modules'>;

/** What making the folder ready for coding agents would do to each file. */
export async function planFileActions(
  project: ProjectDescription,
  plan: ActionPlan,
  catalogs: PlanCatalogs,
): Promise<PlannedFileAction[]> {
  const actions = plan.isOwnSourceTree
    ? actionsInOwnTree(project)
    : await usualActions(project, plan, catalogs);
  return [...actions, ...toolchainActions(project, plan.zigTarget)];
}

function actionsInOwnTree({ path, discovered_targets: targets }: ProjectDescription): PlannedFileAction[] {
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

async function usualActions(
  { path, project_type, is_desktop, recommended_profile: profile, modules }: ProjectDescription,
  { documentStack, frontend, skip_docs, skip_skill }: ActionPlan,
  catalogs: PlanCatalogs,
): Promise<PlannedFileAction[]> {
  const plan = (
    file: string,
    detail: UiText,
    skip: boolean,
    forExisting: PlannedFileAction['action'] = 'update',
  ): PlannedFileAction => {
    const action = existsSync(join(path, file)) ? forExisting : 'create';
    return { file, action: skip ? 'skip' : action, detail: String(detail) };
  };
  const skill = (name: string, detail: UiText) => plan(`.agents/skills/${name}/SKILL.md`, detail, skip_skill);

  const documents = await catalogs.selectedDocuments({
    project_type,
    is_desktop,
    target_profile: profile,
    lang: documentStack,
    stack_config: frontend ? { frontend } : undefined,
    modules,
  });
  return [
    ...documents.map(({ rel_path, title }) => plan(rel_path, title, skip_docs)),
    plan('.agents/doc-manifest.json', 'Selected documents and skills in load order', skip_docs),
    plan('AGENTS.md', 'Project resource navigation', skip_docs, 'merge'),
    skill(`kest-${project_type}`, 'Project verification workflow'),
    ...modules.map((key) => skill(`kest-${key}`, catalogs.modules[key]?.summary ?? '')),
    ...(is_desktop ? [] : [plan('.agents/hardware-profile.json', profile, skip_skill)]),
    ...(!is_desktop && profile === REFERENCE_BOARD_PROFILE
      ? [skill('phyboard-am64x', 'PHYTEC board tools and references')]
      : []),
    plan(MANIFEST_FILE, 'Build, run and deployment settings', false, 'preserve'),
  ];
}

function toolchainActions(
  { path, is_desktop, lang, build_system }: ProjectDescription,
  zigTarget: string,
): PlannedFileAction[] {
  if (is_desktop) return [];
  const actions: PlannedFileAction[] = [];
  if (lang === 'rust') {
    const file = '.cargo/config.toml';
    const action = isFile(join(path, file)) ? 'merge' : 'create';
    actions.push({
      file,
      action,
      detail: uiText(
        'Configure [target.aarch64-unknown-linux-musl] linker = "rust-lld" while preserving existing settings',
      ),
    });
  }
  if (build_system === 'cmake') {
    const detail = uiText('Generate CMake ARM64 Zig cross-compilation toolchain ({p0})', { p0: zigTarget });
    actions.push({ file: CMAKE_TOOLCHAIN_FILE, action: 'create', detail });
  }
  return actions;
}
