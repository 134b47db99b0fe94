import { _normalize_exec_mode } from './execModes';
import { _infer_project_type, _is_desktop_target, DESKTOP_ABIS } from './projectTypes';
import { ALL_SUPPORTED_LANGS, BACKEND_STACK_LANGS, BSP_STACK_LANGS, DESKTOP_STACK_LANGS } from './stacks';

export type ProjectRules = typeof projectRules;

/** The rules as the operations on projects use them. */
export const projectRules = {
  supportedStacks: ALL_SUPPORTED_LANGS,
  desktopStacks: DESKTOP_STACK_LANGS,
  backendStacks: BACKEND_STACK_LANGS,
  bspStacks: BSP_STACK_LANGS,
  desktopAbis: DESKTOP_ABIS,
  isDesktopTarget: ({ target_profile, template, abi, lang, project_type }: ProjectFacts) =>
    _is_desktop_target(target_profile, template, abi, lang, project_type),
  inferProjectType: ({ project_type, target_profile, template, abi, lang }: ProjectFacts) =>
    _infer_project_type(project_type, target_profile, template, abi, lang),
  normalizeExecMode: _normalize_exec_mode,
};

/** The members that tell what a project is and where it runs. */
export interface ProjectFacts {
  project_type?: string;
  target_profile?: string;
  template?: string;
  abi?: string;
  lang?: string;
}
