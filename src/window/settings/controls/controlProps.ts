/*
 * Shapes shared by the settings controls: the two services, and on top of them the one setting a
 * control draws.
 */
import type { JsonValue } from '../../../shared/settings/records';
import type { SettingsProperty } from '../../../shared/settings/schema/property';
import type { SettingsEditing } from '../editing';
import type { ModelSettings } from '../models/modelSettings';

export interface SettingsServices {
  editing: SettingsEditing;
  models: ModelSettings;
}

export interface ControlProps extends SettingsServices {
  /**
   * Keys from the root of the settings inwards, such as ['models', 'low', 'provider'].
   */
  path: string[];
  schema: SettingsProperty;
  /** What the settings hold at the path. */
  value: JsonValue | undefined;
}
