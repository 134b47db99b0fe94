// For records that another program or a person has written: a member of the wrong kind counts as an empty one.
import { errorText } from '../../shared/errorText';
import { isJsonObject } from '../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../shared/settings/records';

export const recordIn = (value: JsonValue | undefined): JsonObject => (isJsonObject(value) ? value : {});

export const listIn = (value: JsonValue | undefined): JsonValue[] => (Array.isArray(value) ? value : []);

export function parseJson(text: string): { value?: JsonValue; fault?: string } {
  try {
    return { value: JSON.parse(text) };
  } catch (error) {
    return { fault: errorText(error) };
  }
}
