import { DEFAULT_APP_ABOUT_INFO } from '../../shared/appInfo';
import type { CodingArea } from '../../shared/contract/codingArea';
import { failedCleanup, failedInspection } from '../../shared/git/cleanGit';
import { emptyGuideMemory } from '../../shared/guide/memory';
import { DEFAULT_ONBOARDING_STATE as newcomer } from '../../shared/settings/onboarding';
import type { WorkspaceState } from '../../shared/workspace';
import { DEFAULT_BACKEND_URL } from '../state/projects/backendClient';
import { echoTerminal } from './echoTerminal';
import { StoredText } from './pageStorage';
import { providerMembers } from './providers';
import { QUICK_ACTIONS_PATH, quickActionMembers } from './quickActions';
import { SETTINGS_PATH, settingsMembers } from './settings';

/** Lets the page run in a plain browser, without the desktop shell: settings and workspace stay in the browser. */
export function installBrowserCodingAreaFallback(): void {
  // An existing `codingArea` is left untouched, so a second call changes nothing either.
  if (typeof window === 'undefined' || window.codingArea) return;
  window.codingArea = {
    ...settingsMembers,
    ...quickActionMembers,
    ...workspaceMembers,
    ...echoTerminal(),
    ...providerMembers,
    ...onboardingMembers,
    ...guideMembers,
    ...refusals,
    ...offlineAnswers,
    ...silentMembers,
  };
}

const storedWorkspace = new StoredText('workspace');

const workspaceMembers: Partial<CodingArea> = {
  loadWorkspace: async () => {
    try {
      // With nothing stored, the text "null" is parsed and gives null; broken JSON ends in the
      // same result through the catch. The cast checks nothing, so the shape is taken as it was
      // saved.
      return JSON.parse(storedWorkspace.read() ?? 'null') as WorkspaceState | null;
    } catch {
      return null;
    }
  },
  saveWorkspace: async (state) => {
    try {
      storedWorkspace.write(JSON.stringify(state));
    } catch {
      // Nothing more can be kept here.
    }
    return true;
  },
};

const onboardingMembers: Partial<CodingArea> = {
  getOnboardingState: async () => newcomer,
  // The patch is laid over the fixed starting state and kept nowhere. After an update,
  // `getOnboardingState` still gives the state of a newcomer.
  updateOnboardingState: async (patch) => ({ ...newcomer, ...patch }),
  // The answer holds this one tour only, not those marked before it.
  markTourSeen: async (tour) => ({ ...newcomer, seenTours: { [tour]: Date.now() } }),
  resetOnboardingState: async () => newcomer,
};

/**
 * Makes a method that ignores its arguments and resolves to a refusal, so callers handle it like
 * an answer and need no catch. `as const` keeps `ok` typed as the literal false, which tells a
 * refusal from a success.
 */
const refuse = (error: string) => async () => ({ ok: false as const, error });
const refuseAdvancedMode = refuse('Autopilot Advanced Mode requires the desktop application.');

const refuseGuide = refuse('Guide assistant requires the desktop application.');

const guideMembers: Partial<CodingArea> = {
  guideChatSend: refuseGuide,
  guideChatSuggestSamples: refuseGuide,
  // With sending refused there is nothing to stop or reset, so these just resolve.
  guideChatStop: async () => {},
  guideChatReset: async () => {},
  guideChatSuggestSamplesStop: async () => {},
  getGuideMemory: async () => emptyGuideMemory(),
  clearGuideMemory: async () => emptyGuideMemory(),
  // The visit is not recorded; the memory that comes back stays empty.
  recordGuidePanelVisit: async () => emptyGuideMemory(),
};

