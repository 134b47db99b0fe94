import type { HandoffReport, ResultSnapshot } from '../../../shared/terminals/results';
import { NewestEntries } from './newestEntries';

const HELD_SNAPSHOTS = 100;

/** The reply of an agent's last finished turn. */
export interface SettledReply {
  snapshot: ResultSnapshot;
  /** Names the turn; without it the same text counts as a new reply. */
  turnKey: string | undefined;
  /** What the screen showed of it, so that an unchanged screen gives the same snapshot. */
  screenText: string;
}

/** One agent launch in one terminal. */
interface Launch {
  id: string;
  generation: string;
}

/** The captured texts: all for a while, and of each terminal the latest and the last settled reply. */
export class HeldResults {
  private readonly snapshots = new NewestEntries<ResultSnapshot>(HELD_SNAPSHOTS);
  private readonly latest = new Map<string, ResultSnapshot>();
  private readonly settled = new Map<string, SettledReply>();

  find(snapshotId: string): ResultSnapshot | undefined {
    return this.snapshots.get(snapshotId);
  }

  remember(snapshot: ResultSnapshot): ResultSnapshot {
    this.snapshots.set(snapshot.id, snapshot);
    return snapshot;
  }

  rememberLatest(snapshot: ResultSnapshot): ResultSnapshot {
    this.latest.set(snapshot.sessionId, snapshot);
    return this.remember(snapshot);
  }

  settle(reply: SettledReply): ResultSnapshot {
    this.settled.set(reply.snapshot.sessionId, reply);
    return this.rememberLatest(reply.snapshot);
  }

  latestOf({ id, generation }: Launch): ResultSnapshot | undefined {
    const snapshot = this.latest.get(id);
    return snapshot?.generation === generation ? this.remember(snapshot) : undefined;
  }

  settledOf({ id, generation }: Launch): SettledReply | undefined {
    const reply = this.settled.get(id);
    return reply?.snapshot.generation === generation ? reply : undefined;
  }

  latestReply(sessionId: string, generation: string): ResultSnapshot | undefined {
    const reply = this.settledOf({ id: sessionId, generation });
    return reply && this.remember(reply.snapshot);
  }

  /** The same text will count as a new reply. */
  endTurn(launch: Launch): void {
    const reply = this.settledOf(launch);
    if (reply) reply.turnKey = undefined;
  }

  forget(sessionId: string): void {
    this.latest.delete(sessionId);
    this.settled.delete(sessionId);
  }

  /** The reply that answered this message from the dashboard. */
  handoffReport(sessionId: string, generation: string, requestId: string): HandoffReport | undefined {
    const answer = this.snapshots
      .values()
      .find(
        (snapshot) =>
          snapshot.sessionId === sessionId &&
          snapshot.generation === generation &&
          snapshot.handoffRequestId === requestId,
      );
    if (!answer?.fullText) return undefined;
    const { title: agent, capturedAt: at, fullText: text, partial = false } = answer;
    return { sessionId, generation, requestId, agent, at, text, partial };
  }
}
