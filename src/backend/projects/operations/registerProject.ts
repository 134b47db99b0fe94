/*
 * Turns a finished plan into the stored record of a folder. The search for an earlier record, the
 * choice of an id and the new list all happen within one change of the state, so that two projects
 * registered at once do not settle on the same id. The caller supplies the folder as an absolute
 * path, since it is compared with what `projectFolder` returns.
 */
import type { StudioProject } from '../../../shared/projects/records';
import { CURRENT_SKILL_VERSION } from '../../catalog/builtin/skillsAndTools';
import { formatNowYmd } from '../../localTime';
import { _slugify } from '../../projectModel/projectIds';
import { findByFolder, projectFolder } from '../projectFolders';
import { changeStudioState } from '../projectStore';
import type { ProjectPlan } from './projectPlan';

export interface ProjectDetails
  extends Required<Pick<StudioProject, 'imported_existing' | 'skip_docs' | 'skip_skill' | 'build_system'>> {
  /** Empty when the user wrote none. */
  description: string;
}

/** Puts a project first in the store. The record that had its folder before gives it its id and its history. */
export function registerProject(
  folder: string,
  plan: ProjectPlan,
  details: ProjectDetails,
): Promise<StudioProject> {
  return changeStudioState((state) => {
    const old = findByFolder(state, folder);
    // Leaves out each record of this folder, not just the one found, so that a single one remains.
    // Records without a folder stay.
    const others = state.projects.filter((project) => projectFolder(project) !== folder);
    // An earlier id outlives a new name, because other requests refer to the project by it. A
    // blank `created_at` is filled with today's date.
    const project: StudioProject = {
      id: old?.id ?? freeId(_slugify(plan.name), others),
      name: plan.name,
      path: folder,
      project_type: plan.project_type,
      lang: plan.lang,
      abi: plan.abi,
      exec_mode: plan.exec_mode,
      imported_existing: details.imported_existing,
      skip_docs: details.skip_docs,
      skip_skill: details.skip_skill,
      build_system: details.build_system,
      template: plan.template,
      stack_config: plan.stack_config,
      modules: plan.modules,
      target_profile: plan.target_profile,
      requires_display: plan.requires_display,
      peripherals: plan.peripherals,
      skill_version: CURRENT_SKILL_VERSION,
      latest_run_record: old?.latest_run_record ?? '',
      description: details.description || describe(plan),
      created_at: old?.created_at || formatNowYmd(),
      builtin: false,
    };
    state.projects = [project, ...others];
    return project;
  });
}

/**
 * Numbers start at 2: with `my-app` and `my-app-2` taken, the result is `my-app-3`.
 */
function freeId(slug: string, projects: StudioProject[]): string {
  const taken = new Set(projects.map(({ id }) => id));
  let id = slug;
  for (let number = 2; taken.has(id); number += 1) id = `${slug}-${number}`;
  return id;
}

/**
 * The import is tested first, so an imported project gets that sentence whatever its type. Types
 * without a sentence of their own are told apart by their display.
 */
function describe(plan: ProjectPlan): string {
  const { project_type: type, abi, target_profile: profile } = plan;
  const lang = plan.lang.toUpperCase();
  if (plan.template === 'imported-existing') {
    return `Imported [${type}] ${lang} (${abi}, ${plan.exec_mode}) project bound to ${profile}.`;
  }
  switch (type) {
    case 'desktop-app':
      return `Desktop Native (${lang}, ${abi}) application for macOS / Windows 11 / Host OS.`;
    case 'backend-service':
      return `Backend Service / API Server (${lang}, ${abi}) targeting ${profile}.`;
    case 'bsp-driver-dts':
      return `BSP / Kernel Driver / DTS Overlay (${lang}) for ${profile}.`;
    default:
      return `${plan.requires_display ? 'HMI Display' : 'Headless'} ${lang} application bound to ${profile}.`;
  }
}
