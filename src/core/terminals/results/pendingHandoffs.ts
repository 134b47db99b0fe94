import type { TranscriptReader } from '../replies/transcript';
import type { PtySession } from '../session/ptySession';

/** A message from the dashboard whose answer is awaited. */
export interface PendingHandoff {
  generation: string;
  requestId: string;
  prompt: string;
  /** The reply that the screen already showed for the same prompt, sent before. */
  baseline: string;
  readTranscript: TranscriptReader | undefined;
  /** What the agent tool told of the turn since. */
  started?: boolean;
  stopped?: boolean;
}

/** At most one for each terminal, and it ends with the terminal's record. */
export class PendingHandoffs {
  private readonly pending = new WeakMap<PtySession, PendingHandoff>();

  arm(session: PtySession, handoff: PendingHandoff): void {
    this.pending.set(session, handoff);
  }

  of(session: PtySession): PendingHandoff | undefined {
    const handoff = this.pending.get(session);
    return handoff?.generation === session.generation ? handoff : undefined;
  }

  drop(session: PtySession): void {
    this.pending.delete(session);
  }

  /** False when the event belongs to another turn than the one that the message began. */
  follow(session: PtySession, event: 'Stop' | 'UserPromptSubmit'): boolean {
    const handoff = this.of(session);
    if (!handoff) return true;
    if (handoff.stopped) return false;
    if (event === 'Stop') {
      handoff.stopped = true;
      return true;
    }
    // pi tells twice that it begins.
    const isFirst = !handoff.started || session.agentType === 'pi';
    handoff.started = true;
    return isFirst;
  }
}
