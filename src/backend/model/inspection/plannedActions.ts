/*
 * Foretells, without writing anything, what preparing a folder for coding agents would do to each
 * file. The program's own source tree gets a short fixed list; other projects get documents,
 * skills, navigation and manifest, with the action chosen by what exists on disk and what the user
 * skips. Toolchain files for board builds are added at the end in both cases.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type UiText, uiMessage } from '../../../shared/language/authoredText';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import { isFile } from '../../paths/fileTests';
import type { Catalogs } from '../../projects/neighbours';
import { CMAKE_TOOLCHAIN_FILE } from '../buildFiles/cmake';
import { MANIFEST_FILE } from '../manifest/readManifest';

/**
 * One line of the preview; it describes a change and does not carry it out.
 */
export interface PlannedFileAction {
  /** Relative to the project. */
  file: string;
  action: 'create' | 'update' | 'merge' | 'preserve' | 'skip';
  detail: UiText;
}

/** What a project turned out to be, as far as the agent harness depends on it. */
export interface ActionFacts {
  folder: string;
  isOwnSourceTree: boolean;
  project_type: string;
  desktop: boolean;
  profile: string;
  lang: string;
  /** The stack and frontend for which documents are chosen. */
  documentStack: string;
  frontend?: string;
  modules: readonly string[];
  build_system: string;
  zigTarget: string;
  /**
   * Used just in the own source tree, for the text about a manifest still to be created.
   */
  targetCount: number;
  skip_docs: boolean;
  skip_skill: boolean;
}

/** What making the folder ready for coding agents would do to each file. */
export async function planFileActions(
  facts: ActionFacts,
  catalogs: Pick<Catalogs, 'selectedDocuments' | 'modules'>,
): Promise<PlannedFileAction[]> {
  const actions = facts.isOwnSourceTree ? actionsInOwnTree(facts) : await usualActions(facts, catalogs);
  return [...actions, ...toolchainActions(facts)];
}

function actionsInOwnTree({ folder, targetCount }: ActionFacts): PlannedFileAction[] {
  // An existing manifest is left as it is; the action is 'create' just when there is none.
  const hasManifest = existsSync(join(folder, MANIFEST_FILE));
  return [
    { file: 'AGENTS.md & docs/*', action: 'preserve', detail: uiMessage('ui.848a9e24cb04') },
    hasManifest
      ? { file: MANIFEST_FILE, action: 'preserve', detail: uiMessage('ui.3ef6514cde21') }
      : { file: MANIFEST_FILE, action: 'create', detail: uiMessage('ui.8081d679cb53', { p0: targetCount }) },
  ];
}

async function usualActions(
  facts: ActionFacts,
  catalogs: Pick<Catalogs, 'selectedDocuments' | 'modules'>,
): Promise<PlannedFileAction[]> {
  const { folder, project_type, desktop, profile, modules, frontend, skip_docs, skip_skill } = facts;
  // Skipping outranks the state of the disk. Otherwise a file that is not there is 'create', and
  // one that is there gets forExisting: AGENTS.md is merged, the manifest preserved, the rest
  // updated.
  const plan = (
    file: string,
    detail: UiText,
    skip: boolean,
    forExisting: PlannedFileAction['action'] = 'update',
  ): PlannedFileAction => {
    const action = existsSync(join(folder, file)) ? forExisting : 'create';
    return { file, action: skip ? 'skip' : action, detail: String(detail) };
  };
  const skill = (name: string, detail: UiText) => plan(`.agents/skills/${name}/SKILL.md`, detail, skip_skill);

  // The documents are asked for even when they are skipped, so that the preview can list each of
  // them as 'skip'.
  const documents = await catalogs.selectedDocuments({
    project_type,
    is_desktop: desktop,
    target_profile: profile,
    lang: facts.documentStack,
    stack_config: frontend ? { frontend } : undefined,
    modules,
  });
  // Documents, manifest of documents and AGENTS.md follow skip_docs; skills and the hardware
  // profile follow skip_skill. The project manifest follows neither and is planned in any case. A
  // module that the catalog does not know still gets its line, with an empty detail.
  return [
    ...documents.map(({ rel_path, title }) => plan(rel_path, title, skip_docs)),
    plan('.agents/doc-manifest.json', 'Selected documents and skills in load order', skip_docs),
    plan('AGENTS.md', 'Project resource navigation', skip_docs, 'merge'),
    skill(`kest-${project_type}`, 'Project verification workflow'),
    ...modules.map((key) => skill(`kest-${key}`, catalogs.modules[key]?.summary ?? '')),
    ...(desktop ? [] : [plan('.agents/hardware-profile.json', profile, skip_skill)]),
    ...(!desktop && profile === REFERENCE_BOARD_PROFILE
      ? [skill('phyboard-am64x', 'PHYTEC board tools and references')]
      : []),
    plan(MANIFEST_FILE, 'Build, run and deployment settings', false, 'preserve'),
  ];
}

/**
 * Desktop projects get nothing here, since both files serve builds for the board. The two tests
 * are independent: one looks at the language, the other at the build system.
 */
function toolchainActions({
  folder,
  desktop,
  lang,
  build_system,
  zigTarget,
}: ActionFacts): PlannedFileAction[] {
  const actions: PlannedFileAction[] = [];
  // An existing Cargo configuration may hold the user's own settings, so it is announced as a
  // merge.
  if (!desktop && lang === 'rust') {
    const file = '.cargo/config.toml';
    const action = isFile(join(folder, file)) ? 'merge' : 'create';
    actions.push({ file, action, detail: uiMessage('ui.a58898fca7c3') });
  }
  if (!desktop && build_system === 'cmake') {
    const detail = uiMessage('ui.9323bb673cb5', { p0: zigTarget });
    actions.push({ file: CMAKE_TOOLCHAIN_FILE, action: 'create', detail });
  }
  return actions;
}
