/*
 * Checks what was chosen for a project and returns the first reason against it, or null. A stack
 * choice is tested by application style, then stack, then frontend, then the descriptions of
 * custom parts, so later tests can rely on earlier ones. Feature modules are tested one by one
 * against the catalog and the profile's peripherals.
 */
import { type UiText, uiText } from '../../../shared/language/authoredText';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { Catalogs } from '../../catalog/catalogs';

/** Why a stack choice does not fit what a profile offers, or nothing. */
export function validate(
  config: unknown,
  lang: string,
  choices: Readonly<Record<string, readonly string[]>>,
): UiText | null {
  const { surface, frontend, request, frontend_request } = isPlainObject(config) ? config : {};
  // Only own keys count, as "constructor" would otherwise find an inherited function instead of a
  // list.
  const offered =
    typeof surface === 'string' && Object.hasOwn(choices, surface) ? choices[surface] : undefined;
  if (!offered) return uiText('Select an application style supported by this target.');
  if (lang === 'unknown') return null;
  if (lang !== 'custom' && !offered.includes(lang))
    return uiText('This tech stack is not listed as available for this target.');
  if (surface === 'web' && !['react', 'static', 'custom'].some((known) => known === frontend)) {
    return uiText('Select a browser frontend.');
  }
  // If both the stack and the frontend are custom, each needs its own description.
  const isUndescribed =
    (lang === 'custom' && !isDescribed(request)) || (frontend === 'custom' && !isDescribed(frontend_request));
  return isUndescribed ? uiText('Describe the tech stack you want to use.') : null;
}

const isDescribed = (value: unknown) => typeof value === 'string' && value.trim() !== '';

/** Why a profile cannot have these feature modules, or nothing. */
export function module_selection_error(
  modules: unknown,
  profileId: string,
  catalogs: Pick<Catalogs, 'modules' | 'profilePeripherals'>,
): string | null {
  if (!Array.isArray(modules)) return 'Expected a list of feature modules.';
  const peripherals = catalogs.profilePeripherals(profileId);
  // An empty list passes, and a module that names no peripheral fits every profile.
  for (const key of modules) {
    const known = typeof key === 'string' && Object.hasOwn(catalogs.modules, key);
    const module = known ? catalogs.modules[key] : undefined;
    if (!module) return 'Unknown feature module.';
    if (module.peripheral && !peripherals.includes(module.peripheral)) {
      return `${profileId} does not provide ${module.peripheral}.`;
    }
  }
  return null;
}
