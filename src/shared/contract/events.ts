/*
 * Declares the two one-way directions of the contract between a window and the core. Messages are
 * methods whose parameters are the arguments, while events are properties whose type is the
 * payload. `codingArea.ts` turns each event property into a subscribing function, so renaming a
 * property here renames the subscription. Some members travel in another form, which
 * `packedMembers.ts` describes.
 */
import type { AgentInstallProgress } from '../agents/agentTools';
import type { CodexAuthState, ProviderStatus } from '../agents/providerStatus';
import type { OperationAuditEntry } from '../audit';
import type { AutopilotGoalTexts } from '../autopilot/answers';
import type { GoalDecision, UserDecision } from '../autopilot/decisions';
import type { AutopilotEntry, GoalRun } from '../autopilot/goalRuns';
import type { CompanionWorktreeSession } from '../git/worktrees';
import type { GuideProgressEvent } from '../guide/chat';
import type { GuideUiCommand, GuideUiCommandResult } from '../guide/commands';
import type { GuideMemoryState } from '../guide/memory';
import type { FileProblem } from '../settings/fileProblems';
import type { OnboardingState, QuickActionsSnapshot, SettingsSnapshot } from '../settings/records';
import type { PtyDataEvent, PtyExitEvent, PtyStatusEvent } from '../terminals/records';
import type { CompanionSessionsMigrated } from '../workspace';

/** What a window tells the core without waiting for an answer. */
export interface CodingAreaMessages {
  writePty(sessionId: string, data: string): void;
  resizePty(sessionId: string, cols: number, rows: number): void;
  setKeymapRecording(recording: boolean): void;
  notifyProjectsChanged(): void;
  ackGuideUiCommand(result: GuideUiCommandResult): void;
  /**
   * The type leaves out `id`, `at` and `persona`: the sender does not supply them.
   */
  recordOperationAudit(entry: Omit<OperationAuditEntry, 'id' | 'at' | 'persona'>): void;
}

/** What the core tells a window: subscription name to the payload that its callback receives. */
export interface CodingAreaEvents {
  onPtyData: PtyDataEvent;
  onPtyStatus: PtyStatusEvent;
  onPtyExit: PtyExitEvent;
  onFocusSession: string;
  onActivateProject: string;
  onAppMenuAction: string;
  onCompanionSessionsMigrated: CompanionSessionsMigrated;
  onCompanionWorktreeSessions: { sessions: CompanionWorktreeSession[] };
  onProjectsChanged: undefined;
  onSettingsUpdated: { snapshot: SettingsSnapshot; providerStatus: ProviderStatus };
  onProviderUpdated: { status: ProviderStatus; codexAuth: CodexAuthState };
  onFileProblems: FileProblem[];
  onAgentInstallProgress: AgentInstallProgress;
  onQuickActionsUpdated: QuickActionsSnapshot;
  onOnboardingUpdated: OnboardingState;
  onGuideChatProgress: GuideProgressEvent;
  onGuideMemoryUpdated: GuideMemoryState;
  onGuideUiCommand: GuideUiCommand;
  onAutopilotEntry: AutopilotEntry;
  onAutopilotCleared: undefined;
  /**
   * A callback receives the whole list, but the core sends the `PackedEvents` form, from which the
   * bridge has to put the list together. With runs a, b and c and a change in b, three ids travel
   * but only one run.
   */
  onAutopilotGoalRunsUpdated: GoalRun[];
  onAutopilotDecisionsUpdated: UserDecision[];
  onAutopilotGoalDecisionsUpdated: GoalDecision[];
  onAutopilotEnabledUpdated: { sessionId: string; enabled: boolean };
  onAutopilotGoalsUpdated: AutopilotGoalTexts;
}
