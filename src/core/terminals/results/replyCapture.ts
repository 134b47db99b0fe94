/*
 * Turns the end of an agent's turn into a stored reply. With a handoff pending,
 * captureDashboardTurn looks in the transcript, then in the told reply, then in the rows that
 * follow the handed prompt; otherwise captureReply uses the told reply or the whole screen. A
 * Codex notification brings its text along and needs no reading. These paths end in storeReply,
 * which settles the reply in HeldResults under a turn key, so that capturing an unchanged turn
 * again gives back the same snapshot instead of a new one.
 */
import type { ResultSnapshot } from '../../../shared/terminals/results';
import {
  extractScreenReply,
  type PromptReply,
  replyFollowingPrompt,
  type ScreenReply,
  showsWork,
} from '../replies/screenReply';
import type { LiveSessions, PtySession } from '../session/ptySession';
import type { HeldResults } from './heldResults';
import type { PendingHandoff, PendingHandoffs } from './pendingHandoffs';
import { takeSnapshot } from './snapshot';

/**
 * Counts UTF-16 units of fullText, which keeps the beginning of a long reply, while the snapshot's
 * text keeps the end.
 */
const FULL_TEXT_MAX_CHARS = 65_536;

/**
 * Takes what an agent answered at the end of each turn: from the tool's own account where it gives one, and only
 * otherwise from the screen, which may have lost the beginning.
 */
export class ReplyCapture {
  constructor(
    private readonly sessions: LiveSessions,
    private readonly held: HeldResults,
    private readonly handoffs: PendingHandoffs,
  ) {}

  /**
   * A reply exists only after observed work has settled. A draft or a submit under way means that
   * the next turn is already being written, so the screen no longer belongs to the finished one
   * alone.
   */
  readyToCapture(session: PtySession): boolean {
    const isSettled = ['completed', 'waiting_input'].includes(session.status());
    return (
      session.sawWork &&
      session.agentType !== 'shell' &&
      isSettled &&
      !session.hasDraft() &&
      !session.pendingSubmit
    );
  }

  async captureDashboardTurn(
    session: PtySession,
    readWorkSeq: () => number,
  ): Promise<ResultSnapshot | undefined> {
    // Taken before the first await, so that the check after it can tell whether the turn has moved
    // on.
    const turnKey = turnKeyOf(session, readWorkSeq());
    const handoff = this.handoffs.of(session);
    if (!handoff) return this.captureReply(session.id, turnKey);
    // A handoff that has started but not stopped is still being answered. One that never reported
    // a start is let through and judged by the session's state alone.
    if (!this.readyToCapture(session) || (handoff.started && !handoff.stopped)) return undefined;

    const written = await handoff.readTranscript?.();
    // Reading the transcript takes time in which the session may end, the handoff may be replaced,
    // or new work or input may change the key. The text would then be filed under a turn it does
    // not belong to.
    const isSameTurn =
      this.sessions.isLive(session) &&
      this.handoffs.of(session) === handoff &&
      turnKeyOf(session, readWorkSeq()) === turnKey;
    if (!isSameTurn || !this.readyToCapture(session)) return undefined;

    // Ordered from the most complete source to the least; the next is tried only when the one
    // before gives null or undefined.
    const reply = written ?? toldReply(session) ?? findAnswer(session, handoff);
    if (!reply) return this.captureReply(session.id, turnKey);
    // Dropped once an answer is found, so that a later capture cannot credit another reply to the
    // same request.
    this.handoffs.drop(session);
    return this.storeReply(session, turnKey, { ...reply, quality: 'detected' }, handoff.requestId);
  }

  captureReply(sessionId: string, turnKey: string): ResultSnapshot | undefined {
    const session = this.sessions.get(sessionId);
    if (!session || !this.readyToCapture(session)) return undefined;
    const told = toldReply(session);
    if (told) return this.storeReply(session, turnKey, told);

    const screen = session.allRows();
    if (showsWork(screen)) return undefined;
    const reply = extractScreenReply(screen, session.agentType);
    // Where the session runs its own command, a screen reply that was not clearly detected is
    // discarded rather than stored as a guess.
    if (session.runsOwnCommand && reply.quality !== 'detected') return undefined;
    const settled = this.held.settledOf(session);
    // Compares with the screen as it was at settling, not with the stored text: after a handoff
    // that text may come from a transcript and differ from the rows. Without this, the screen's
    // version would replace the better one.
    if (settled?.turnKey === turnKey && settled.screenText === reply.fullText) return settled.snapshot;
    return reply.fullText ? this.storeReply(session, turnKey, reply) : undefined;
  }

  /** Codex tells with its answer which prompt it answers. */
  captureCodexNotification(session: PtySession, prompt: string, text: string): void {
    const handoff = this.handoffs.of(session);
    // The prompt must match exactly; without a pending handoff it is undefined and never matches.
    if (handoff?.prompt !== prompt || !text.trim()) return;
    this.handoffs.drop(session);
    const reply: ScreenReply = { fullText: text, partial: false, quality: 'detected' };
    this.storeReply(session, turnKeyOf(session, session.monitor.getWorkSeq()), reply, handoff.requestId);
  }

  storeReply(
    session: PtySession,
    turnKey: string,
    reply: ScreenReply,
    handoffRequestId?: string,
  ): ResultSnapshot {
    // A reply of 70,000 characters is cut to its first 65,536, and the shorter length then marks
    // it as partial.
    const fullText = reply.fullText.slice(0, FULL_TEXT_MAX_CHARS);
    const partial = reply.partial || fullText.length < reply.fullText.length;
    const { quality } = reply;
    const captured = takeSnapshot(session, { scope: 'reply', quality, text: fullText, truncated: partial });
    const settled = this.held.settledOf(session);
    const isKnown = settled?.turnKey === turnKey && settled.snapshot.signature === captured.signature;
    // An answer to a handoff is settled anew even when its text is known, because the snapshot has
    // to carry the request id.
    if (isKnown && !handoffRequestId) return settled.snapshot;
    return this.held.settle({
      snapshot: { ...captured, fullText, partial, handoffRequestId },
      turnKey,
      screenText: handoffRequestId
        ? extractScreenReply(session.allRows(), session.agentType).fullText
        : fullText,
    });
  }
}

/**
 * Work sequence 7 with input revision 3 gives "7:3"; new work or new input makes it another turn.
 */
function turnKeyOf(session: PtySession, workSeq: number): string {
  return `${workSeq}:${session.inputRevision}`;
}

function toldReply({ toldReply }: PtySession): ScreenReply | undefined {
  return toldReply === undefined
    ? undefined
    : { fullText: toldReply.trim(), partial: false, quality: 'detected' };
}

/** The screen may still show the answer to the same prompt, sent before. */
function findAnswer(session: PtySession, { prompt, baseline }: PendingHandoff): PromptReply | undefined {
  // The baseline is compared with the answer found now; when both are equal, nothing new has been
  // answered yet.
  const reply = replyFollowingPrompt(session.allRows(), session.agentType, prompt);
  return reply?.fullText === baseline ? undefined : reply;
}
