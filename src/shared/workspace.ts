import type { WorkbenchPersona } from './persona';
import type { AgentType, PtyStatus } from './terminals/records';

export type LayoutMode = 'tabs' | 'split-2' | 'split-3' | 'grid-4';
export type DockZone = 'bottom' | 'right';
export type DockTab = 'deploy' | 'output' | 'debug' | 'preview';

export interface DockLayout {
  panelPlacement: Record<DockTab, DockZone>;
  bottomDockOpen: boolean;
  rightDockOpen: boolean;
  activeBottomTab: DockTab;
  activeRightTab: DockTab;
  terminalsVisible: boolean;
}

/** The longest goal of the Autopilot, for one session or for all. */
export const GOAL_MAX_CHARS = 4000;

/** One saved terminal session of a window. */
export interface WorkspaceSession {
  id: string;
  title: string;
  agentType: AgentType;
  cwd: string;
  projectFolder?: string;
  projectId?: string;
  customArgs?: string;
  /** The first prompt of a newly launched agent; never stored. */
  initialPrompt?: string;
  autopilotEnabled?: boolean;
  autopilotGoal?: string;
  autoStartAgent?: boolean;
  createdAt: number;
  lastStatus?: PtyStatus;
  lastPromptSnippet?: string;
  scrollback?: string;
}

/** One persona window's saved workbench. Members that the core does not know are kept as they came. */
export interface WorkspaceState {
  version: 1;
  layoutMode: LayoutMode;
  activeSessionId: string | null;
  visiblePaneIds: string[];
  soundEnabled: boolean;
  desktopNotifyEnabled: boolean;
  autopilotGlobalGoal?: string;
  sessions: WorkspaceSession[];
  dockLayout?: DockLayout;
  hostDockLayout?: DockLayout;
}

export interface WorkspaceSaveOptions {
  /** Sessions that the window closed since its last save, or whose project is known nowhere. */
  discardedSessionIds?: string[];
  /** Their project is merely not on the list, which may be incomplete: the file as it was is kept, too. */
  keepsCopy?: boolean;
  /** Sessions that the window gives to the other persona, because their project belongs to it. */
  migratedCompanionSessions?: WorkspaceSession[];
}

export interface CompanionSessionsMigrated {
  persona: WorkbenchPersona;
  sessions: WorkspaceSession[];
}
