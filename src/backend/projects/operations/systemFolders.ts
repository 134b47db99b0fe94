import { isInside, resolveRealAncestorPath } from '../../paths/containment';

const AT_THE_ROOT = [
  ...['bin', 'boot', 'dev', 'etc', 'home', 'lib', 'lib32', 'lib64', 'libx32', 'media', 'mnt', 'opt', 'proc'],
  ...['root', 'run', 'sbin', 'srv', 'sys', 'tmp', 'usr', 'var'],
  ...['Applications', 'Library', 'System', 'Users', 'Volumes', 'cores', 'private'],
];
/** Nobody's project lies in these, at any depth. */
const WITH_ALL_BELOW = ['boot', 'dev', 'etc', 'proc', 'sys'];

/** Whether a real path is a folder that the system itself needs. On Windows these names are free: `C:\dev` is a user's. */
export function isSystemFolder(folder: string, platform = process.platform): boolean {
  if (platform === 'win32') return false;
  const place = (name: string) => resolveRealAncestorPath(`/${name}`);
  return (
    AT_THE_ROOT.some((name) => place(name) === folder) ||
    WITH_ALL_BELOW.some((name) => isInside(place(name), folder))
  );
}
