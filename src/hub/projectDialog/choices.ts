import type { Catalog, ProfileRow } from '../../shared/answers/projects';
import type { ProjectDialogMode } from '../../shared/hubMessages';
import { modulesOf } from '../projects/modulesOf';

/** What the user has picked so far; it may not fit what is offered. */
export interface StackWishes {
  projectType: string;
  profile: string;
  surface: string;
  lang: string;
}

/** What can be chosen for a project of the wished type, and what that makes of the user's choice so far. */
export interface Choices {
  profiles: ProfileRow[];
  profile: ProfileRow | undefined;
  surfaces: string[];
  /** Empty for a project that was not made from a template. */
  surface: string;
  stacks: string[];
  lang: string;
  modules: Catalog['modules'];
  /** Why some stacks are not offered. */
  pending: string[];
}

export function settleChoices(
  form: StackWishes,
  catalog: Pick<Catalog, 'hardware_profiles' | 'modules'>,
  mode: ProjectDialogMode,
): Choices {
  const profiles = profilesFor(form.projectType, catalog.hardware_profiles);
  // A profile that no catalog has any more stays with its project.
  const isKnown = catalog.hardware_profiles.some(({ id }) => id === form.profile);
  const profile =
    profiles.find(({ id }) => id === form.profile) ?? (isKnown || mode === 'new' ? profiles[0] : undefined);
  const groups = profile?.stack_catalog?.groups[form.projectType] ?? {};
  const surfaces = Object.keys(groups);
  const wished = surfaces.includes(form.surface) ? form.surface : '';
  const surface = wished || (mode === 'new' ? surfaceOf(form.lang, groups) : '');

  const offered = surface ? (groups[surface] ?? []) : [...new Set(Object.values(groups).flat())];
  // A folder may hold what nobody offers, or what is not known yet.
  const stacks =
    mode === 'new' ? [...offered, 'custom'] : [...new Set([form.lang, ...offered, 'custom', 'unknown'])];
  return {
    profiles,
    profile,
    surfaces,
    surface,
    stacks,
    lang: stacks.includes(form.lang) ? form.lang : (stacks[0] ?? ''),
    modules: modulesOf(catalog, profile?.id),
    pending: profile?.stack_catalog?.pending ?? [],
  };
}

/** Services run on both sides; everything else belongs to one. */
export function profilesFor(projectType: string, profiles: readonly ProfileRow[]): ProfileRow[] {
  if (projectType === 'backend-service') return [...profiles];
  const onDesktop = projectType === 'desktop-app';
  return profiles.filter((profile) => (profile.is_desktop ?? false) === onDesktop);
}

function surfaceOf(lang: string, groups: Record<string, string[]>): string {
  const fitting = Object.entries(groups).find(([, stacks]) => stacks.includes(lang));
  return fitting?.[0] ?? Object.keys(groups)[0] ?? '';
}
