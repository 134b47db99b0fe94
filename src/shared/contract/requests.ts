/*
 * Declares the calls that a window makes and the core answers, each as a plain signature with the
 * bare answer type. `codingArea.ts` wraps the answers in promises, so a caller can wait even for a
 * member declared with `void`. Failure has no single form: depending on the member it shows as
 * `ok: false`, as a boolean or as null. Some members need a value that an earlier answer brought,
 * such as a draft's revision or a snapshot's id, so their order matters. The parameters are those
 * of the window's call; `packedMembers.ts` tells where they travel as one object.
 */
import type {
  AgentEnvironment,
  AgentInstallRequest,
  AgentInstallResult,
  InstallDiagnosisRequest,
  InstallDiagnosisResult,
} from '../agents/agentTools';
import type {
  CodexCatalogRefreshResult,
  CodexLoginAnswer,
  InitialProviderSetupRequest,
  InitialProviderSetupResult,
  ModelListRequest,
  ModelListResult,
  ModelRefreshRequest,
  ModelRefreshResult,
  ProfileUpdateRequest,
  ProviderChange,
  ProviderCheckRequest,
  ProviderCheckResult,
  StartupReadiness,
} from '../agents/providerRequests';
import type { CodexAuthState, CodexLoginMethod, ProviderStatus } from '../agents/providerStatus';
import type { AppAboutInfo } from '../appInfo';
import type { OperationAuditQuery, OperationAuditQueryResult } from '../audit';
import type {
  AutopilotGoalTexts,
  DecisionAnswer,
  GoalChatConfirmResult,
  GoalChatSendResult,
} from '../autopilot/answers';
import type { GoalChatConfirmRequest, GoalChatSendRequest } from '../autopilot/chat';
import type {
  DecisionResolveRequest,
  GoalDecision,
  GoalDecisionResolveRequest,
  UserDecision,
} from '../autopilot/decisions';
import type { AutopilotEntry, GoalRun, GoalRunAnswer, GoalStartRequest } from '../autopilot/goalRuns';
import type {
  PlanDraftRequest,
  PlanDraftResult,
  PlanEditRequest,
  PlanReviseRequest,
} from '../autopilot/plans';
import type {
  CleanGitInspection,
  CleanGitProgressListener,
  CleanGitRequest,
  CleanGitResult,
} from '../git/cleanGit';
import type { FeatureIssueResult } from '../git/featureIssues';
import type { ProjectCheckReport } from '../git/projectChecks';
import type {
  SharedWorktreeOverview,
  WorktreeCheck,
  WorktreeCreateOptions,
  WorktreeCreateRequest,
  WorktreeCreateResult,
} from '../git/worktrees';
import type {
  GuideChatRequest,
  GuideChatResult,
  GuideSamplesRequest,
  GuideSamplesResult,
} from '../guide/chat';
import type { GuideMemoryState } from '../guide/memory';
import type { LanguagePack } from '../language/messages';
import type { WorkbenchPersona } from '../persona';
import type { FileProblem } from '../settings/fileProblems';
import type {
  JsonValue,
  OnboardingResetScope,
  OnboardingState,
  QuickActionsSnapshot,
  QuickActionsWriteResult,
  SettingsSnapshot,
} from '../settings/records';
import type {
  AgentDashboardRow,
  DashboardPermissionRequest,
  DashboardProjectLinks,
  DashboardSummaryAnswer,
  DashboardSummaryRequest,
  MilestoneSuggestion,
} from '../terminals/dashboard';
import type {
  AgentType,
  PermissionDecision,
  PtyCreateRequest,
  PtyCreateResult,
  TerminalProgram,
} from '../terminals/records';
import type {
  DashboardReplyRequest,
  DeliveryResult,
  HandoffReference,
  HandoffReport,
  HandoverRecipient,
  HandoverRequest,
  ResultAnswer,
  ResultScope,
  ResultSummary,
} from '../terminals/results';
import type { WorkspaceSaveOptions, WorkspaceState } from '../workspace';
import type { CaptureResult, CaptureSourcesResult, OpenFileResult, SettingsAnswer } from './records';

