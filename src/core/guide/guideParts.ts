/*
 * Holds what the guide's runs share: the services a run is handed, the token limit, the fixed
 * result for a stopped run, and the one-line format for logs. The services come in as one object,
 * and several are narrowed with Pick to a single method, so a run depends on no more of them than
 * it calls.
 */
import type { GuideProgressEvent } from '../../shared/guide/chat';
import {
  ABORTED,
  type CompleteTextRequest,
  type CompleteTextResult,
  type ToolLoopRequest,
  type ToolLoopResult,
} from '../models/calls/records';
import type { OperationAuditLog } from './auditLog';
import type { GuideMemoryStore } from './memory/guideMemoryStore';
import type { GuideDocClient } from './tools/docClient';
import type { GuideToolExecutor } from './tools/toolExecutor';

/** What the guide works with. */
export interface GuideParts {
  loop(request: ToolLoopRequest): Promise<ToolLoopResult>;
  complete(request: CompleteTextRequest): Promise<CompleteTextResult>;
  getTier(): string;
  docs: Pick<GuideDocClient, 'index'>;
  memory: Pick<GuideMemoryStore, 'recordQuestion'>;
  audit: Pick<OperationAuditLog, 'query'>;
  tools: GuideToolExecutor;
  onProgress(event: GuideProgressEvent): void;
  log(line: string): void;
}

/** For each call of the model. */
export const MAX_TOKENS = 1200;
export const STOPPED = { ok: false, stopped: true, error: ABORTED } as const;
export const STOPPED_BY_USER = 'Stopped by the user.';

/**
 * Facts keep the order in which the caller wrote them: ('guide-samples', { chars: 900, count: 3 })
 * gives "guide-samples chars=900 count=3". Values are not quoted.
 */
export function logLine(name: string, facts: Record<string, string | number>): string {
  return [name, ...Object.entries(facts).map(([key, value]) => `${key}=${value}`)].join(' ');
}
