import { isInsideOrEqual, normalizeFsPath } from '../../shared/git/worktreePaths';

/** A folder as it fits into a line: what may be dimmed, and the last part, which counts. */
export interface DisplayCwdParts {
  prefix: string;
  leaf: string;
  text: string;
  full: string;
}

/** A folder relative to its project as "./src/…/io", any other one by its last two parts. */
export function formatDisplayCwd(folder: string, projectPath = ''): DisplayCwdParts {
  const [prefix, leaf] = folder ? partsOf(folder, projectPath) : ['', ''];
  return { prefix, leaf, text: prefix + leaf, full: folder };
}

function partsOf(folder: string, projectPath: string): [prefix: string, leaf: string] {
  const slashed = folder.replaceAll('\\', '/').replace(/\/+$/, '') || '/';
  const project = normalizeFsPath(projectPath);
  if (project && isInsideOrEqual(normalizeFsPath(folder), project)) {
    const names = slashed.slice(project.length).split('/').filter(Boolean);
    const leaf = names.pop();
    if (!leaf) return ['', './'];
    return [`./${names[0] ? `${names[0]}/` : ''}${names.length > 1 ? '…/' : ''}`, leaf];
  }
  const names = slashed.split('/').filter(Boolean);
  const leaf = names.at(-1) ?? slashed;
  if (names.length > 2) return [`…/${names.at(-2)}/`, leaf];
  const root = slashed.startsWith('/') && names.length > 0 ? '/' : '';
  return [names.length === 2 ? `${root}${names[0]}/` : root, leaf];
}

/** The last two parts of a folder. */
export function shortCwd(folder: string): string {
  const names = folder.split(/[/\\]+/).filter(Boolean);
  return names.length > 2 ? `…/${names.slice(-2).join('/')}` : folder;
}
