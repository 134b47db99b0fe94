/*
 * Serves a page's requests about git worktrees, their cleanup, feature issues and project checks.
 * Loosely typed arguments are brought into shape here and then passed to the git and feature
 * modules, some of which are loaded on demand. The handlers share the `overviews` cache: whatever
 * may change worktrees has to invalidate it, or the next overview could show an old state. Cleanup
 * additionally reports progress to the window that asked.
 */
import { CLEAN_GIT_PROGRESS } from '../../../shared/contract/members';
import type { WorktreeCreateRequest } from '../../../shared/git/worktrees';
import { textList, textOf } from '../../../shared/jsonValues';
import type { Caller, RequestHandlers } from '../../app/requests';
import type { CompanionSessions } from '../../app/windows/companionSessions';
import type { CleanGitOptions } from '../../git/cleanup/cleanGit';
import { getWorktreeCreateOptions } from '../../git/createOptions';
import { checkNewWorktree, createWorktree } from '../../git/createWorktree';
import type { WorktreeOverviews } from '../../git/worktreeOverviews';
import type { PtyManager } from '../../terminals/ptyManager';

export interface WorktreeServices {
  overviews: WorktreeOverviews;
  companions: Pick<CompanionSessions, 'collectCompanionSessionsFor'>;
  terminals: Pick<PtyManager, 'getActiveSessionCwdsLive'>;
  defaultCwd: string;
}

export function worktreeRequests({ overviews, companions, terminals, defaultCwd }: WorktreeServices) {
  // Options common to inspecting and executing a cleanup, bound to the calling window so that
  // progress returns to it.
  const cleanupFor = ({ window }: Caller, requestId: unknown): CleanGitOptions => ({
    // Passed as a function, so the folders in use are looked up when the cleanup asks for them and
    // not when the request arrives.
    activeTerminalCwds: () => terminals.getActiveSessionCwdsLive(),
    onProgress: (progress) => {
      // Without a request id the page could not match the progress to its request, so nothing is
      // sent. A failed send is swallowed: it must neither stop the cleanup nor surface as an
      // unhandled rejection.
      if (requestId) window.send(CLEAN_GIT_PROGRESS, { requestId, progress }).catch(() => {});
    },
  });
  return {
    // The cache is bypassed only by a literal true for `force`. Companion sessions are collected
    // after the overview has resolved, for the caller's persona.
    getWorktreeOverview: async ({ persona }, { projectPath, force }) => ({
      ...(await overviews.getWorktreeOverview(textOf(projectPath), force === true)),
      companionSessions: companions.collectCompanionSessionsFor(persona),
    }),
    getWorktreeCreateOptions: (_caller, { projectPath }) => getWorktreeCreateOptions(textOf(projectPath)),
    createWorktree: async (_caller, request) => {
      const result = await createWorktree(creationOf(request));
      // A refused creation leaves the cached overview in place.
      if (result.ok) overviews.invalidateWorktreeCache();
      return result;
    },
    checkNewWorktree: (_caller, request) => checkNewWorktree(creationOf(request)),
    inspectCleanGit: async (caller, { projectPath, fetchRemote, requestId }) => {
      // Loaded when first needed; the import at the top of the file brings in a type alone and
      // loads nothing at run time. Later calls get the same module from the loader's cache.
      const { inspectCleanGit } = await import('../../git/cleanup/cleanGit');
      // Fetching is on unless switched off: a missing `fetchRemote` counts as true, and only false
      // itself disables it.
      const options = { ...cleanupFor(caller, requestId), fetchRemote: fetchRemote !== false };
      // An empty project path falls back to the default folder.
      return inspectCleanGit(textOf(projectPath) || defaultCwd, options);
    },
    executeCleanGit: async (caller, request, requestId) => {
      const { executeCleanGit } = await import('../../git/cleanup/cleanGit');
      // The flags that widen the cleanup need a literal true; a missing value, 1 or "true" leaves
      // them off.
      const chosen = {
        projectPath: textOf(request?.projectPath),
        worktreePaths: textList(request?.worktreePaths),
        worktreeHeads: request?.worktreeHeads,
        pruneStaleWorktrees: request?.pruneStaleWorktrees === true,
        branchNames: textList(request?.branchNames),
        cleanRuntimeFiles: request?.cleanRuntimeFiles === true,
      };
      // `finally` clears the cache after a rejection too, since a cleanup that failed midway may
      // already have removed something. The result or error passes through unchanged.
      return executeCleanGit(chosen, cleanupFor(caller, requestId)).finally(() =>
        overviews.invalidateWorktreeCache(),
      );
    },
    getFeatureIssue: async (_caller, request) => {
      const { getFeatureIssue } = await import('../../features/featureIssues');
      return getFeatureIssue(textOf(request?.projectPath), textOf(request?.reference));
    },
    createFeatureIssue: async (_caller, request) => {
      const { createFeatureIssue } = await import('../../features/featureIssues');
      return createFeatureIssue(textOf(request?.projectPath), textOf(request?.title), textOf(request?.body));
    },
    getProjectChecks: async (_caller, projectPath, selectedPath) => {
      const { readProjectChecks } = await import('../../features/projectChecks');
      return readProjectChecks(textOf(projectPath), textOf(selectedPath) || undefined);
    },
  } satisfies RequestHandlers;
}

/**
 * Gives checking and creating the same reading of a request, so a check applies to exactly what a
 * creation would use. A missing request is tolerated, and `useExistingBranch` stays false unless
 * it is literally true.
 */
const creationOf = (request?: Partial<WorktreeCreateRequest>): WorktreeCreateRequest => ({
  projectPath: textOf(request?.projectPath),
  branchName: textOf(request?.branchName),
  useExistingBranch: request?.useExistingBranch === true,
  baseRef: textOf(request?.baseRef),
  worktreePath: textOf(request?.worktreePath),
});
