import { randomUUID } from 'node:crypto';
import type {
  AuditCategory,
  OperationAuditEntry,
  OperationAuditQuery,
  OperationAuditQueryResult,
} from '../../shared/audit';
import { compactText } from './compactText';
import { redactSecrets } from './redactSecrets';

const DEFAULT_MAX_ENTRIES = 200;
const DEFAULT_QUERY_LIMIT = 30;
const MAX_QUERY_LIMIT = 100;
/** The two clicks of a double click are one operation. */
const DEDUPE_WINDOW_MS = 250;
/** Greater numbers are times, smaller ones durations back from now. */
const SMALLEST_TIME = 1e12;

const LIMITS = { action: 80, targetId: 120, view: 48, detail: 180 };
const CATEGORIES: AuditCategory[] = [
  'navigation',
  'ui',
  'project',
  'terminal',
  'build',
  'settings',
  'guide',
  'error',
];
const STATUSES: OperationAuditEntry['status'][] = ['ok', 'error', 'info'];

/** An entry as it comes in: windows and services may leave out members, and a window may send anything. */
export type AuditRecord = { [K in keyof Omit<OperationAuditEntry, 'id'>]?: unknown };

/** What the user just did in the workbench. Kept in memory only, without anything that looks like a secret. */
export class OperationAuditLog {
  #entries: OperationAuditEntry[] = [];
  #maxEntries: number;

  constructor(maxEntries = DEFAULT_MAX_ENTRIES) {
    this.#maxEntries = clamp(maxEntries, 10, 2000);
  }

  /** Answers the stored entry; null for a record without an action. */
  record(record: AuditRecord): OperationAuditEntry | null {
    const action = sanitizeText(record.action, LIMITS.action);
    if (!action) return null;
    const entry: OperationAuditEntry = {
      id: `op_${randomUUID().slice(0, 8)}`,
      at: isPositive(record.at) ? Math.floor(record.at) : Date.now(),
      persona: record.persona === 'kest-desktop' ? 'kest-desktop' : 'kest-arm',
      category: toCategory(record.category),
      action,
      targetId: sanitizeText(record.targetId, LIMITS.targetId) || undefined,
      view: sanitizeText(record.view, LIMITS.view) || undefined,
      status: oneOf(STATUSES, record.status) ?? 'ok',
      detail: sanitizeText(record.detail, LIMITS.detail) || undefined,
    };
    const last = this.#entries.at(-1);
    if (last && isRepeat(last, entry)) {
      last.at = entry.at;
      return { ...last };
    }
    this.#entries.push(entry);
    this.#entries.splice(0, this.#entries.length - this.#maxEntries);
    return { ...entry };
  }

  /** The newest entries that match, oldest first. */
  query(query: OperationAuditQuery = {}): OperationAuditQueryResult {
    const limit = Number.isFinite(query.limit) ? Number(query.limit) : DEFAULT_QUERY_LIMIT;
    const since = startOf(query.sinceMs);
    const category = query.category ? toCategory(query.category) : undefined;
    const matching = this.#entries.filter(
      (entry) =>
        entry.at >= since &&
        (!category || entry.category === category) &&
        (!query.persona || entry.persona === query.persona),
    );
    const newest = matching.slice(-clamp(limit, 1, MAX_QUERY_LIMIT));
    return { entries: newest.map((entry) => ({ ...entry })), totalBuffered: this.#entries.length };
  }

  size(): number {
    return this.#entries.length;
  }

  clear(): void {
    this.#entries = [];
  }
}

function sanitizeText(value: unknown, limit: number): string {
  return redactSecrets(compactText(value)).slice(0, limit);
}

function toCategory(value: unknown): AuditCategory {
  return oneOf(CATEGORIES, value) ?? 'ui';
}

function oneOf<T extends string>(allowed: readonly T[], value: unknown): T | undefined {
  const text = String(value ?? '')
    .trim()
    .toLowerCase();
  return allowed.find((candidate) => candidate === text);
}

function isRepeat(last: OperationAuditEntry, next: OperationAuditEntry): boolean {
  return (
    Math.abs(next.at - last.at) <= DEDUPE_WINDOW_MS &&
    last.persona === next.persona &&
    last.category === next.category &&
    last.action === next.action &&
    last.targetId === next.targetId &&
    last.view === next.view &&
    last.status === next.status &&
    last.detail === next.detail
  );
}

function startOf(sinceMs: unknown): number {
  if (!isPositive(sinceMs)) return 0;
  return sinceMs > SMALLEST_TIME ? sinceMs : Date.now() - sinceMs;
}

function isPositive(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0;
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, Math.floor(value)));
}
