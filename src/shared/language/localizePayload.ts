/*
 * Follows each path listed in the payload's own `_kestMessages` and replaces the text found there
 * with what the caller's translate returns. A path is first resolved to the object or list that
 * holds the text, so the assignment changes the payload itself. The same payload is returned, with
 * its list still in it.
 */
import { isUnsafeKey } from '../settings/keyPaths';
import { isPlainObject } from '../settings/plainObjects';
import type { MessageValues } from './messages';

/** Rewrites, in place, the texts that `_kestMessages` lists. Entries that lead nowhere are passed over. */
export function localizePayload<T>(payload: T, translate: (key: string, values: MessageValues) => string): T {
  if (!isPlainObject(payload) || !Array.isArray(payload._kestMessages)) return payload;
  for (const entry of payload._kestMessages) {
    if (!isPlainObject(entry) || !Array.isArray(entry.path) || typeof entry.key !== 'string') continue;
    // A step may be a number: 0 becomes "0", which finds the first item of a list.
    const place = findText(payload, entry.path.map(String));
    if (place) place.holder[place.name] = translate(entry.key, textsOf(entry.values));
  }
  return payload;
}

function findText(payload: Record<string, unknown>, path: string[]) {
  const name = path.at(-1);
  // An empty path has no last step, and one unsafe key anywhere drops the entry.
  if (name === undefined || path.some(isUnsafeKey)) return undefined;
  let holder: unknown = payload;
  for (const step of path.slice(0, -1)) {
    // A failed step leaves undefined, which isHolder then refuses at each later check.
    holder = isHolder(holder) && Object.hasOwn(holder, step) ? holder[step] : undefined;
  }
  if (!isHolder(holder) || !Object.hasOwn(holder, name)) return undefined;
  return typeof holder[name] === 'string' ? { holder, name } : undefined;
}

/** Records and lists: both give a member by its name. */
function isHolder(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}

function textsOf(values: unknown): MessageValues {
  if (!isPlainObject(values)) return {};
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, String(value)]));
}
