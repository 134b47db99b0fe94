/*
 * Keeps a short, bounded log of a terminal's activity. Output lengths go into time buckets, while
 * screen samples are compared with the sample before and leave only their new lines. Both logs are
 * pruned as entries are added, and a reader gets the part within its window. The caller passes the
 * time in and asks whether a sample is due, since sampling itself does not check.
 */
import type { PtyStatus } from '../../../../shared/terminals/records';
import { isFooterOrRuleLine } from './screenState';

export interface ContentChange {
  at: number;
  status: PtyStatus;
  addedLines: string[];
}

export interface RecentContentChanges {
  windowMs: number;
  /**
   * Not bound to the window: it may be older, and is null only before the first output.
   */
  lastOutputAt: number | null;
  /** Characters received within the window. */
  recentBytes: number;
  /** Oldest first. */
  changes: ContentChange[];
}

const CONTENT_HISTORY_WINDOW_MS = 60_000;
const CONTENT_HISTORY_SAMPLE_MIN_MS = 2000;
const CONTENT_HISTORY_MAX_ENTRIES = 16;
const BUCKET_MS = 1000;
const MAX_BUCKETS = 256;
const COMPARED_LINES = 24;
const ADDED_LINES = 4;
const ADDED_LINE_LENGTH = 140;

/** How much a program wrote lately and which lines were new, so that progress differs from a silent hang. */
export class ContentHistory {
  private lastOutputAt: number | undefined;
  private outputByteBuckets: { at: number; bytes: number }[] = [];
  private contentChangeLog: ContentChange[] = [];
  private lastSampledAt = 0;
  private lastSampledLines: string[] = [];

  getLastOutputAt(): number | undefined {
    return this.lastOutputAt;
  }

  noteOutput(length: number, now: number): void {
    this.lastOutputAt = now;
    const last = this.outputByteBuckets.at(-1);
    // A bucket keeps the time of its first output: writes at 0 and 999 share one, a write at 1000
    // opens the next.
    if (last && now - last.at < BUCKET_MS) {
      last.bytes += length;
      return;
    }
    this.outputByteBuckets.push({ at: now, bytes: length });
    this.prune(now);
  }

  /** Whether enough time has passed to look at the screen again. */
  isSampleDue(now: number): boolean {
    return now - this.lastSampledAt >= CONTENT_HISTORY_SAMPLE_MIN_MS;
  }

  sample(screen: readonly string[], status: PtyStatus, now: number): void {
    const lines = screen
      .filter((row) => !isFooterOrRuleLine(row))
      .map((row) => row.trim())
      .slice(-COMPARED_LINES);
    // Only the sample just before counts, so a line that vanished and came back is new again.
    const addedLines = lines
      .filter((line) => !this.lastSampledLines.includes(line))
      .slice(-ADDED_LINES)
      .map((line) => line.slice(0, ADDED_LINE_LENGTH));
    this.lastSampledAt = now;
    // Stored uncut, or a line longer than 140 characters would look new in each sample.
    this.lastSampledLines = lines;
    if (addedLines.length > 0) this.contentChangeLog.push({ at: now, status, addedLines });
    this.prune(now);
  }

  recent(windowMs: number, now: number): RecentContentChanges {
    const since = now - windowMs;
    return {
      windowMs,
      lastOutputAt: this.lastOutputAt ?? null,
      recentBytes: this.outputByteBuckets
        .filter((bucket) => bucket.at >= since)
        .reduce((sum, bucket) => sum + bucket.bytes, 0),
      changes: this.contentChangeLog
        .filter((change) => change.at >= since)
        .map((change) => ({ ...change, addedLines: [...change.addedLines] })),
    };
  }

  /**
   * An entry exactly 60 seconds old stays. Age goes first, then the caps drop the oldest, which
   * relies on both logs being in order of time.
   */
  private prune(now: number): void {
    const isRecent = (entry: { at: number }) => now - entry.at <= CONTENT_HISTORY_WINDOW_MS;
    this.outputByteBuckets = this.outputByteBuckets.filter(isRecent).slice(-MAX_BUCKETS);
    this.contentChangeLog = this.contentChangeLog.filter(isRecent).slice(-CONTENT_HISTORY_MAX_ENTRIES);
  }
}
