/*
 * Turns the member names of the contract, which exist only as types, into arrays that running code
 * can loop over. Three records, one each for requests, messages and events, are typed by the name
 * unions of `codingArea.ts`, and their keys become the exported arrays. This happens once, when
 * the module loads. The value `true` carries no meaning, as only the keys are read.
 */
import type { EventName, MessageName, RequestName } from './codingArea';

// Written as records so that the compiler notices a member that is missing here or has no type.
const requests: Record<RequestName, true> = {
  getWindowPersona: true,
  openPersonaWindow: true,
  focusSessionWindow: true,
  getAppAboutInfo: true,
  setAppMenuLanguage: true,
  getDefaultCwd: true,
  getStudioBackendUrl: true,
  selectDirectory: true,
  openExternalUrl: true,
  syncSessionTitles: true,
  createPty: true,
  respondPermission: true,
  getTerminalProgram: true,
  killPty: true,
  launchAgent: true,
  loadWorkspace: true,
  saveWorkspace: true,
  getSettings: true,
  updateSettingPath: true,
  resetSettingPath: true,
  saveRawSettings: true,
  openSettingsFile: true,
  chooseExternalEditor: true,
  getQuickActions: true,
  saveQuickActions: true,
  resetQuickActions: true,
  openQuickActionsFile: true,
  getOnboardingState: true,
  updateOnboardingState: true,
  markTourSeen: true,
  resetOnboardingState: true,
  getWorktreeOverview: true,
  getWorktreeCreateOptions: true,
  createWorktree: true,
  getProjectChecks: true,
  getHandoffReports: true,
  getAgentDashboard: true,
  getDashboardProjectLinks: true,
  openDashboardProjectLink: true,
  suggestProjectMilestone: true,
  summarizeDashboardAgent: true,
  sendDashboardReply: true,
  respondDashboardPermission: true,
  openDashboardArtifact: true,
  getAgentResult: true,
  getHandoverRecipients: true,
  handoverAgentResult: true,
  selectAgentReply: true,
  copyAgentResult: true,
  summarizeAgentActivity: true,
  getAutopilotReport: true,
  clearAutopilotReport: true,
  getOperationAuditLog: true,
  capturePreviewRect: true,
  listNativeCaptureSources: true,
  captureNativeAppWindow: true,
};

/**
 * A name belongs in the record of its own kind: `createPty` has an answer and is a request, so the
 * compiler would reject it as a key here.
 */
const messages: Record<MessageName, true> = {
  writePty: true,
  resizePty: true,
  setKeymapRecording: true,
  notifyProjectsChanged: true,
  recordOperationAudit: true,
};

const events: Record<EventName, true> = {
  onPtyData: true,
  onPtyStatus: true,
  onPtyExit: true,
  onFocusSession: true,
  onActivateProject: true,
  onAppMenuAction: true,
  onCompanionSessionsMigrated: true,
  onCompanionWorktreeSessions: true,
  onProjectsChanged: true,
  onSettingsUpdated: true,
  onQuickActionsUpdated: true,
  onOnboardingUpdated: true,
  onAutopilotEntry: true,
  onAutopilotCleared: true,
};

/**
 * `Object.keys` is typed as `string[]`, hence the casts. They hold because the records are
 * literals, in which the compiler refuses a key that the contract does not know. The names keep
 * the order in which they are written above.
 */
export const REQUEST_NAMES = Object.keys(requests) as RequestName[];
export const MESSAGE_NAMES = Object.keys(messages) as MessageName[];
export const EVENT_NAMES = Object.keys(events) as EventName[];

/** Sent by the page when it subscribes to menu actions: from now on queued actions can be delivered. */
export const MENU_READY = 'menuReady';