/** What a window may ask of the core, as the window calls it. Each member is one request with one handler in the core. */
export interface CodingAreaRequests {
  // Windows and application
  getWindowPersona(): WorkbenchPersona;
  /**
   * The options do not stay nested on their way: `PackedMembers` puts `projectId` and `menuAction`
   * beside `persona` in one object.
   */
  openPersonaWindow(
    persona: string,
    options?: { projectId?: string; menuAction?: string },
  ): { ok: true; persona: WorkbenchPersona };
  focusSessionWindow(sessionId: string): boolean;
  getAppAboutInfo(): AppAboutInfo;
  setAppMenuLanguage(pack: LanguagePack): boolean;
  getDefaultCwd(): string;
  getStudioBackendUrl(): string;
  selectDirectory(title?: string): string | null;
  /**
   * `error` is optional whatever `ok` says, so the type promises no reason with a failure and a
   * caller needs a text of its own for that case.
   */
  openExternalUrl(url: string): { ok: boolean; error?: string };

  // Terminals and workspace
  syncSessionTitles(sessions: { id: string; title: string }[]): void;
  createPty(request: PtyCreateRequest): PtyCreateResult;
  respondPermission(sessionId: string, decision: PermissionDecision, promptId?: number): boolean;
  /** Null for a terminal that has not started, or has ended. Its folder is named as the project's own path has it. */
  getTerminalProgram(sessionId: string, projectPath?: string): TerminalProgram | null;
  killPty(sessionId: string): boolean;
  launchAgent(sessionId: string, agentType: AgentType, customArgs?: string): boolean;
  loadWorkspace(): WorkspaceState | null;
  saveWorkspace(state: WorkspaceState, options?: WorkspaceSaveOptions): boolean;

  // Settings, quick actions, onboarding
  getFileProblems(): FileProblem[];
  getSettings(): SettingsSnapshot;
  /**
   * The path is a list of keys and not one dotted text, so a key may itself contain a dot. Check
   * `ok` before reading `snapshot`: only the successful answer is sure to have it.
   */
  updateSettingPath(path: string[], value: JsonValue): SettingsAnswer;
  /**
   * `path` stays optional in the packed form too, so the handler has to deal with a reset that
   * names no path.
   */
  resetSettingPath(path?: string[]): SettingsAnswer;
  saveRawSettings(rawText: string): SettingsAnswer;
  openSettingsFile(): OpenFileResult;
  chooseExternalEditor(): string | null;
  getQuickActions(): QuickActionsSnapshot;
  saveQuickActions(rawText: string): QuickActionsWriteResult;
  resetQuickActions(): QuickActionsWriteResult;
  openQuickActionsFile(): OpenFileResult;
  getOnboardingState(): OnboardingState;
  /**
   * `Partial` reaches one level deep: any top-level field may be missing from the patch, but a
   * nested object that is given must be complete. The answer is the full state.
   */
  updateOnboardingState(patch: Partial<OnboardingState>): OnboardingState;
  markTourSeen(tourKey: string): OnboardingState;
  resetOnboardingState(scope?: OnboardingResetScope): OnboardingState;

  // Language models and agent tools
  getProviderStatus(): ProviderStatus;
  /** An empty key removes the provider's. */
  saveProviderKey(request: { provider: string; apiKey: string }): ProviderChange;
  configureProvider(request: ProfileUpdateRequest): ProviderChange;
  checkProvider(request?: ProviderCheckRequest): ProviderCheckResult;
  listProviderModels(request?: { provider?: string; query?: string }): string[];
  listOpenAiCompatibleModels(request?: ModelListRequest): ModelListResult;
  refreshProviderModels(request?: ModelRefreshRequest): ModelRefreshResult;
  refreshCodexModels(): CodexCatalogRefreshResult & { status?: ProviderStatus };
  getCodexAuthStatus(): CodexAuthState;
  startCodexLogin(request?: { method?: CodexLoginMethod }): CodexLoginAnswer;
  /**
   * Two ids go with the value, `loginId` for the attempt and `promptId` for the prompt within it,
   * so that an input can be matched to the question it was typed for.
   */
  submitCodexLoginCode(request: { loginId: string; promptId: string; value: string }): CodexLoginAnswer;
  /**
   * `loginId` may be missing or null, so a window can cancel without knowing the id of the
   * attempt.
   */
  cancelCodexLogin(request?: { loginId?: string | null }): CodexLoginAnswer;
  logoutCodex(): CodexLoginAnswer;
  /** May wait twenty seconds for a model. */
  checkStartupOnboarding(): StartupReadiness;
  applyInitialProviderSetup(request: InitialProviderSetupRequest): InitialProviderSetupResult;
  detectCodingAgents(): AgentEnvironment;
  /** A bare id counts as not approved. */
  installCodingAgent(request: AgentInstallRequest | string): AgentInstallResult;
  diagnoseAgentInstall(request: InstallDiagnosisRequest): InstallDiagnosisResult;

