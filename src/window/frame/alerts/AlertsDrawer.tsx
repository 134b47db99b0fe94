/*
 * Draws the side drawer with the waiting decisions handed in as `decisions` and, below them, one
 * button per entry of `notificationsAtom`. A press on an alert opens its session and, where the
 * drawer lies over the terminals, closes the drawer through the same atom that `WindowFrame` reads
 * to mount it. Clearing empties the alerts but leaves the decisions alone.
 */
import { useAtom, useAtomValue, useSetAtom } from 'jotai';
import { Settings, Trash2 } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { say, t } from '../../../shared/language';
import { Button, classNames, EmptyNote, IconButton, StatusGlyph } from '../../../ui';
import { notificationsAtom, type StatusNotification } from '../../state/alerts/alerts';
import { useFrameActions } from '../actions';
import { showNotificationDrawerAtom, totalPendingAutopilotDecisionsAtom } from '../cells';
import './AlertsDrawer.css';

/** What failed, and above it the decisions that wait for the user. */
export function AlertsDrawer({ decisions }: { decisions: ReactNode }) {
  const { onOpenSettings, openSession } = useFrameActions();
  const [alerts, setAlerts] = useAtom(notificationsAtom);
  // `decisions` is a ready-made node that can't be counted here, so the number comes from its own
  // atom; the empty note needs both it and the alerts at zero.
  const pendingCount = useAtomValue(totalPendingAutopilotDecisionsAtom);
  const setOpen = useSetAtom(showNotificationDrawerAtom);
  const drawer = useRef<HTMLElement>(null);
  const showSession = (sessionId: string) => {
    openSession(sessionId);
    // Measured at the press, because the stylesheet decides the position: a drawer laid out beside
    // the stage stays open for the next alert.
    if (liesOverTerminals(drawer.current)) setOpen(false);
  };
  return (
    <aside ref={drawer} id="alerts-drawer" className="alerts-drawer" aria-label={say('Alerts')}>
      <header>
        <h2>{say('Error Alerts')}</h2>
        <IconButton
          label={t('navigation.alertSettings')}
          icon={<Settings />}
          onClick={() => {
            setOpen(false);
            onOpenSettings('notifications');
          }}
        />
        <Button
          look="plain"
          size="small"
          icon={<Trash2 />}
          tooltip={say('Clear all notifications')}
          onClick={() => setAlerts([])}
        >
          {say(' Clear')}
        </Button>
      </header>
      <div className="alerts-list">
        {decisions}
        {alerts.length === 0 && pendingCount === 0 && (
          <EmptyNote>
            {say(
              'No error alerts yet. Alerts appear only when a terminal or agent process fails or exits with an error.',
            )}
          </EmptyNote>
        )}
        {alerts.map((alert) => (
          <Alert key={alert.id} alert={alert} onOpen={showSession} />
        ))}
      </div>
    </aside>
  );
}

/** In a narrow window, where it would cover what was asked for. */
const liesOverTerminals = (drawer: HTMLElement | null) =>
  drawer !== null && getComputedStyle(drawer).position === 'absolute';

/**
 * An alert not yet acknowledged gets the classes `unack is-error`; the code under the message
 * appears only when there is a `snippet`.
 */
function Alert({ alert, onOpen }: { alert: StatusNotification; onOpen: (sessionId: string) => void }) {
  return (
    <button
      type="button"
      className={classNames('alert', !alert.acknowledged && 'unack is-error')}
      onClick={() => onOpen(alert.sessionId)}
    >
      <StatusGlyph status="failed" size={14} />
      <b>{alert.sessionTitle}</b>
      <time>{new Date(alert.timestamp).toLocaleTimeString(undefined, TIME)}</time>
      <span data-outside-text>{alert.message}</span>
      {alert.snippet && <code data-outside-text>{alert.snippet}</code>}
    </button>
  );
}

/**
 * It can stand below its use, since `Alert` reads it at render, after the module has run.
 */
const TIME = { hour: '2-digit', minute: '2-digit', second: '2-digit' } as const;
