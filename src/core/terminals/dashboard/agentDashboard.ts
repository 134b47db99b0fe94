/*
 * Builds the rows of a persona's agent dashboard and carries out what its user does from a row:
 * asking for a summary, replying, answering a permission prompt, opening a named file. A terminal
 * is looked up through `dashboardSession` with the persona, and without a match nothing is done.
 * Requests also carry what the client last saw, such as a generation, a snapshot id, a task
 * revision or a screen signature, and are turned down once that differs from the live terminal.
 * Artifacts are found first and kept on the session, where the row builder picks them up.
 */
import { diskAnswers } from '../../../node/diskAnswers';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { Settings } from '../../../shared/settings/records';
import type {
  AgentDashboardRow,
  DashboardArtifact,
  DashboardPermissionRequest,
  DashboardSummaryAnswer,
  DashboardSummaryRequest,
  MilestoneSuggestion,
} from '../../../shared/terminals/dashboard';
import { MODEL_CHANGED } from '../../../shared/terminals/dashboard';
import type { PermissionDecision } from '../../../shared/terminals/records';
import type {
  DashboardReplyRequest,
  DeliveryResult,
  HandoffReference,
  HandoffReport,
  ResultSnapshot,
} from '../../../shared/terminals/results';
import { resolveProjectGroupKey } from '../../git/projectGroup';
import { readAutopilotConfig } from '../autopilot/autopilotServices';
import type { AutopilotWiring } from '../autopilot/autopilotWiring';
import type { AgentWork } from '../autopilot/controller';
import type { AgentResultService } from '../results/agentResultService';
import { rejected } from '../results/receipts';
import type { Reviewer } from '../results/reviewer';
import { screenSignature } from '../results/screenTarget';
import type { LiveSessions, PtySession } from '../session/ptySession';
import { dashboardArtifacts, resolveDashboardFile } from './artifacts';
import { dashboardRow } from './dashboardRow';
import { type DashboardTask, dashboardTask } from './dashboardTask';
import { suggestProjectMilestone } from './milestone';

/**
 * A longer list is answered with no reports at all, not with its first twenty.
 */
const MAX_REPORTS = 20;
/**
 * Given both when the prompt on screen is not the one described and when the decision is not
 * accepted.
 */
const STALE = { ok: false, stale: true };

export interface AgentDashboardParts {
  sessions: LiveSessions;
  /** The terminal, when an agent of this persona runs in it. */
  dashboardSession(sessionId: string, persona: WorkbenchPersona): PtySession | undefined;
  results: AgentResultService;
  autopilot: Pick<AutopilotWiring, 'autopilotSession' | 'getAutopilot' | 'noteInstruction'>;
  reviewer: Reviewer;
  getSettings(): Settings;
  /**
   * False reaches the client as a stale answer.
   */
  respondToPermission(sessionId: string, decision: PermissionDecision, promptId?: number): boolean;
}

/** All agents of a persona at a glance, and what its user does with them there. Other personas' stay out of reach. */
export class AgentDashboard {
  constructor(private readonly parts: AgentDashboardParts) {}

  async getAgentDashboard(persona: WorkbenchPersona): Promise<AgentDashboardRow[]> {
    const { results } = this.parts;
    // This must finish before the rows are built: `dashboardRow` is synchronous and only reads
    // what is stored on the session.
    await Promise.all(this.sessionsOf(persona).map((session) => this.findArtifacts(session)));
    // Terminals may come or go during the wait, so the list is read again. No wait follows, so the
    // rows describe one moment. A terminal that has just appeared may lack its artifacts until the
    // next call.
    const sessions = this.sessionsOf(persona);
    const contexts = this.contextsOf(sessions, persona);
    return sessions.map((session) =>
      dashboardRow({
        session,
        context: contexts.get(session.id),
        reply: results.latestReply(session.id, session.generation),
        canReceive: results.canSendTo(session),
      }),
    );
  }

