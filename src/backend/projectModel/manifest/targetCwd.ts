/** Whether a value names a working folder inside the project. None at all stands for the project's own folder. */
export function isValidTargetCwd(value: unknown): boolean {
  return value === undefined || value === null || segmentsOf(value) !== undefined;
}

/** The working folder as "src/app"; "." for the project's own folder and for whatever names none inside it. */
export function normalizeTargetCwd(value: unknown): string {
  return segmentsOf(value)?.join('/') || '.';
}

function segmentsOf(value: unknown): string[] | undefined {
  if (typeof value !== 'string' || value.includes('\0')) return undefined;
  const path = value.trim().replaceAll('\\', '/');
  if (/^(\/|[A-Za-z]:)/.test(path)) return undefined;
  const segments = path.split('/').filter((segment) => segment !== '' && segment !== '.');
  return segments.includes('..') ? undefined : segments;
}
