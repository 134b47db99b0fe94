// For what the board tells of itself, which other programs write too: what has another form counts as not told.
import { isJsonObject } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';

type Form<T extends JsonValue = JsonValue> = (value: JsonValue | undefined) => T | undefined;

export const text: Form<string> = (value) => (typeof value === 'string' ? value : undefined);
export const number: Form<number> = (value) => (typeof value === 'number' ? value : undefined);
export const flag: Form<boolean> = (value) => (typeof value === 'boolean' ? value : undefined);

export const either =
  (...forms: Form[]): Form =>
  (value) =>
    forms.map((form) => form(value)).find((read) => read !== undefined);

/** For what there may be none of. */
export const orNull = (form: Form): Form => either(form, (value) => (value === null ? value : undefined));

/** Members that are not listed are passed on as they are. */
export const record =
  (members: Record<string, Form>): Form<JsonObject> =>
  (value) => {
    if (!isJsonObject(value)) return undefined;
    const read = { ...value };
    for (const [name, form] of Object.entries(members)) {
      const member = form(value[name]);
      if (member === undefined) delete read[name];
      else read[name] = member;
    }
    return read;
  };

/** An item without its names is left out. */
export const list =
  (names: string[], members: Record<string, Form>): Form<JsonObject[]> =>
  (value) =>
    Array.isArray(value)
      ? value
          .map(record(members))
          .filter((item) => item !== undefined)
          .filter((item) => names.every((name) => item[name] !== undefined && item[name] !== ''))
      : undefined;
