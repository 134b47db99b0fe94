// What a model sends has been checked by nobody: these read a member that may be anything.

export function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function textsOf(value: unknown): string[] {
  return listOf(value).filter((entry) => typeof entry === 'string');
}

export function wholeNumber(value: unknown, range: { least: number; most: number; usual: number }): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return range.usual;
  return Math.min(range.most, Math.max(range.least, Math.round(value)));
}