  async summarizeDashboard(
    request: DashboardSummaryRequest,
    persona: WorkbenchPersona,
  ): Promise<DashboardSummaryAnswer> {
    const session = this.find(request, persona);
    if (!session) return { error: 'The terminal changed.' };
    const { tier } = this;
    // The client names the model it expects. If the settings have changed since, it is told so
    // instead of getting a summary from another model. The tier is read once, so the key compared
    // and the options passed on belong together.
    const reviewerKey = this.parts.reviewer.modelKey(tier);
    if (reviewerKey !== request.modelKey) return { error: MODEL_CHANGED };
    const options = { tier, reviewerKey, locale: request.locale };
    try {
      // The `await` in both branches matters: a promise returned bare would reject outside this
      // `try`, and the caller would get the exception instead of the error answer.
      return request.scope === 'task'
        ? await this.recapTask(request, persona, options)
        : await this.summarizeReply(session, request.snapshotId, options);
    } catch {
      return { error: 'Summary is unavailable. Check the application model settings.' };
    }
  }

  /** Types the user's message into the agent's terminal, if that is still as the user saw it. */
  async sendDashboardReply(
    request: DashboardReplyRequest,
    persona: WorkbenchPersona,
  ): Promise<DeliveryResult> {
    const session = this.parts.dashboardSession(request.sessionId, persona);
    if (!session) return rejected('The terminal is unavailable.');
    // The work counter is passed as a function, so that the service can read the current value
    // when it needs it rather than one taken here. The last callback notes the prompt with the
    // Autopilot as the user's own instruction.
    return this.parts.results.sendDashboardReply(
      request,
      session,
      () => session.monitor.getWorkSeq(),
      (prompt) => this.parts.autopilot.noteInstruction(session, prompt, 'user'),
    );
  }

  /** Answers exactly the prompt that the user saw. */
  respondDashboardPermission(
    request: DashboardPermissionRequest,
    persona: WorkbenchPersona,
  ): { ok: boolean; stale?: boolean } {
    const session = this.find(request, persona);
    // Launch, status, question and screen must all agree. The question alone is not enough, since
    // two commands can both ask "Proceed?" and differ only in the rows around it. Without a
    // session the first comparison is already false.
    const isSeenPrompt =
      session?.status() === 'waiting_permission' &&
      session.monitor.promptQuestion() === request.question &&
      screenSignature(session) === request.screenSignature;
    if (!isSeenPrompt) return STALE;
    // The screen may not show yet that the prompt was answered; its number tells.
    const promptId = session.monitor.getPromptId();
    return this.parts.respondToPermission(session.id, request.decision, promptId) ? { ok: true } : STALE;
  }

  /** Where a file or pull request is that the agent's last reply names. */
  async dashboardArtifactLocation(
    sessionId: string,
    snapshotId: string,
    { kind, value }: Pick<DashboardArtifact, 'kind' | 'value'>,
    persona: WorkbenchPersona,
  ): Promise<string | undefined> {
    const session = this.parts.dashboardSession(sessionId, persona);
    const reply = session && this.replyOf(session, snapshotId);
    if (!reply) return undefined;
    // The artifacts are worked out again from the stored reply, so a value from the client counts
    // only if the reply names it. `openable` rules out a bare mention such as `#13`, which has no
    // address.
    const artifacts = await dashboardArtifacts(reply.fullText ?? '', reply.cwd);
    const isNamed = artifacts.some((item) => item.openable && item.kind === kind && item.value === value);
    if (!isNamed) return undefined;
    // A pull request's value is its URL already. A file is resolved once more and may be gone by
    // now, which gives undefined.
    return kind === 'file' ? resolveDashboardFile(reply.cwd, value) : value;
  }

  suggestProjectMilestone(context: string): Promise<MilestoneSuggestion | undefined> {
    return suggestProjectMilestone(this.parts.reviewer, this.tier, context);
  }

  getHandoffReports(references: readonly HandoffReference[], persona: WorkbenchPersona): HandoffReport[] {
    // The declared type is not relied on: a value that is no array gives an empty list, and an
    // empty entry is skipped below.
    if (!Array.isArray(references) || references.length > MAX_REPORTS) return [];
    // References out of the persona's reach or without a report drop out, so the answer can be
    // shorter than the request and positions do not correspond.
    return references.flatMap((reference) => {
      if (!reference || !this.parts.dashboardSession(reference.sessionId, persona)) return [];
      const { sessionId, generation, requestId } = reference;
      return this.parts.results.handoffReport(sessionId, generation, requestId) ?? [];
    });
  }

