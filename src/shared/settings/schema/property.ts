import { t } from '../../language';
import { DEFAULT_SETTINGS_JSON } from '../defaults';
import { settingAt } from '../keyPaths';
import type { JsonValue } from '../records';

/** Describes one setting, or a group of them, to the settings screen. It checks nothing. */
export interface SettingsProperty {
  type: 'object' | 'string' | 'number' | 'integer' | 'boolean' | 'array';
  title: string;
  description: string;
  default?: JsonValue;
  enum?: readonly (string | number)[];
  /** Label of each allowed value; a value without one is shown as it is. */
  enumLabels?: Readonly<Record<string, string>>;
  minimum?: number;
  maximum?: number;
  step?: number;
  unit?: 'px' | 'lines' | 'ms';
  format?: 'editor-path' | 'model-id' | 'secret' | 'codex-oauth';
  placeholder?: string;
  /** What one element of a list may be. */
  items?: { type: 'string'; enum: readonly string[] };
  properties?: SettingsProperties;
  tierKey?: string;
  secretProvider?: string;
  /** Where a credential is kept. */
  envReference?: string;
}

export type SettingsProperties = Readonly<Record<string, SettingsProperty>>;

/** Fills in the default of each property of a section. */
export function withDefaults(section: string, properties: SettingsProperties): SettingsProperties {
  return Object.fromEntries(
    Object.entries(properties).map(([name, property]) => [
      name,
      { ...property, default: settingAt(DEFAULT_SETTINGS_JSON, section, name) },
    ]),
  );
}

type Details = Partial<SettingsProperty>;

export function flag(titleKey: string, descriptionKey: string): SettingsProperty {
  return { type: 'boolean', title: t(titleKey), description: t(descriptionKey) };
}

export function line(titleKey: string, descriptionKey: string, details?: Details): SettingsProperty {
  return { type: 'string', title: t(titleKey), description: t(descriptionKey), ...details };
}

/** A text out of a list of values that speak for themselves. */
export function choice(
  titleKey: string,
  descriptionKey: string,
  values: readonly string[],
): SettingsProperty {
  return line(titleKey, descriptionKey, { enum: values });
}

/** A text out of values whose labels stand under the given keys. */
export function labelledChoice(
  titleKey: string,
  descriptionKey: string,
  labelKeys: Record<string, string>,
): SettingsProperty {
  return line(titleKey, descriptionKey, { enum: Object.keys(labelKeys), enumLabels: labels(labelKeys) });
}

export function labels(labelKeys: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(labelKeys).map(([value, key]) => [value, t(key)]));
}

export function range(
  titleKey: string,
  descriptionKey: string,
  [minimum, maximum, step]: [minimum: number, maximum: number, step: number],
  details?: Details,
): SettingsProperty {
  return {
    type: 'number',
    title: t(titleKey),
    description: t(descriptionKey),
    minimum,
    maximum,
    step,
    ...details,
  };
}

export function list(titleKey: string, descriptionKey: string, values: readonly string[]): SettingsProperty {
  const items = { type: 'string', enum: values } as const;
  return { type: 'array', title: t(titleKey), description: t(descriptionKey), items };
}
