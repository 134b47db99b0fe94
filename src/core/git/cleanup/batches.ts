import { THOROUGH } from './ownCommits';

/** Where git fails it is asked for fewer: one broken commit must not hide what the others are. */
export async function inBatches<T, R>(
  items: T[],
  ask: (batch: T[]) => Promise<R[] | undefined>,
): Promise<R[]> {
  if (items.length === 0) return [];
  const answer = await ask(items);
  if (answer || items.length === 1) return answer ?? [];
  const half = Math.ceil(items.length / 2);
  return [...(await inBatches(items.slice(0, half), ask)), ...(await inBatches(items.slice(half), ask))];
}

export const linesOf = (text: string) => text.split('\n').filter(Boolean);
/** Git reads a list of any length from its input. */
export const withInput = (lines: string[]) => ({ ...THOROUGH, input: Buffer.from(`${lines.join('\n')}\n`) });