/** What only the desktop application can do. */
const refusals: Partial<CodingArea> = {
  getAgentResult: refuse('PTY capture requires the desktop application.'),
  // Written out because its answer also carries an `outcome`, which `refuse` does not supply.
  handoverAgentResult: async () => ({
    ok: false,
    outcome: 'rejected',
    error: 'Handover requires the desktop application.',
  }),
  summarizeAgentActivity: refuse('Activity summary requires the desktop application.'),
  capturePreviewRect: refuse('Preview capture requires the desktop application.'),
  getFeatureIssue: refuse('New feature requires the desktop application.'),
  createFeatureIssue: refuse('New feature requires the desktop application.'),
  // The branch names come after the spread, so they replace any that the failed inspection sets
  // itself.
  inspectCleanGit: async (projectPath) => ({
    ...failedInspection(projectPath, 'Git inspection requires the desktop application.'),
    baseRef: 'origin/main',
    currentBranch: 'main',
  }),
  executeCleanGit: async () => failedCleanup('Git clean requires the desktop application.'),
  draftAutopilotPlan: refuseAdvancedMode,
  reviseAutopilotPlan: refuseAdvancedMode,
  editAutopilotPlan: refuseAdvancedMode,
  resolveAutopilotGoalDecision: refuseAdvancedMode,
  // Names the path along with the error, which the plain refusals lack.
  openSettingsFile: async () => ({
    ok: false,
    path: SETTINGS_PATH,
    error: 'Switch JSON Editor to "internal" when testing in a web browser.',
  }),
  openQuickActionsFile: async () => ({
    ok: false,
    path: QUICK_ACTIONS_PATH,
    error: 'External editor requires the desktop application.',
  }),
  // The two permission answers differ in shape: this one is an object that reports the request as
  // stale, the next a bare boolean.
  respondDashboardPermission: async () => ({ ok: false, stale: true }),
  respondPermission: async () => false,
};

/**
 * Fixed answers that let the page carry on: null reads as nothing chosen, an empty list as nothing
 * to show, and true as done although nothing happened.
 */
const offlineAnswers: Partial<CodingArea> = {
  getDefaultCwd: async () => '.',
  getStudioBackendUrl: async () => DEFAULT_BACKEND_URL,
  selectDirectory: async () => null,
  chooseExternalEditor: async () => null,
  getFileProblems: async () => [],
  killPty: async () => true,
  launchAgent: async () => true,
  setAutopilotEnabled: async () => true,
  setAutopilotGoal: async () => true,
  cancelAutopilotPlanDraft: async () => true,
  listAutopilotGoalDecisions: async () => [],
  getAutopilotReport: async () => [],
  clearAutopilotReport: async () => true,
  getHandoverRecipients: async () => [],
  getOperationAuditLog: async () => ({ entries: [], totalBuffered: 0 }),
  setAppMenuLanguage: async () => true,
  getAppAboutInfo: async () => DEFAULT_APP_ABOUT_INFO,
  // A rejected clipboard write is turned into an answer with `ok: false`, so the promise does not
  // reject for it.
  copyAgentResult: (text) =>
    navigator.clipboard.writeText(text).then(
      () => ({ ok: true }),
      (error: unknown) => ({ ok: false, error: String(error) }),
    ),
  openExternalUrl: async (url) => {
    // With `noopener` the browser returns null whether or not a tab opened, so the answer cannot
    // tell and is `ok` in both cases.
    window.open(url, '_blank', 'noopener,noreferrer');
    return { ok: true };
  },
};

/**
 * Returns an unsubscribe function as a real subscription would, so that cleanup code can call it.
 */
const subscribeToNothing = () => () => {};

/**
 * This group is merged last. `onPtyData` must stay out of it, or the empty subscription would
 * replace the working one of `echoTerminal` and the terminals would show nothing.
 */
const silentMembers: Partial<CodingArea> = {
  resizePty: () => {},
  setKeymapRecording: () => {},
  ackGuideUiCommand: () => {},
  recordOperationAudit: () => {},
  onPtyStatus: subscribeToNothing,
  onFileProblems: subscribeToNothing,
  onPtyExit: subscribeToNothing,
  onFocusSession: subscribeToNothing,
  onOnboardingUpdated: subscribeToNothing,
  onGuideChatProgress: subscribeToNothing,
  onGuideMemoryUpdated: subscribeToNothing,
  onGuideUiCommand: subscribeToNothing,
  onAutopilotEnabledUpdated: subscribeToNothing,
  onAutopilotGoalDecisionsUpdated: subscribeToNothing,
  onAutopilotEntry: subscribeToNothing,
  onAppMenuAction: subscribeToNothing,
};
