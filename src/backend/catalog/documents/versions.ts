/** Negative, zero or positive as the first version is lower than, equal to or higher than the second. */
export function _compare_doc_versions(first: string, second: string): number {
  const [a, b] = [partsOf(first), partsOf(second)];
  for (let at = 0; at < Math.max(a.length, b.length); at += 1) {
    const difference = (a[at] ?? 0) - (b[at] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

/** A part such as "2a" counts as 2, one without a number as 0. */
function partsOf(version: string): number[] {
  return version.split('.').map((part) => Number.parseInt(part, 10) || 0);
}
