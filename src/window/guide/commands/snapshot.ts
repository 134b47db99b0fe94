/*
 * Gathers one plain object out of the window's atoms: the active project and target, the view, the
 * docks, dialogs and layers that are open, and short lists of terminals and autopilot goals.
 * Everything is read with `store.get` during the call, so the result describes one moment and
 * subscribes to nothing. Sessions go through a helper that also works out the worktree from the
 * session's folder.
 */
import type { WorkspaceSession } from '../../../shared/workspace';
import { goalRunsAtom } from '../../autopilot/state/lists';
import { isSidebarCollapsedAtom } from '../../frame/cells';
import { dockStateAtom } from '../../frame/docks/dockCells';
import { hubModalStateAtom } from '../../hub/hubLink';
import { sessionsAtom, workbenchViewAtom } from '../../state/cells';
import type { WindowContext } from '../../state/context';
import { activeProjectAtom, activeTargetAtom, projectsAtom } from '../../state/projects/projects';
import { resolveSessionProjectId } from '../../state/sessions/sessionProject';
import { worktreeOfFolder, worktreeOverviewsAtom } from '../../worktrees/worktreeWatch';
import { activePanelOverviewAtom, guideHighlightAtom } from '../layers';
import { openDialogsAtom } from '../openDialogs';

/**
 * Both caps keep the head of their list and drop the rest without a sign: 15 sessions give 12
 * terminals.
 */
const MAX_TERMINALS = 12;
const MAX_GOALS = 8;

/** The window's description of itself for the guide's model. What is undefined here does not travel. */
export function buildUiStateSnapshot({ persona, store }: WindowContext) {
  const project = store.get(activeProjectAtom);
  const docks = store.get(dockStateAtom).open;
  const sessions = store.get(sessionsAtom).slice(0, MAX_TERMINALS);
  const goalRuns = store.get(goalRunsAtom).slice(0, MAX_GOALS);
  // Names go through `||`, so an empty one becomes undefined instead of travelling as an empty
  // string.
  return {
    at: Date.now(),
    persona,
    workbenchView: store.get(workbenchViewAtom),
    activeProjectId: project?.id,
    activeProjectName: project?.name || undefined,
    activeTargetId: store.get(activeTargetAtom)?.id,
    projectCount: store.get(projectsAtom).length,
    sidebarOpen: !store.get(isSidebarCollapsedAtom),
    bottomDockOpen: docks.bottom,
    rightDockOpen: docks.right,
    hubModal: { ...store.get(hubModalStateAtom) },
    openDialogs: store.get(openDialogsAtom),
    activePanelOverviewId: store.get(activePanelOverviewAtom) ?? undefined,
    activeHighlightComponentId: store.get(guideHighlightAtom)?.componentId,
    terminals: sessions.map((session) => describeTerminal(store, session)),
    autopilotGoals: goalRuns.map(({ id, tag, status, level, participants, projectName }) => ({
      id,
      tag,
      status,
      level,
      participantCount: participants.length,
      projectName: projectName || undefined,
    })),
  };
}

function describeTerminal(store: WindowContext['store'], session: WorkspaceSession) {
  const projects = store.get(projectsAtom);
  // The resolved id serves only to find the folder for the worktree lookup. The `projectId` in the
  // answer is the session's own and may be undefined although a project was resolved.
  const projectId = resolveSessionProjectId(session, projects);
  const path = projects.find(({ id }) => id === projectId)?.path;
  // Without a project path there is nothing to look up, and both worktree fields stay undefined.
  const worktree = path ? worktreeOfFolder(store.get(worktreeOverviewsAtom), path, session.cwd) : undefined;
  return {
    id: session.id,
    title: session.title,
    agentType: session.agentType,
    status: session.lastStatus ?? 'idle',
    projectId: session.projectId || undefined,
    worktreeName: worktree?.facts.name,
    worktreeBranch: worktree?.facts.branch ?? undefined,
  };
}
