/*
 * Puts together the parts that capture, choose, summarize and deliver agent replies, and passes
 * each call on to the part that does the work. The parts share one store of held results and one
 * record of messages that await an answer. A captured reply gets an id in the store, and summaries
 * and handovers later start from that id. The lifecycle events of a turn must be reported too,
 * because they decide whether a later reply still answers the pending message from the dashboard.
 */
import type {
  DeliveryResult,
  HandoffReport,
  HandoverRecipient,
  HandoverRequest,
  ResultScope,
  ResultSnapshot,
  ResultSummary,
} from '../../../shared/terminals/results';
import type { BareShellCheck } from '../foreground/bareShell';
import type { LiveSessions, PtySession } from '../session/ptySession';
import { Handovers } from './handovers';
import { HeldResults } from './heldResults';
import { PendingHandoffs } from './pendingHandoffs';
import { ReplyCapture } from './replyCapture';
import { ReplySelection } from './replySelection';
import { ResultSummaries, type SummaryOptions } from './resultSummaries';
import type { Reviewer } from './reviewer';
import { ScreenCapture } from './screenCapture';
import { TextDelivery } from './textDelivery';

/** Keeps what the agents answered, for as long as the application runs. The parts that it puts together do the work. */
export class AgentResultService {
  private readonly held = new HeldResults();
  private readonly handoffs = new PendingHandoffs();
  private readonly turns: ReplyCapture;
  private readonly screens: ScreenCapture;
  private readonly selection: ReplySelection;
  private readonly summaries: ResultSummaries;
  private readonly delivery: TextDelivery;
  private readonly handovers: Handovers;

  constructor(sessions: LiveSessions, reviewer: Reviewer, shells: Pick<BareShellCheck, 'check'>) {
    // Field initializers run before this body, so both objects exist already. The same instances
    // must go to all parts: handovers arm a pending message in the record that the turn capture is
    // given.
    const { held, handoffs } = this;
    this.turns = new ReplyCapture(sessions, held, handoffs);
    this.screens = new ScreenCapture(sessions, held);
    this.selection = new ReplySelection(sessions, held, this.screens, reviewer);
    this.summaries = new ResultSummaries(sessions, held, reviewer);
    this.delivery = new TextDelivery(sessions, shells);
    this.handovers = new Handovers(sessions, held, handoffs, this.delivery);
  }

  // The end of a turn

  captureDashboardTurn(session: PtySession, readWorkSeq: () => number): Promise<ResultSnapshot | undefined> {
    return this.turns.captureDashboardTurn(session, readWorkSeq);
  }

  /** The reply of the last finished turn of this agent launch. */
  latestReply(sessionId: string, generation: string): ResultSnapshot | undefined {
    return this.held.latestReply(sessionId, generation);
  }

  captureCodexNotification(session: PtySession, prompt: string, text: string): void {
    this.turns.captureCodexNotification(session, prompt, text);
  }

  /**
   * With no message pending, `follow` returns true and nothing changes. After `UserPromptSubmit`,
   * `Stop`, a further `UserPromptSubmit` returns false, because the awaited turn has already
   * stopped, so the message is given up.
   */
  noteHandoffLifecycle(session: PtySession, event: 'Stop' | 'UserPromptSubmit'): void {
    if (!this.handoffs.follow(session, event)) this.invalidateHandoff(session);
  }

  /** The agent does something else by now than to answer the last message from the dashboard. */
  invalidateHandoff(session: PtySession): void {
    // Both steps are needed: the first keeps later replies from being credited to the old message,
    // the second makes an identical text count as a new reply.
    this.handoffs.drop(session);
    this.held.endTurn(session);
  }

  /**
   * Drops the latest and the settled reply only. The snapshots stay until newer ones push them
   * out, so a handover can still find its source by id after this.
   */
  forget(sessionId: string): void {
    this.held.forget(sessionId);
  }

  // What the user asks for

  capture(sessionId: string, scope: ResultScope): Promise<ResultSnapshot | undefined> {
    return this.screens.capture(sessionId, scope);
  }

  select(sessionId: string, tier: string): Promise<ResultSnapshot> {
    return this.selection.select(sessionId, tier);
  }

  summarize(snapshotId: string, options: SummaryOptions): Promise<ResultSummary> {
    return this.summaries.summarize(snapshotId, options);
  }

  recapTask(instruction: string, options: Omit<SummaryOptions, 'scope'>): Promise<string> {
    return this.summaries.recapTask(instruction, options);
  }

  // To other agents

  canSendTo(session: PtySession): boolean {
    // An empty string is the delivery's way to say that nothing stands in the way. `recipients`
    // derives `ready` from the same answer, so both agree.
    return this.delivery.unavailable(session) === '';
  }

  recipients(sourceId: string): HandoverRecipient[] {
    return this.handovers.recipients(sourceId);
  }

  send(request: HandoverRequest, onSubmitted?: () => void): Promise<DeliveryResult> {
    return this.handovers.send(request, onSubmitted);
  }

  sendDashboardReply(...args: Parameters<Handovers['sendDashboardReply']>): Promise<DeliveryResult> {
    return this.handovers.sendDashboardReply(...args);
  }

  /**
   * Undefined until a snapshot with a full text carries this request id, and again once newer
   * snapshots have pushed it out of the store.
   */
  handoffReport(sessionId: string, generation: string, requestId: string): HandoffReport | undefined {
    return this.held.handoffReport(sessionId, generation, requestId);
  }
}
