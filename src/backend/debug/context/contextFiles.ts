import { replaceFile } from '../../../node/replaceFile';
import { Turns } from '../../../shared/turns';
import { resolveContainedPath } from '../../paths/containment';
import { resolveRealPath } from '../../paths/realPath';
import { debug_runtime_rel } from '../runtime/runtimeFolder';

export const DEBUG_CONTEXT_FILENAME = 'debug-context.json';
export const DEBUG_SCREENSHOT_FILENAME = 'preview-screen.png';

/** A runtime folder, which may not be there yet. */
export interface RuntimePlace {
  /** The project's real path. */
  root: string;
  /** The folder's path in the project. */
  rel: string;
  /** Its real path; nothing when a link is on the way. */
  folder: string | undefined;
}

export function runtimePlace(projectDir: string, targetId?: string): RuntimePlace {
  const root = resolveRealPath(projectDir);
  const rel = debug_runtime_rel(targetId);
  return { root, rel, folder: resolveContainedPath(root, rel) };
}

/** A file in the folder; nothing when a link is on the way. */
export function runtimeFile({ folder }: RuntimePlace, name: string): string | undefined {
  return folder && resolveContainedPath(folder, name);
}

/** Failures, windows and cleaning meet in the same few files. */
export const contextTurns = new Turns();

/** Stores a picture that came as Base64 text, with or without the head of a data address. Answers whether it did. */
export async function saveScreenshot(place: RuntimePlace, base64: string): Promise<boolean> {
  const file = runtimeFile(place, DEBUG_SCREENSHOT_FILENAME);
  const content = Buffer.from(base64.replace(/^data:image[^,]*,/, ''), 'base64');
  if (!file || content.length === 0) return false;
  return replaceFile(file, content).then(
    () => true,
    () => false,
  );
}
