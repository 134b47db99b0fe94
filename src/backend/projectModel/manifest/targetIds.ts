import { createHash } from 'node:crypto';
import { asciiSlug } from '../projectIds';

/** Whether a value can be the id of a target; blanks around it do not count. */
export function isValidTargetId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9][A-Za-z0-9._-]*$/.test(value.trim());
}

/**
 * The id that a name gives. A name without ASCII letters or digits, such as a Chinese one, gives the same id each
 * time, so that a target that is found again is not taken for a new one.
 */
export function targetSlug(name: string): string {
  return asciiSlug(name) || `project-${tenDigits(name.trim())}`;
}

/** The first id of "id-2", "id-3" and so on that is free. */
export function numberedId(id: string, isTaken: (candidate: string) => boolean): string {
  for (let number = 2; ; number += 1) {
    const text = `${id}-${number}`;
    const candidate = isValidTargetId(id) ? text : targetSlug(text);
    if (!isTaken(candidate)) return candidate;
  }
}

function tenDigits(text: string): string {
  const digest = createHash('sha256').update(text).digest();
  return String(digest.readUIntBE(0, 6) % 10 ** 10).padStart(10, '0');
}
