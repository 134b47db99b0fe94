/*
 * Lets a window query the operation audit log and add entries to it.
 */
import type { MessageHandlers, RequestHandlers } from '../app/requests';
import type { OperationAuditLog } from '../guide/auditLog';

export function auditRequests(log: OperationAuditLog): RequestHandlers {
  return {
    // A persona named in the query wins; without one, callers see their own entries.
    getOperationAuditLog: ({ persona }, query) => log.query({ ...query, persona: query?.persona || persona }),
  };
}

export function auditMessages(log: OperationAuditLog): MessageHandlers {
  return {
    recordOperationAudit: ({ persona }, entry) => {
      // The caller's persona comes last and replaces one sent in the entry.
      if (typeof entry === 'object' && entry !== null) log.record({ ...entry, persona });
    },
  };
}
