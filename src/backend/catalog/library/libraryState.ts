import { statOf } from '../../paths/fileTests';
import { docLibraryManifestsDir } from './library';

/** A file system's clock moves by steps: a second change within one step would not show. */
const CLOCK_STEP_MS = 2000;

/**
 * Differs after any change of a document: each manifest is replaced whole, so their folder's time tells. Nothing
 * while the next change might not show.
 */
export function libraryState(): string | undefined {
  const folder = docLibraryManifestsDir();
  const status = statOf(folder);
  if (!status || Math.abs(Date.now() - status.mtimeMs) <= CLOCK_STEP_MS) return undefined;
  return `${folder} ${status.ino} ${status.mtimeMs}`;
}
