import type { ProjectType } from '../../../shared/projects/records';
import { _infer_project_type, _is_desktop_target } from './projectTypes';

/** The members of a project's record that tell what it is and where it runs. */
export interface ProjectFacts {
  project_type?: string;
  target_profile?: string;
  template?: string;
  abi?: string;
  lang?: string;
}

export function projectTypeOf({
  project_type,
  target_profile,
  template,
  abi,
  lang,
}: ProjectFacts): ProjectType {
  return _infer_project_type(project_type, target_profile, template, abi, lang);
}

/** Whether the project runs on this computer. */
export function isDesktopProject({
  target_profile,
  template,
  abi,
  lang,
  project_type,
}: ProjectFacts): boolean {
  return _is_desktop_target(target_profile, template, abi, lang, project_type);
}
