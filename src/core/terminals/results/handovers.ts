/*
 * Checks requests to pass text to an agent and hands those that hold to the delivery. Both ways in
 * go through a receipt first, so a repeated request gets its first answer. Then the identity of
 * the terminal and the text are checked, pending output is flushed, and only after that does
 * anything get typed. A dashboard reply also leaves a pending handoff behind once it is submitted,
 * by which its answer is recognized later.
 */
import type {
  DashboardReplyRequest,
  DeliveryResult,
  HandoverRecipient,
  HandoverRequest,
} from '../../../shared/terminals/results';
import { RESULT_MAX_CHARS } from '../../../shared/terminals/results';
import { replyFollowingPrompt } from '../replies/screenReply';
import { printableText } from '../replies/terminalText';
import type { LiveSessions, PtySession } from '../session/ptySession';
import { handoverText } from './handoverText';
import type { HeldResults } from './heldResults';
import type { PendingHandoffs } from './pendingHandoffs';
import { Receipts, rejected } from './receipts';
import { dashboardReplyTarget } from './screenTarget';
import type { TextDelivery } from './textDelivery';

/**
 * Counted from the capture, not from the time when the user opened the handover.
 */
const EXPIRES_AFTER_MS = 30 * 60_000;
const INSTRUCTION_MAX_CHARS = 2000;

/** Brings captured results to other agents, and what the user writes on the dashboard to the agent it is for. */
export class Handovers {
  private readonly receipts = new Receipts();

  constructor(
    private readonly sessions: LiveSessions,
    private readonly held: HeldResults,
    private readonly handoffs: PendingHandoffs,
    private readonly delivery: TextDelivery,
  ) {}

  recipients(sourceId: string): HandoverRecipient[] {
    const others = this.sessions
      .all()
      .filter(({ id, agentType }) => id !== sourceId && agentType !== 'shell');
    // Agents that cannot take input now are listed as well, with the reason. Generation and input
    // revision go out with each entry and must come back in the request, which shows whether the
    // choice still holds.
    return others.map((session) => {
      const { id: sessionId, generation, inputRevision, title, agentType, cwd } = session;
      const reason = this.delivery.unavailable(session);
      const status = session.status();
      return { sessionId, generation, inputRevision, title, agentType, cwd, status, ready: !reason, reason };
    });
  }

  /** `onSubmitted` is called once, however often the request is repeated. */
  send(request: HandoverRequest, onSubmitted?: () => void): Promise<DeliveryResult> {
    return this.receipts.withReceipt(request, () => this.transfer(request, onSubmitted));
  }

  /** `onSubmitted` is called with the prompt that the agent got. */
  sendDashboardReply(
    request: DashboardReplyRequest,
    target: PtySession,
    readWorkSeq: () => number,
    onSubmitted: (prompt: string) => void,
  ): Promise<DeliveryResult> {
    return this.receipts.withReceipt(request, () => this.reply(request, target, readWorkSeq, onSubmitted));
  }

  private async transfer(request: HandoverRequest, onSubmitted?: () => void): Promise<DeliveryResult> {
    const { snapshotId, recipientId, generation, inputRevision, text, instruction, submit } = request;
    // The capture can be missing before its time is up, since the store keeps a limited number of
    // snapshots. Both cases get the same answer.
    const source = this.held.find(snapshotId);
    if (!source || Date.now() - Date.parse(source.capturedAt) > EXPIRES_AFTER_MS) {
      return rejected('The captured reply expired. Open the action again.');
    }
    const recipient = this.sessions.get(recipientId);
    // A closed terminal gives undefined, which differs from the generation too, so one comparison
    // covers both a closed and a relaunched agent.
    if (recipientId === source.sessionId || recipient?.generation !== generation) {
      return rejected('The recipient changed or closed. Choose it again.');
    }
    // The types are not enforced at run time, so the fields are tested here. This must come before
    // `instruction.length` is read.
    const isComplete = typeof instruction === 'string' && typeof submit === 'boolean' && isSendable(text);
    if (!isComplete || instruction.length > INSTRUCTION_MAX_CHARS) {
      return rejected('The handover text is empty or too long.');
    }
    // Output that still waits could change the screen, so it is worked off before the delivery
    // judges the terminal.
    await recipient.flush();
    return this.delivery.deliver(recipient, {
      text: handoverText(source, request),
      submit,
      inputRevision,
      // The delivery is asynchronous, and another agent may be launched in the same terminal
      // meanwhile. The session object stays the same then, only its generation differs.
      isCurrent: () => recipient.generation === generation,
      onSubmitted,
    });
  }

  private async reply(
    request: DashboardReplyRequest,
    target: PtySession,
    readWorkSeq: () => number,
    onSubmitted: (prompt: string) => void,
  ): Promise<DeliveryResult> {
    const { requestId, sessionId, generation, inputRevision, workSeq, screenSignature, text } = request;
    const isForTarget = sessionId === target.id && generation === target.generation;
    // A text with control characters is refused, not cleaned, so the agent never gets something
    // other than what the user wrote. Only surrounding white space is trimmed later.
    if (!isForTarget || !isSendable(text) || printableText(text) !== text) {
      return rejected('Invalid reply or terminal changed.');
    }
    await target.flush();
    // Read after the flush, so that the comparison is with the newest screen. Reading it earlier
    // would let a question that has just changed get the answer to the old one.
    const current = dashboardReplyTarget(target, readWorkSeq());
    if (current.workSeq !== workSeq || current.screenSignature !== screenSignature) {
      return rejected('The terminal prompt changed. Review it before sending.');
    }
    const prompt = text.trim();
    // Must be read before the prompt is typed. If "Go on" was sent before and "Done." still stands
    // below it, the baseline is "Done.", and that old text can be told from the new answer.
    // Without such a reply it is empty.
    const baseline = replyFollowingPrompt(target.allRows(), target.agentType, prompt)?.fullText ?? '';
    const readTranscript = target.bookmarkTranscript(prompt);
    return this.delivery.deliver(target, {
      text: prompt,
      submit: true,
      inputRevision,
      // A moved work counter means that the agent has begun something since the user looked.
      isCurrent: () => target.generation === generation && readWorkSeq() === workSeq,
      onSubmitted: () => {
        // Armed only when the prompt was really submitted, so a refused message or a draft awaits
        // no answer. It replaces an earlier message still pending for this terminal.
        this.handoffs.arm(target, { generation, requestId, prompt, baseline, readTranscript });
        // What the tool told belongs to the turn before. Left in place, it could be taken for the
        // answer to this prompt.
        target.toldReply = undefined;
        target.sawWork = true;
        onSubmitted(prompt);
      },
    });
  }
}

/**
 * Takes `unknown` because the value comes from a request. The length counts the text as sent, with
 * its outer white space.
 */
function isSendable(text: unknown): text is string {
  return typeof text === 'string' && text.trim() !== '' && text.length <= RESULT_MAX_CHARS;
}
