import type { JsonValue, Settings } from '../../shared/settings/records';

/** One value of a section; undefined when the user's file made something else of the section. */
export function readSetting(settings: Settings, section: string, name: string): JsonValue | undefined {
  const members = settings[section];
  return members && typeof members === 'object' && !Array.isArray(members) ? members[name] : undefined;
}
