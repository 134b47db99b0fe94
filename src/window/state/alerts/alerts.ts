/*
 * Holds the list of failure alerts and the pure rules by which it grows and is marked as read. A
 * new alert goes in front, pushes out unread ones that say the same, and the list is then cut to
 * its limit. The count of unread alerts is derived from the list, so it needs no upkeep.
 */
import { atom, type createStore } from 'jotai';
import type { AgentType, PtyStatus, PtyStatusEvent } from '../../../shared/terminals/records';
import type { WorkspaceSession } from '../../../shared/workspace';

const MOST_ALERTS = 40;

/** A terminal or agent that failed, as the alerts drawer lists it. */
export interface StatusNotification {
  id: string;
  sessionId: string;
  sessionTitle: string;
  agentType: AgentType;
  status: PtyStatus;
  message: string;
  snippet: string;
  timestamp: number;
  acknowledged: boolean;
}

/** Newest first. */
export const notificationsAtom = atom<StatusNotification[]>([]);

export const unacknowledgedCountAtom = atom(
  (get) => get(notificationsAtom).filter((alert) => !alert.acknowledged).length,
);

type Store = ReturnType<typeof createStore>;

/**
 * Returns the same array when nothing is unread for the session, so that the store sees no change
 * and wakes no subscriber.
 */
export function acknowledgeAlertsOf(store: Store, sessionId: string): void {
  store.set(notificationsAtom, (alerts) =>
    alerts.some((alert) => alert.sessionId === sessionId && !alert.acknowledged)
      ? alerts.map((alert) => (alert.sessionId === sessionId ? { ...alert, acknowledged: true } : alert))
      : alerts,
  );
}

/** Adds the alert of a failed session; it takes the place of an unread one that says the same. */
export function addAlert(
  alerts: readonly StatusNotification[],
  session: WorkspaceSession,
  event: PtyStatusEvent,
  facts: { now: number; seen: boolean; fallbackMessage: string },
): StatusNotification[] {
  const alert: StatusNotification = {
    id: `notif_${facts.now}_${Math.random().toString(36).slice(2, 6).padEnd(4, '0')}`,
    sessionId: session.id,
    sessionTitle: session.title,
    agentType: session.agentType,
    status: event.status,
    message: event.reason || facts.fallbackMessage,
    snippet: event.snippet ?? '',
    timestamp: facts.now,
    acknowledged: facts.seen,
  };
  // The message and the time play no part in the comparison. An alert already read is kept, so the
  // same failure can stand in the list again.
  const says = (other: StatusNotification) =>
    !other.acknowledged &&
    other.sessionId === alert.sessionId &&
    other.status === alert.status &&
    other.snippet === alert.snippet;
  // The new alert comes first, so the cut drops the oldest: with 40 read alerts, the last one
  // goes.
  return [alert, ...alerts.filter((other) => !says(other))].slice(0, MOST_ALERTS);
}
