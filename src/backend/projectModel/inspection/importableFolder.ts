/*
 * Takes a typed path through a chain of checks and returns the folder's real path, or a failure
 * with a branch and a message. Their order matters: the path must exist before it can be tested as
 * a folder, and it is resolved before it is compared with protected places.
 */
import { existsSync } from 'node:fs';
import { access, constants } from 'node:fs/promises';
import { homedir } from 'node:os';
import { parse, resolve } from 'node:path';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import { expandHome } from '../../paths/expandHome';
import { isDir } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';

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
  if (typed === '') return invalid(uiText('Select or enter an existing local project directory.'));
  if (!existsSync(typed))
    return invalid(
      uiText('Directory not found: {p0}. Check the path or use Create New from Configuration.', {
        p0: typed,
      }),
    );
  if (!isDir(typed))
    return invalid(
      uiText("The selected path is a file: {p0}. Select the project's root directory.", { p0: typed }),
    );

  const folder = resolveRealPath(typed);
  // Comparing both the resolved and the typed path also catches a link that leads to the home
  // directory.
  const isProtected = [folder, resolve(typed)].some((place) => protectedFolders(folder).includes(place));
  if (isProtected)
    return invalid(
      uiText('The filesystem root or home directory ({p0}) cannot be imported as a project.', { p0: folder }),
      '1A_PROTECTED_ROOT',
    );
  // `access` rejects when writing is not allowed; both outcomes become a boolean, so the refusal
  // is returned and not thrown.
  const isWritable = await access(folder, constants.W_OK).then(
    () => true,
    () => false,
  );
  return isWritable
    ? folder
    : invalid(
        uiText('Directory is not writable: {p0}. Cannot add the Pelm harness and settings.', { p0: folder }),
        '1A_UNWRITABLE',
      );
}

const protectedFolders = (folder: string) => [parse(folder).root, homedir(), resolveRealPath(homedir())];
