// What a model sends has been checked by nobody: these read a member that may be anything.

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function wholeNumber(value: unknown, range: { least: number; most: number; usual: number }): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return range.usual;
  return Math.min(range.most, Math.max(range.least, Math.round(value)));
}
