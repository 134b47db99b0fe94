import { atom } from 'jotai';
import { AUTOPILOT_COLOR_PALETTE } from '../../../shared/autopilot/colors';
import type { GoalLevel, GoalMode } from '../../../shared/autopilot/goalRuns';
import type { AdvancedPlan } from '../../../shared/autopilot/plans';
import type { WorkspaceSession } from '../../../shared/workspace';
import { activeAutopilotGoalRunsAtom, sessionActiveGoalMapAtom } from '../../frame/cells';
import { activeProjectIdAtom, goalProjectIdAtom, projectsAtom } from '../../state/projects/projects';
import { registeredSessionsAtom } from '../../state/sessions/sessionLists';
import { sectionOf, settingsAtom } from '../../state/settings';
import { worktreeOfFolder, worktreeOverviewsAtom } from '../../worktrees/worktreeWatch';
import { activeRunsAtom, type Store } from '../state/lists';

export const GOAL_LEVELS: readonly GoalLevel[] = [1, 2, 3];

export interface Work {
  kind: 'drafting' | 'revising' | 'editing' | 'starting';
  since: number;
  /** A follow-up has filled the form since. */
  isOvertaken?: boolean;
}

export interface GoalForm {
  goalMode: GoalMode;
  goalText: string;
  colorKey: string;
  level: GoalLevel;
  allowAutoDeny: boolean;
  /** By session id. */
  selectedAgents: Record<string, boolean>;
  /** The project whose agents were last ticked for the user. */
  selectionScope: string | null;
  roleHints: Record<string, string>;
  /** The request that the form waits for; there is one at a time. */
  work: Work | null;
  draftPlan: AdvancedPlan | null;
  draftNotice: string | null;
  /** Why the plan comes from the project's files alone. */
  modelFault: string | null;
  reviseText: string;
  hostAcknowledged: boolean;
}

export const NO_DRAFT = {
  draftPlan: null,
  draftNotice: null,
  modelFault: null,
  reviseText: '',
  hostAcknowledged: false,
};

export const formAtom = atom<GoalForm>({
  goalMode: 'simple',
  goalText: '',
  colorKey: 'indigo',
  level: 2,
  allowAutoDeny: false,
  selectedAgents: {},
  selectionScope: null,
  roleHints: {},
  work: null,
  ...NO_DRAFT,
});

export const changeForm = (store: Store, change: Partial<GoalForm>) =>
  store.set(formAtom, (form) => ({ ...form, ...change }));

/** The active project, where the dialog was opened before any was known. */
export const projectIdAtom = atom((get) => get(goalProjectIdAtom) || get(activeProjectIdAtom));

/** The window's projects; while the backend has not listed them, those that the agents name. */
export const projectOptionsAtom = atom((get) => {
  const options = new Map(get(projectsAtom).map(({ id, name, path }) => [id, { id, name, path }]));
  for (const { agentType, projectId: id, projectFolder, cwd } of get(registeredSessionsAtom)) {
    if (id && agentType !== 'shell' && !options.has(id))
      options.set(id, { id, name: id, path: projectFolder || cwd });
  }
  return [...options.values()];
});

export const selectedProjectAtom = atom((get) =>
  get(projectOptionsAtom).find(({ id }) => id === get(projectIdAtom)),
);

/** The run that keeps the chosen project from having another. */
export const projectRunAtom = atom((get) => {
  const run = get(activeRunsAtom).find(({ projectId }) => projectId === get(projectIdAtom));
  return get(activeAutopilotGoalRunsAtom).find(({ id }) => id === run?.id);
});

export const projectCodingSessionsAtom = atom((get) =>
  get(registeredSessionsAtom).filter(
    ({ agentType, projectId }) => agentType !== 'shell' && projectId === get(selectedProjectAtom)?.id,
  ),
);

const runningAgentsAtom = atom((get) =>
  get(projectCodingSessionsAtom).filter((session) => !hasExited(session)),
);

/** Those that take part in no other goal. */
export const freeAgentsAtom = atom((get) =>
  get(runningAgentsAtom).filter(({ id }) => !get(sessionActiveGoalMapAtom).has(id)),
);

/** Also those that are still in a goal: when it ends, they are there for the next. */
export const tickedAgentsAtom = atom((get) =>
  get(runningAgentsAtom).filter(({ id }) => get(formAtom).selectedAgents[id]),
);

export const chosenAgentsAtom = atom((get) =>
  get(tickedAgentsAtom).filter((session) => get(freeAgentsAtom).includes(session)),
);

/** The worktree in which an agent of the chosen project works, as far as it is known. */
export const worktreeOfAgentAtom = atom((get) => {
  const projectPath = get(selectedProjectAtom)?.path ?? '';
  const overviews = get(worktreeOverviewsAtom);
  return ({ cwd }: WorkspaceSession) => worktreeOfFolder(overviews, projectPath, cwd)?.facts.path;
});

const hasExited = ({ lastStatus }: WorkspaceSession) =>
  lastStatus === 'exited' || lastStatus === 'agent_exited';

/** What every opening of the dialog sets anew. Mode, goal, role hints and a drafted plan stay. */
export function prepareComposer(store: Store): void {
  const runs = store.get(activeRunsAtom);
  const projects = store.get(projectOptionsAtom);
  const project =
    projects.find(({ id }) => id === store.get(activeProjectIdAtom)) ??
    projects.find(({ id }) => runs.every((run) => run.projectId !== id)) ??
    projects[0];
  const color = AUTOPILOT_COLOR_PALETTE.find(({ key }) => runs.every((run) => run.colorKey !== key));
  const experimental = sectionOf(store.get(settingsAtom), 'experimental');
  store.set(goalProjectIdAtom, project?.id ?? '');
  changeForm(store, {
    colorKey: color?.key ?? 'indigo',
    level: GOAL_LEVELS.find((level) => level === experimental.autopilot_last_level) ?? 2,
    allowAutoDeny: experimental.autopilot_allow_auto_deny === true,
    selectionScope: null,
  });
  tickDefaultAgents(store);
}

/** Ticks the running agents once for a project; from then on the ticks are the user's. */
export function tickDefaultAgents(store: Store): void {
  const { selectionScope, goalMode } = store.get(formAtom);
  const projectId = store.get(projectIdAtom);
  if (selectionScope === projectId) return;
  changeForm(store, {
    selectionScope: store.get(projectCodingSessionsAtom).length > 0 ? projectId : null,
    selectedAgents: ticksFor(store, goalMode, store.get(runningAgentsAtom)),
  });
}

/** A plan is checked in one worktree, so an advanced goal keeps only the agents beside the first. */
export function ticksFor(store: Store, mode: GoalMode, agents: WorkspaceSession[]): Record<string, boolean> {
  const worktreeOf = store.get(worktreeOfAgentAtom);
  const team = agents.filter(
    (agent) => mode === 'simple' || (agents[0] && worktreeOf(agent) === worktreeOf(agents[0])),
  );
  return Object.fromEntries(team.map(({ id }) => [id, true]));
}
