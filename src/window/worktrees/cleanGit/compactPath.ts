import { t } from '../../../shared/language';

const MOST_SEGMENTS = 3;
const MOST_CHARACTERS = 52;

/** A folder in few words: from the repository's root where it lies there, else by its end. */
export function formatCompactWorktreePath(path: string, repoRoot: string): string {
  if (!path) return '';
  const slashed = path.replaceAll('\\', '/');
  const root = repoRoot.replaceAll('\\', '/').replace(/\/+$/, '');
  if (slashed === root) return t('gitClean.repoRoot', { name: root.split('/').at(-1) || root });
  if (root && slashed.startsWith(`${root}/`)) return `.${slashed.slice(root.length)}`;
  const inHome = /^\/Users\/[^/]+\/(.+)$/.exec(slashed)?.[1];
  if (inHome) return `~/${inHome}`;
  const segments = slashed.split('/').filter(Boolean);
  const isLong = segments.length > MOST_SEGMENTS && slashed.length > MOST_CHARACTERS;
  return isLong ? `…/${segments.slice(-2).join('/')}` : path;
}
