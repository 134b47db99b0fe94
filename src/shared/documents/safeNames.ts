/** Whether a value can be the id of an item: it becomes the name of a file. Blanks around it do not count. */
export function isSafeCatalogId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9][A-Za-z0-9._-]*$/.test(value.trim());
}

/** Whether a value names a Markdown file below a project's ".agents/docs". Blanks around it do not count. */
export function isSafeDocRelPath(value: unknown): value is string {
  if (typeof value !== 'string') return false;
  const segments = value.trim().split('/');
  return (
    segments.length >= 3 &&
    segments[0] === '.agents' &&
    segments[1] === 'docs' &&
    value.trim().endsWith('.md') &&
    isSafeRelativePath(value.trim())
  );
}

/** Whether a path of an outside record stays in the folder that it is meant for, on every system. */
export function isSafeRelativePath(path: string): boolean {
  return !/[\0\\:]/.test(path) && !path.split('/').some((segment) => ['', '.', '..'].includes(segment));
}
