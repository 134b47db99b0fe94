/*
 * Serves queries on the operation audit log and records entries that windows send.
 */
import type { MessageHandlers, RequestHandlers } from '../../app/requests';
import type { OperationAuditLog } from '../../guide/auditLog';

export function auditRequests(log: OperationAuditLog) {
  return {
    getOperationAuditLog: ({ persona }, query) => log.query({ ...query, persona: query?.persona || persona }),
  } satisfies RequestHandlers;
}

export function auditMessages(log: OperationAuditLog) {
  return {
    recordOperationAudit: ({ persona }, entry) => {
      // Anything but an object is dropped silently; the persona is the caller's, whatever the
      // entry says.
      if (typeof entry === 'object' && entry !== null) log.record({ ...entry, persona });
    },
  } satisfies MessageHandlers;
}
