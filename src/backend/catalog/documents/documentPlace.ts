import { isSafeDocRelPath } from '../../../shared/documents/safeNames';
import { resolveContainedPath } from '../../paths/containment';
import { resolveRealPath } from '../../paths/realPath';

/** The place of a document in a project; nothing for a path that is unsafe or passes a link. */
export function resolveContainedDocDestination(projectDir: string, rawRelPath: string): string | undefined {
  if (!isSafeDocRelPath(rawRelPath)) return undefined;
  return resolveContainedPath(resolveRealPath(projectDir), rawRelPath.trim());
}
