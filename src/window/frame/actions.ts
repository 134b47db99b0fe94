import { createContext, useContext } from 'react';
import type { WorkbenchPersona } from '../../shared/persona';
import type { EnrichedProject } from '../../shared/projects/records';
import type { QuickAction } from '../../shared/settings/records';
import type { AgentType, PermissionDecision } from '../../shared/terminals/records';
import type { DockTab, LayoutMode } from '../../shared/workspace';
import type { WorkbenchList } from '../state/settings';

/** What the frame asks of the window. It only draws; whoever mounts it says what each press does. */
export interface FrameActions {
  // Views
  onOpenProjectHub(addProject?: boolean): void;
  onOpenWorkspace(): void;
  onOpenDashboard(): void;
  onOpenBoardDoctor(): void;
  onOpenSettings(category?: string): void;

  // The window itself
  onOpenPersonaWindow(persona: WorkbenchPersona): void;
  onOpenAbout(): void;
  onOpenSetup(): void;
  onOpenGuideTours(): void;
  onToggleGuidePanel(): void;
  /** Explains a region of the window, or stops explaining it. */
  handleOpenPanelOverview(panelId: string): void;

  // Projects
  onSelectProjectContext(projectId: string, targetId?: string): void;
  /** A press on a project's name in the sidebar. */
  selectProjectGroup(projectId: string): void;
  openProjectSettings(project: EnrichedProject): void;
  /** Answers why the project keeps its stack, or nothing. */
  handleChangeActiveProjectLang(lang: string): Promise<string | undefined>;

  // Terminals
  openNewSession(agentType?: AgentType, projectId?: string): void;
  handleSelectSession(sessionId: string): void;
  /** Selects it and gives its terminal the keyboard. */
  openSession(sessionId: string): void;
  handleToggleSplitVisibility(sessionId: string): void;
  handleRenameSession(sessionId: string, title: string): void;
  handleCloseSession(sessionId: string): void;
  openAgentResult(sessionId: string, mode: 'handover' | 'copy' | 'summary'): void;
  /** Answers the question that a terminal shows now; false when it was another one meanwhile. */
  answerPermission(sessionId: string, decision: PermissionDecision): Promise<boolean>;
  handleChangeLayoutMode(mode: LayoutMode): void;
  /** Types a command for the user, who presses Enter. */
  handleSendCommandToActiveTerminal(command: string): void;

  /** Reads the saved terminals again after it failed. */
  restoreWorkspace(): void;

  // Docks and quick actions
  handleToggleCodingPanel(panel: 'terminals' | DockTab): void;
  handleExecuteQuickAction(action: QuickAction): void;
  editQuickActions(): void;

  /** Changes a list of the workbench's settings. */
  persistWorkbenchArraySetting(
    key: WorkbenchList,
    change: (items: readonly string[]) => readonly string[],
  ): void;
  /** Opens the goals of the Autopilot or its report, at one run when it is named. */
  openAutopilot(goalRunId?: string, tab?: 'goals' | 'report'): void;
}

const FrameActionsContext = createContext<FrameActions | null>(null);

export const FrameActionsProvider = FrameActionsContext.Provider;

export function useFrameActions(): FrameActions {
  const actions = useContext(FrameActionsContext);
  if (!actions) throw new Error('The frame is drawn outside its actions');
  return actions;
}
