/*
 * Turns page requests about terminals into calls on the terminal manager and keeps an audit trail
 * of creating, answering permission prompts and closing. `terminalRequests` serves calls that
 * return an answer, while `terminalMessages` serves keyboard input and resizing, which return
 * nothing. The session store is told of an id before the terminal is created or killed.
 */
import { basename } from 'node:path';
import type { PtyCreateRequest } from '../../../shared/terminals/records';
import type { MessageHandlers, RequestHandlers } from '../../app/requests';
import type { OperationAuditLog } from '../../guide/auditLog';
import type { SessionStore } from '../../settings/sessionStore';
import type { PtyManager } from '../../terminals/ptyManager';

export interface TerminalServices {
  terminals: Pick<
    PtyManager,
    | 'createSession'
    | 'respondToPermission'
    | 'programOf'
    | 'killSession'
    | 'launchAgentCommand'
    | 'syncSessionTitles'
  >;
  store: Pick<SessionStore, 'clearRecentlyClosed' | 'acknowledgeSessionClosed'>;
  audit: Pick<OperationAuditLog, 'record'>;
}

export function terminalRequests({ terminals, store, audit }: TerminalServices) {
  return {
    createPty: (caller, request) => {
      // The id is checked before any side effect, so a request without one leaves neither a store
      // change nor an audit entry.
      if (typeof request?.id !== 'string' || !request.id) {
        return { ok: false, error: 'A terminal needs a session id.' };
      }
      // A persona named in the request wins over that of the calling window, and the same value
      // goes to both the session and the audit entry.
      const persona = request.persona ?? caller.persona;
      // Happens before creation, so it takes effect even if `createSession` then fails.
      store.clearRecentlyClosed(request.id);
      const result = terminals.createSession({ ...request, persona });
      audit.record({
        persona,
        category: 'terminal',
        action: 'terminal.create',
        targetId: request.agentType || 'shell',
        status: result.ok ? 'ok' : 'error',
        detail: result.ok ? describe(request) : result.error,
      });
      return result;
    },
    respondPermission: ({ persona }, { sessionId, decision, promptId }) => {
      // Any other decision is refused before it can reach the terminal or become part of an audit
      // action name.
      if (decision !== 'approve' && decision !== 'deny') return false;
      // The result says whether the answer was typed; it sets the audit status and is also what
      // the page gets back.
      const typed = terminals.respondToPermission(sessionId, decision, promptId);
      const status = typed ? 'ok' : 'error';
      audit.record({
        persona,
        category: 'terminal',
        action: `permission.${decision}`,
        targetId: sessionId,
        status,
      });
      return typed;
    },
    getTerminalProgram: (_caller, ...request) => terminals.programOf(...request),
    killPty: ({ persona }, sessionId) => {
      if (typeof sessionId !== 'string' || !sessionId) return false;
      store.acknowledgeSessionClosed(sessionId);
      const action = 'terminal.close';
      // Recorded ahead of `killSession`, so the status is a neutral "info" and does not reflect
      // the boolean returned below.
      audit.record({ persona, category: 'terminal', action, targetId: sessionId, status: 'info' });
      return terminals.killSession(sessionId);
    },
    launchAgent: (_caller, { sessionId, agentType, customArgs }) =>
      terminals.launchAgentCommand(sessionId, agentType, customArgs),
    syncSessionTitles: (_caller, sessions) => {
      if (!Array.isArray(sessions)) return;
      // Entries without a text title, null ones included, are dropped one by one; the rest still
      // go through.
      terminals.syncSessionTitles(sessions.filter((session) => typeof session?.title === 'string'));
    },
  } satisfies RequestHandlers;
}

export function terminalMessages(terminals: Pick<PtyManager, 'write' | 'resize'>) {
  return {
    writePty: (_caller, { sessionId, data }) => {
      if (typeof data === 'string') terminals.write(sessionId, data);
    },
    resizePty: (_caller, { sessionId, cols, rows }) => void terminals.resize(sessionId, cols, rows),
  } satisfies MessageHandlers;
}

/**
 * Builds the audit detail from the parts that are present. Title "Build" with cwd "/work/app"
 * gives "Build · cwd=app"; with no title, project or cwd the join is empty and the result is
 * undefined.
 */
function describe({ title, projectId, cwd }: PtyCreateRequest): string | undefined {
  const folder = cwd && `cwd=${basename(cwd)}`;
  return [title || projectId, folder].filter(Boolean).join(' · ') || undefined;
}
