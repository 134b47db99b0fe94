/*
 * Describes logged operations and the query that reads them back, which may leave out every
 * condition.
 */
import type { WorkbenchPersona } from './persona';

export type AuditCategory =
  'navigation' | 'ui' | 'project' | 'terminal' | 'build' | 'settings' | 'guide' | 'error';

export interface OperationAuditEntry {
  id: string;
  at: number;
  persona: WorkbenchPersona;
  category: AuditCategory;
  action: string;
  targetId?: string;
  view?: string;
  status: 'ok' | 'error' | 'info';
  detail?: string;
}

export interface OperationAuditQuery {
  limit?: number;
  sinceMs?: number;
  /**
   * Takes any string, while an entry's category must be an `AuditCategory`, so a misspelt one
   * still compiles here.
   */
  category?: string;
  persona?: WorkbenchPersona;
}

export interface OperationAuditQueryResult {
  entries: OperationAuditEntry[];
  totalBuffered: number;
}
