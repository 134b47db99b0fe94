import type { GoalCommand, GoalRun } from '../autopilot/goalRuns';
import type { CleanGitRequest } from '../git/cleanGit';
import type { JsonValue, OnboardingResetScope } from '../settings/records';
import type { AgentType, PermissionDecision } from '../terminals/records';

/**
 * What reaches the core of those members of the bridge object that do not hand their parameters on one by one: by
 * member, the arguments that travel.
 */
export interface PackedMembers {
  writePty: [{ sessionId: string; data: string }];
  resizePty: [{ sessionId: string; cols: number; rows: number }];
  respondPermission: [{ sessionId: string; decision: PermissionDecision; promptId?: number }];
  launchAgent: [{ sessionId: string; agentType: AgentType; customArgs?: string }];
  openPersonaWindow: [{ persona: string; projectId?: string; menuAction?: string }];
  updateSettingPath: [{ path: string[]; value: JsonValue }];
  resetSettingPath: [{ path?: string[] }];
  saveRawSettings: [{ rawText: string }];
  saveQuickActions: [{ rawText: string }];
  markTourSeen: [{ tourKey: string }];
  resetOnboardingState: [{ scope?: OnboardingResetScope }];
  recordGuidePanelVisit: [{ panelId?: string }];
  getWorktreeOverview: [{ projectPath: string; force: boolean }];
  getWorktreeCreateOptions: [{ projectPath: string }];
  notifyProjectsChanged: [];
}

/** The same for the members that take a callback for their progress: an id travels in its place. */
export interface ReportingMembers {
  inspectCleanGit: [{ projectPath: string; fetchRemote: boolean; requestId?: string }];
  executeCleanGit: [request: CleanGitRequest, requestId?: string];
}

/** What the core sends for those events whose payload the bridge puts together. */
export interface PackedEvents {
  /** The ids of all runs in their order, and the runs that have changed. The whole list may be megabytes. */
  onAutopilotGoalRunsUpdated: { order: string[]; changed: PackedRun[] };
}

/** Of a command that is as it was sent before, only the id travels. */
export type PackedRun = Omit<GoalRun, 'commands'> & { commands: (GoalCommand | string)[] };