  /**
   * Read from the settings at each use, so a changed tier counts from the next request on.
   */
  private get tier(): string {
    return readAutopilotConfig(this.parts.getSettings()).tier;
  }

  private sessionsOf(persona: WorkbenchPersona): PtySession[] {
    return this.parts.sessions.all().filter(({ id }) => this.parts.dashboardSession(id, persona));
  }

  /**
   * The id alone does not do: a request that names generation `a` finds nothing once the terminal
   * has generation `b`.
   */
  private find(
    { sessionId, generation }: { sessionId: string; generation: string },
    persona: WorkbenchPersona,
  ): PtySession | undefined {
    const session = this.parts.dashboardSession(sessionId, persona);
    return session?.generation === generation ? session : undefined;
  }

  /**
   * Only the latest reply can match. If both the reply and the id are undefined the comparison
   * holds, but the result is still undefined.
   */
  private replyOf(session: PtySession, snapshotId: string | undefined): ResultSnapshot | undefined {
    const reply = this.parts.results.latestReply(session.id, session.generation);
    return reply?.id === snapshotId ? reply : undefined;
  }

  /** Once for each reply, when its folder can be looked at. */
  private async findArtifacts(session: PtySession): Promise<void> {
    const reply = this.parts.results.latestReply(session.id, session.generation);
    // Items are kept with the id of their reply, so this stops a second search of the same text,
    // even if the first found nothing.
    if (!reply || session.dashboardArtifacts?.snapshotId === reply.id) return;
    // Nothing is stored when the disk does not answer, so the next call tries again.
    if (!(await diskAnswers(reply.cwd))) return;
    const items = await dashboardArtifacts(reply.fullText ?? '', reply.cwd);
    session.dashboardArtifacts = { snapshotId: reply.id, items };
  }

  private contextsOf(sessions: readonly PtySession[], persona: WorkbenchPersona): Map<string, AgentWork> {
    // The sessions are synced before any status is read, since the project keys below are worked
    // out from the folders as they are now.
    const autopilot = this.parts.autopilot.getAutopilot();
    // An agent may have made its folder a repository, which makes it another project.
    autopilot.syncSessions(sessions.map((session) => this.parts.autopilot.autopilotSession(session)));
    // Terminals of one project give the same key. The set makes three terminals in two projects
    // cost two status calls, not three.
    const keys = sessions.map(({ cwd, projectId }) => resolveProjectGroupKey({ cwd, projectId, persona }));
    const views = [...new Set(keys)].flatMap((key) =>
      autopilot.getAgentsStatus(key, { includeExited: true }),
    );
    // A project's status may cover agents beyond the given sessions. That does no harm, as callers
    // look up by session id.
    return new Map(views.map((view) => [view.sessionId, view]));
  }

  private taskOf(session: PtySession, persona: WorkbenchPersona): DashboardTask | undefined {
    return dashboardTask(session, this.contextsOf([session], persona).get(session.id));
  }

  private async recapTask(
    request: DashboardSummaryRequest,
    persona: WorkbenchPersona,
    options: Parameters<AgentResultService['recapTask']>[1],
  ): Promise<DashboardSummaryAnswer> {
    // Looks everything up afresh at each call: terminal, launch, and the revision of the task.
    const readTask = () => {
      const session = this.find(request, persona);
      const task = session && this.taskOf(session, persona);
      return task?.revision === request.revision ? task : undefined;
    };
    const task = readTask();
    if (!task) return {};
    // The task can change while the recap is being made. If revision `i1` was asked for and `i2`
    // is current afterwards, the recap is dropped and the answer is empty, which is no error.
    const taskRecap = await this.parts.results.recapTask(task.text, options);
    return readTask() ? { taskRecap } : {};
  }

  private async summarizeReply(
    session: PtySession,
    snapshotId: string | undefined,
    options: Parameters<AgentResultService['recapTask']>[1],
  ): Promise<DashboardSummaryAnswer> {
    // Unlike an outdated task, an outdated reply is answered with an error that the user can read.
    const reply = this.replyOf(session, snapshotId);
    if (!reply) return { error: 'The terminal output changed.' };
    return { summary: await this.parts.results.summarize(reply.id, { ...options, scope: 'reply' }) };
  }
}
