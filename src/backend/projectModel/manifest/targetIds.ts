import { createHash } from 'node:crypto';
import { asciiSlug } from '../projectIds';

/** Whether a value can be the id of a target; blanks around it do not count. */
export function isValidTargetId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9][A-Za-z0-9._-]*$/.test(value.trim());
}

/** Two ids of a project differ in more than their case: each names a folder, and some systems take both for one. */
export const isSameId = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();

/** The id of a target that a name gives. */
export function targetSlug(name: string): string {
  return asciiSlug(name).replace(/^[_-]+/, '') || numberOf(name);
}

/** The same for a project, which may begin with "_". */
export function projectSlug(name: string): string {
  return asciiSlug(name) || numberOf(name);
}

/** The first id of "id-2", "id-3" and so on that is free. */
export function numberedId(id: string, isTaken: (candidate: string) => boolean): string {
  for (let number = 2; ; number += 1) {
    const text = `${id}-${number}`;
    const candidate = isValidTargetId(id) ? text : targetSlug(text);
    if (!isTaken(candidate)) return candidate;
  }
}

/**
 * For a name without ASCII letters or digits, such as a Chinese one. It is the same each time, so that a target that is
 * found again is not taken for a new one.
 */
function numberOf(name: string): string {
  const digest = createHash('sha256').update(name.trim()).digest();
  return `project-${String(digest.readUIntBE(0, 6) % 10 ** 10).padStart(10, '0')}`;
}
