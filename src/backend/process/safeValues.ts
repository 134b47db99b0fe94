/** An id of a target or application that may stand in a file name, a command or a board path. */
export function isSafeTargetIdToken(id: unknown): id is string {
  return typeof id === 'string' && /^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/.test(id);
}

/** An absolute path on the board that cannot climb out of the folder it names. */
export function isSafeRemoteAbsPath(path: unknown): path is string {
  if (typeof path !== 'string') return false;
  const trimmed = path.trim();
  return trimmed.startsWith('/') && !/[\0\r\n\\]/.test(trimmed) && !trimmed.split('/').includes('..');
}

export function isSafeHttpUrl(url: unknown): url is string {
  if (typeof url !== 'string') return false;
  const trimmed = url.trim();
  if (/[\s\0]/.test(trimmed) || !URL.canParse(trimmed)) return false;
  const { protocol, hostname } = new URL(trimmed);
  return (protocol === 'http:' || protocol === 'https:') && hostname !== '';
}
