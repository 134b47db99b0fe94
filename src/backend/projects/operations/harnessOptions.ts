import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { StudioProject } from '../../../shared/projects/records';
import type { InjectOptions } from '../../projectModel/injection/options';

/** How the harness of a project is renewed: by its stored settings, and without touching what is there. */
export function harnessOptions(project: StudioProject): InjectOptions {
  return {
    lang: project.lang || 'rust',
    stack_config: project.stack_config,
    modules: project.modules ?? [],
    peripherals: project.peripherals,
    target_profile: project.target_profile || REFERENCE_BOARD_PROFILE,
    is_existing: true,
    abi: project.abi || 'musl',
    exec_mode: project.exec_mode || 'oneshot',
    project_type: project.project_type,
    skip_docs: Boolean(project.skip_docs),
    skip_skill: Boolean(project.skip_skill),
  };
}
