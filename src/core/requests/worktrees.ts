/*
 * Builds the request handlers for git worktrees and project checks. Arguments arrive unchecked, so
 * each passes through textOf or a strict comparison with true before other code gets it. Overviews
 * come from a shared service whose cache has to be invalidated when a worktree is added.
 */
import type { RequestHandlers } from '../app/requests';
import type { CompanionSessions } from '../app/windows/companionSessions';
import { getWorktreeCreateOptions } from '../git/createOptions';
import { createWorktree } from '../git/createWorktree';
import type { WorktreeOverviews } from '../git/worktreeOverviews';
import { textOf } from './textOf';

export interface WorktreeServices {
  overviews: WorktreeOverviews;
  companions: Pick<CompanionSessions, 'collectCompanionSessionsFor'>;
}

export function worktreeRequests({ overviews, companions }: WorktreeServices): RequestHandlers {
  return {
    // The companions are collected after the awaited overview, so they show the state at the time
    // of the answer.
    getWorktreeOverview: async ({ persona }, { projectPath, force }) => ({
      ...(await overviews.getWorktreeOverview(textOf(projectPath), force === true)),
      companionSessions: companions.collectCompanionSessionsFor(persona),
    }),
    getWorktreeCreateOptions: (_caller, { projectPath }) => getWorktreeCreateOptions(textOf(projectPath)),
    createWorktree: async (_caller, request) => {
      const result = await createWorktree({
        projectPath: textOf(request?.projectPath),
        branchName: textOf(request?.branchName),
        useExistingBranch: request?.useExistingBranch === true,
        baseRef: textOf(request?.baseRef),
        worktreePath: textOf(request?.worktreePath),
      });
      // A failed creation leaves the cache as it is.
      if (result.ok) overviews.invalidateWorktreeCache();
      return result;
    },
    getProjectChecks: async (_caller, projectPath, selectedPath) => {
      // The module is loaded at the first such request, not at start.
      const { readProjectChecks } = await import('../features/projectChecks');
      // Empty text counts as no selection.
      return readProjectChecks(textOf(projectPath), textOf(selectedPath) || undefined);
    },
  };
}
