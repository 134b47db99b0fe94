/** The end of a folder's path, as much as a bar has room for. */
export function formatCompactPath(path: string): string {
  if (!path) return '~';
  const trimmed = path.replace(/\/+$/, '');
  const parts = trimmed.split('/').filter(Boolean);
  return parts.length <= 2 ? trimmed || path : `…/${parts.slice(-2).join('/')}`;
}
