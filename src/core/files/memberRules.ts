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
  let dropsSomething = false;
  // Without iterators: the goal file has a hundred thousand members, and the start waits for it.
  for (const name in rules) {
    const rule = rules[name];
    const stored = members[name];
    if (!rule || rule[0](stored)) continue;
    if (stored != null) dropsSomething = true;
    if (rule[1] !== undefined) members[name] = structuredClone(rule[1]);
    else if (name in members) delete members[name];
  }
  return dropsSomething;
}
