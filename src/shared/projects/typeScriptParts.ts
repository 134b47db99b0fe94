import { isJsonObject, textOf } from '../jsonValues';
import { parseJsonc } from '../settings/jsonc';

/** The parts to which a `tsconfig.json` refers that has no sources of its own; nothing for any other. */
export function partsWithoutSources(tsconfig: string): string[] | undefined {
  try {
    const { files, include, references } = parseJsonc(tsconfig);
    const lists = [files, include].filter(Array.isArray);
    if (lists.length === 0 || lists.some((list) => list.length > 0)) return undefined;
    return Array.isArray(references) ? references.filter(isJsonObject).map(({ path }) => textOf(path)) : [];
  } catch {
    return undefined;
  }
}
