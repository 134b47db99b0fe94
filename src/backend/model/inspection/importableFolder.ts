/*
 * Decides whether a typed path can be taken as a project folder, and answers with its real path or
 * a failure that carries a branch code. The checks run from cheap to specific, and the first that
 * fails gives the message.
 */
import { existsSync } from 'node:fs';
import { access, constants } from 'node:fs/promises';
import { homedir } from 'node:os';
import { parse, resolve } from 'node:path';
import { type UiText, uiMessage } from '../../../shared/language/authoredText';
import { expandHome } from '../../paths/expandHome';
import { isDir } from '../../paths/fileTests';
import { resolveRealPath } from '../discovery/realPath';

export interface InspectionFailure {
  ok: false;
  branch?: string;
  error: UiText;
  is_empty?: true;
  path?: string;
}

/** The real path of a folder that can become a project, or why it cannot. */
export async function importableFolder(path: string): Promise<string | InspectionFailure> {
  const invalid = (error: UiText, branch = '1A_INVALID_PATH'): InspectionFailure => ({
    ok: false,
    branch,
    error,
  });
  const typed = expandHome(path.trim());
  if (typed === '') return invalid(uiMessage('ui.54359ff08635'));
  if (!existsSync(typed)) return invalid(uiMessage('ui.11182892b081', { p0: typed }));
  if (!isDir(typed)) return invalid(uiMessage('ui.68db300a3660', { p0: typed }));

  const folder = resolveRealPath(typed);
  // Both the real path and the path as typed are compared, so a link to the home folder is caught
  // too. Just exact matches count: '/' is refused, a folder below it is not.
  const isProtected = [folder, resolve(typed)].some((place) => protectedFolders(folder).includes(place));
  if (isProtected) return invalid(uiMessage('ui.7204bf130621', { p0: folder }), '1A_PROTECTED_ROOT');
  // access rejects instead of answering false, so both outcomes are mapped to a boolean.
  const isWritable = await access(folder, constants.W_OK).then(
    () => true,
    () => false,
  );
  return isWritable ? folder : invalid(uiMessage('ui.06fda262b9f9', { p0: folder }), '1A_UNWRITABLE');
}

const protectedFolders = (folder: string) => [parse(folder).root, homedir(), resolveRealPath(homedir())];
