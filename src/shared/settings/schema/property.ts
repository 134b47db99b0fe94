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
  /** The value is only kept: nothing acts on it. */
  hasNoEffect?: boolean;
}

export type SettingsProperties = Readonly<Record<string, SettingsProperty>>;

const WITHOUT_EFFECT = new Set([
  'workbench.theme',
  'workbench.default_view',
  'workbench.default_layout',
  'workbench.ui_font_size',
  'workbench.show_debug_panel',
  'workbench.show_output_panel',
  'workbench.show_deploy_panel',
  'agent.auto_start_on_spawn',
  'agent.continue_session_on_restart',
  'agent.board_creator_ai_enabled',
  'agent.board_creator_ai_tier',
  'hardware.poll_interval_ms',
  'hardware.default_peripherals',
  'toolchains.verify_sha256_on_deploy',
  'toolchains.atomic_staging_swap',
]);

/** Fills in what the other tables know of each property of a section. */
export function withDefaults(section: string, properties: SettingsProperties): SettingsProperties {
  return Object.fromEntries(
    Object.entries(properties).map(([name, property]) => [
      name,
      {
        ...property,
        default: settingAt(DEFAULT_SETTINGS_JSON, section, name),
        hasNoEffect: WITHOUT_EFFECT.has(`${section}.${name}`),
      },
    ]),
  );
}

type Details = Partial<SettingsProperty>;

export function flag(title: string, description: string): SettingsProperty {
  return { type: 'boolean', title, description };
}

export function line(title: string, description: string, details?: Details): SettingsProperty {
  return { type: 'string', title, description, ...details };
}

/** A text out of a list of values that speak for themselves. */
export function choice(title: string, description: string, values: readonly string[]): SettingsProperty {
  return line(title, description, { enum: values });
}

/** A text out of values that each have a label. */
export function labelledChoice(
  title: string,
  description: string,
  enumLabels: Record<string, string>,
): SettingsProperty {
  return line(title, description, { enum: Object.keys(enumLabels), enumLabels });
}

export function range(
  title: string,
  description: string,
  [minimum, maximum, step]: [minimum: number, maximum: number, step: number],
  details?: Details,
): SettingsProperty {
  return {
    type: 'number',
    title,
    description,
    minimum,
    maximum,
    step,
    ...details,
  };
}

export function list(title: string, description: string, values: readonly string[]): SettingsProperty {
  const items = { type: 'string', enum: values } as const;
  return { type: 'array', title, description, items };
}
