import type { Catalog } from '../../shared/answers/projects';

/** The feature modules for a project on this platform: those that its board has the parts for, or that need none. */
export function modulesOf(
  { hardware_profiles, modules }: Pick<Catalog, 'hardware_profiles' | 'modules'>,
  profileId: string | undefined,
): Catalog['modules'] {
  const { peripherals = [] } = hardware_profiles.find(({ id }) => id === profileId) ?? {};
  const isFitting = (peripheral: string) => peripheral === '' || peripherals.includes(peripheral);
  return Object.fromEntries(Object.entries(modules).filter(([, { peripheral }]) => isFitting(peripheral)));
}
