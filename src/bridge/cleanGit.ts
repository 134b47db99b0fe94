import { CLEAN_GIT_PROGRESS } from '../shared/contract/members';
import type { ReportingMembers } from '../shared/contract/packedMembers';
import type { CleanGitRequest } from '../shared/git/cleanGit';
import type { CorePort } from './corePort';

type Listener = (progress: unknown) => void;

/** The requests that report while they run. A callback cannot travel: an id does, and each report names it. */
export function cleanGitMembers(port: CorePort) {
  let cleanGitRequestSeq = 0;

  async function withCleanGitProgress<K extends keyof ReportingMembers>(
    name: K,
    onProgress: Listener | undefined,
    argsWith: (requestId?: string) => ReportingMembers[K],
  ): Promise<unknown> {
    if (!onProgress) return port.request(name, argsWith());
    const id = `clean-git-${Date.now()}-${++cleanGitRequestSeq}`;
    const unsubscribe = port.subscribe(CLEAN_GIT_PROGRESS, (event) => {
      if (isReport(event) && event.requestId === id) onProgress(event.progress);
    });
    return port.request(name, argsWith(id)).finally(unsubscribe);
  }

  return {
    inspectCleanGit: (projectPath: string, fetchRemote = true, onProgress?: Listener) =>
      withCleanGitProgress('inspectCleanGit', onProgress, (requestId) => [
        { projectPath, fetchRemote, requestId },
      ]),
    executeCleanGit: (request: CleanGitRequest, onProgress?: Listener) =>
      withCleanGitProgress('executeCleanGit', onProgress, (requestId) => [request, requestId]),
  };
}

const isReport = (event: unknown): event is { requestId: unknown; progress: unknown } =>
  typeof event === 'object' && event !== null && 'requestId' in event && 'progress' in event;
