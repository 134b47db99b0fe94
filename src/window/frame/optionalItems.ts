import type { OptionalItem } from '../../shared/settings/optionalItems';

/** Switches one item on or off; what is switched on takes its place in the fixed order. */
export function toggleItem(visible: readonly string[], id: string, all: readonly OptionalItem[]): string[] {
  if (visible.includes(id)) return visible.filter((item) => item !== id);
  return all.map((item) => item.id).filter((item) => item === id || visible.includes(item));
}