  // Git worktrees
  getWorktreeOverview(projectPath: string, force?: boolean): SharedWorktreeOverview;
  getWorktreeCreateOptions(projectPath: string): WorktreeCreateOptions;
  createWorktree(request: WorktreeCreateRequest): WorktreeCreateResult;
  /** Whether the same request would get as far as making something. */
  checkNewWorktree(request: WorktreeCreateRequest): WorktreeCheck;
  /**
   * The listener is a function and cannot travel, so a `requestId` goes in its place, as
   * `ReportingMembers` shows. `fetchRemote` may be left out here but is required there, so the
   * sending side has to settle its value. A listener that works out a share must expect a `total`
   * of 0, where dividing 0 by 0 gives NaN.
   */
  inspectCleanGit(
    projectPath: string,
    fetchRemote?: boolean,
    onProgress?: CleanGitProgressListener,
  ): CleanGitInspection;
  /**
   * `ok: false` does not mean that nothing was done. If three worktrees are chosen and one cannot
   * be removed, `ok` is false although `removedWorktrees` can be 2, and `logs` tells the items
   * apart. Only `error` says that the cleanup did not start.
   */
  executeCleanGit(request: CleanGitRequest, onProgress?: CleanGitProgressListener): CleanGitResult;
  getFeatureIssue(request: { projectPath: string; reference: string }): FeatureIssueResult;
  createFeatureIssue(request: { projectPath: string; title: string; body: string }): FeatureIssueResult;
  /** `selectedPath` is the `path` of one of the report's worktrees. */
  getProjectChecks(projectPath: string, selectedPath?: string): ProjectCheckReport;

  // Agent dashboard, results and hand-overs
  getHandoffReports(requests: HandoffReference[]): HandoffReport[];
  getAgentDashboard(): AgentDashboardRow[];
  getDashboardProjectLinks(projectPath: string): DashboardProjectLinks | null;
  openDashboardProjectLink(url: string): { ok: boolean };
  suggestProjectMilestone(context: string): MilestoneSuggestion | null;
  summarizeDashboardAgent(request: DashboardSummaryRequest): DashboardSummaryAnswer;
  sendDashboardReply(request: DashboardReplyRequest): DeliveryResult;
  respondDashboardPermission(request: DashboardPermissionRequest): { ok: boolean; stale?: boolean };
  /**
   * `value` is plain text whose meaning depends on `kind`, so the two have to come from the same
   * entry.
   */
  openDashboardArtifact(
    sessionId: string,
    snapshotId: string,
    kind: 'file' | 'pull',
    value: string,
  ): { ok: boolean; error?: string };
  /**
   * Comes before `summarizeAgentActivity`, which is given a snapshot's id and no session and so
   * cannot capture anything by itself.
   */
  getAgentResult(sessionId: string, scope: ResultScope): ResultAnswer;
  getHandoverRecipients(sessionId: string): HandoverRecipient[];
  handoverAgentResult(request: HandoverRequest): DeliveryResult;
  selectAgentReply(sessionId: string, tier: string): ResultAnswer;
  copyAgentResult(text: string): { ok: true } | { ok: false; error: string };
  /** Summarises the recent output that `getAgentResult` captured. */
  summarizeAgentActivity(
    snapshotId: string,
    tier: string,
  ): { ok: true; summary: ResultSummary } | { ok: false; error: string };

