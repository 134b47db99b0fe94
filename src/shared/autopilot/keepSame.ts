/**
 * `next`, made of the parts of `previous` that have not changed. The core sends runs and lists whole, and only
 * what is new in them should be drawn again.
 */
export function keepSame<T>(previous: unknown, next: T): T {
  if (previous === next || !isObject(previous) || !isObject(next)) return next;
  if (Array.isArray(previous) !== Array.isArray(next)) return next;
  const kept =
    Array.isArray(previous) && Array.isArray(next) ? keepItems(previous, next) : keepMembers(previous, next);
  return kept as T;
}

type Members = Record<string, unknown>;

const isObject = (value: unknown): value is Members => typeof value === 'object' && value !== null;
const idOf = (item: unknown, place: number) => (isObject(item) && item.id) || place;

function keepItems(previous: unknown[], next: unknown[]): unknown[] {
  const known = new Map(previous.map((item, place) => [idOf(item, place), item]));
  const items = next.map((item, place) => keepSame(known.get(idOf(item, place)), item));
  const isSame = items.length === previous.length && items.every((item, place) => item === previous[place]);
  return isSame ? previous : items;
}

function keepMembers(previous: Members, next: Members): Members {
  const names = Object.keys(next);
  const members: Members = {};
  for (const name of names) members[name] = keepSame(previous[name], next[name]);
  const isSame =
    names.length === Object.keys(previous).length &&
    names.every((name) => name in previous && members[name] === previous[name]);
  return isSame ? previous : members;
}
