import { atom } from 'jotai';
import { APP_VERSION_INFO, type AppAboutInfo } from '../../shared/appInfo';
import type { AutopilotEntry, GoalParticipantState } from '../../shared/autopilot/goalRuns';
import type { WorkbenchPersona } from '../../shared/persona';

// What only the frame remembers. None of it is saved.

export const personaAtom = atom<WorkbenchPersona>('kest-arm');
/** What the core says of the application; null until it has answered. */
export const aboutInfoAtom = atom<AppAboutInfo | null>(null);
export const displayVersionAtom = atom(
  (get) => get(aboutInfoAtom)?.displayVersion || APP_VERSION_INFO.displayVersion,
);

export const isAboutOpenAtom = atom(false);
export const isSidebarCollapsedAtom = atom(false);
export const showNotificationDrawerAtom = atom(false);
export const isGuidePanelOpenAtom = atom(false);

/** The menus of the frame. One is open at a time, and whoever sets null closes it. */
export type FrameMenu = 'application' | 'new-terminal' | 'status-bar' | 'terminal-card';
export const openMenuAtom = atom<FrameMenu | null>(null);
/** The menu of a project in the sidebar, which offers a new terminal. */
export const isProjectMenuOpenAtom = atom(false);

/** The session whose name is being typed. */
export const renamingSessionIdAtom = atom<string | null>(null);
/** A chord that waits for its next stroke, or what became of it. */
export const chordMessageAtom = atom<string | null>(null);

/** A running goal run, as far as the frame shows it. */
export interface GoalMark {
  id: string;
  tag: string;
  colorKey: string;
  goalText: string;
}

/** A session's part in a running goal run. */
export interface SessionGoal extends GoalMark {
  participantState: GoalParticipantState;
  pendingDecisionCount: number;
}

export interface ActiveGoalRun extends GoalMark {
  projectName: string;
  participantCount: number;
}

/** The Autopilot's report, newest first. */
export const autopilotEntriesAtom = atom<readonly AutopilotEntry[]>([]);
export const activeAutopilotGoalRunsAtom = atom<readonly ActiveGoalRun[]>([]);
export const sessionActiveGoalMapAtom = atom<ReadonlyMap<string, SessionGoal>>(
  new Map<string, SessionGoal>(),
);
/** Decisions of the Autopilot that wait for the user. */
export const totalPendingAutopilotDecisionsAtom = atom(0);