  // Autopilot
  /** Newest first, as are the decisions. */
  listAutopilotGoals(): GoalRun[];
  startAutopilotGoal(request: GoalStartRequest): GoalRunAnswer;
  /** Answers when the run's report is there. */
  stopAutopilotGoal(goalRunId: string): { ok: boolean; goalRun?: GoalRun };
  continueAutopilotGoal(goalRunId: string): GoalRunAnswer;
  clearAutopilotGoalHistory(): boolean;
  listAutopilotDecisions(): UserDecision[];
  resolveAutopilotDecision(request: DecisionResolveRequest): DecisionAnswer;
  /**
   * First of the plan calls: the plan in its answer holds the `planId` and `draftRevision` that
   * revising and editing ask for. Success does not prove that a model took part, which
   * `modelFault` tells.
   */
  draftAutopilotPlan(request: PlanDraftRequest): PlanDraftResult;
  /**
   * `draftRevision` names the state of the draft that the instruction refers to, so take it from
   * the latest answer. If an edit raises a draft from 4 to 5, a request that still says 4 refers
   * to a plan that has been replaced.
   */
  reviseAutopilotPlan(request: PlanReviseRequest): PlanDraftResult;
  /**
   * Fields are given whole and not as differences: `gates` is the full list in running order. An
   * empty list is therefore something else than a missing field, which leaves the gates as they
   * are.
   */
  editAutopilotPlan(request: PlanEditRequest): PlanDraftResult;
  /**
   * Takes the project's id because the window learns the `planId` only from the finished draft.
   */
  cancelAutopilotPlanDraft(projectId: string): boolean;
  listAutopilotGoalDecisions(): GoalDecision[];
  /**
   * Goal decisions have their own list and their own request type. An answer to an entry of
   * `listAutopilotDecisions` goes to `resolveAutopilotDecision` instead.
   */
  resolveAutopilotGoalDecision(request: GoalDecisionResolveRequest): DecisionAnswer;
  sendAutopilotGoalChat(request: GoalChatSendRequest): GoalChatSendResult;
  stopAutopilotGoalChat(goalRunId: string): boolean;
  clearAutopilotGoalChat(goalRunId: string): boolean;
  confirmAutopilotGoalChatProposal(request: GoalChatConfirmRequest): GoalChatConfirmResult;
  setAutopilotEnabled(sessionId: string, enabled: boolean): boolean;
  setAutopilotGoal(sessionId: string, goal: string): boolean;
  getGlobalAutopilotGoal(): string;
  setGlobalAutopilotGoal(goal: string): boolean;
  /**
   * Takes the same type that `onAutopilotGoalsUpdated` delivers, so a change to it affects both
   * directions.
   */
  saveAutopilotGoals(goals: AutopilotGoalTexts): boolean;

  // The guide of the caller's persona
  guideChatSend(request: GuideChatRequest): GuideChatResult;
  guideChatStop(): void;
  guideChatReset(): void;
  guideChatSuggestSamples(request: GuideSamplesRequest): GuideSamplesResult;
  guideChatSuggestSamplesStop(): void;
  getGuideMemory(): GuideMemoryState;
  clearGuideMemory(): GuideMemoryState;
  /**
   * The packed form lets `panelId` be missing although it is required here, so the handler cannot
   * count on it.
   */
  recordGuidePanelVisit(panelId: string): GuideMemoryState;

  // Reports
  getAutopilotReport(): AutopilotEntry[];
  clearAutopilotReport(): boolean;
  getOperationAuditLog(query?: OperationAuditQuery): OperationAuditQueryResult;

  // Pictures
  capturePreviewRect(rect: { x: number; y: number; width: number; height: number }): CaptureResult;
  listNativeCaptureSources(): CaptureSourcesResult;
  /**
   * Both options may be left out. A failure with `requiresSelection` asks for a choice: the `id`
   * of one of the `sources` can then be passed as `sourceId` in a second call. As `sources` is
   * optional in the answer, `listNativeCaptureSources` is the other way to get them.
   */
  captureNativeAppWindow(options?: { sourceId?: string; titleHint?: string }): CaptureResult;
}
