import { isJsonObject } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { _strip_ansi_and_redact } from '../cleanOutput';

const TEXT_MEMBERS = new Set([
  'user_note',
  'label',
  'selector',
  'component_id',
  'source_file',
  'framework_component',
  'dom_snippet',
]);

/** The element that the user picked in a program's window, its texts cleaned. Anything else is none. */
export function _sanitize_ui_selection(selection: JsonValue | undefined): JsonObject | null {
  if (!isJsonObject(selection)) return null;
  const members = Object.entries(selection).map(([name, value]) => [
    name,
    TEXT_MEMBERS.has(name) && typeof value === 'string' ? _strip_ansi_and_redact(value, 2048) : value,
  ]);
  return Object.fromEntries(members);
}
