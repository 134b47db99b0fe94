import type { ProfileRow } from '../../shared/answers/projects';
import { DESKTOP_PROFILE_ID } from '../../shared/projects/defaults';
import { isHostExecutionTarget } from '../../shared/projects/projectTarget';
import type { ProjectTargetSpec } from '../../shared/projects/records';
import { execModes } from '../page/stacks';
import { profilesFor } from './choices';

/** What a target is, where it runs and what it is written in. */
export type TargetKindFacts = Pick<ProjectTargetSpec, 'project_type' | 'target_profile' | 'lang'>;

/** Another project type may need another profile. */
export function withProjectType(
  kind: TargetKindFacts,
  projectType: string,
  profiles: readonly ProfileRow[],
): TargetKindFacts {
  const fitting = profilesFor(projectType, profiles);
  const profile = fitting.find(({ id }) => id === kind.target_profile) ?? fitting[0];
  return { ...kind, project_type: projectType, target_profile: profile?.id ?? DESKTOP_PROFILE_ID };
}

/** A target that moves between board and desktop loses what only held for the other side. */
export function withKind(target: ProjectTargetSpec, kind: TargetKindFacts): ProjectTargetSpec {
  const moved = { ...target, ...kind, abi: '' };
  const onDesktop = isHostExecutionTarget(moved);
  const stays = onDesktop === isHostExecutionTarget(target);
  const modes = execModes(kind.lang, onDesktop);
  return {
    ...moved,
    abi: (stays && target.abi) || (onDesktop ? 'host-native' : 'musl'),
    target_bin_path: stays ? target.target_bin_path : '',
    mode: modes.find((mode) => mode === target.mode) ?? modes[0] ?? 'oneshot',
  };
}
