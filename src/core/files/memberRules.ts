import { isPlainObject } from '../../shared/settings/plainObjects';

export type Members = Record<string, unknown>;
/** Whether a member's value can be used, and what it gets otherwise, if its readers cannot do without it. */
export type Rule = [fits: (value: unknown) => boolean, otherwise?: unknown];

export const isText = (value: unknown) => typeof value === 'string';
export const isRecord = (value: unknown): value is Members => isPlainObject(value);

/**
 * Gives what was stored with a wrong type its default, in place. Answers whether anything that stood there was
 * dropped. Members that nobody knows stay.
 */
export function applyRules(members: Members, rules: Record<string, Rule>): boolean {
  const unfit = Object.entries(rules).filter(([name, [fits]]) => !fits(members[name]));
  const dropsSomething = unfit.some(([name]) => members[name] != null);
  for (const [name, [, otherwise]] of unfit) {
    if (otherwise === undefined) delete members[name];
    else members[name] = structuredClone(otherwise);
  }
  return dropsSomething;
}
