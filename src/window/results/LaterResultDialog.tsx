import { useAtom } from 'jotai';
import { later } from '../frame/later';
import { sessionsAtom, workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import { focusedSessionAtom } from '../state/sessions/sessionLists';
import type { Sessions } from '../state/sessions/sessions';
import { agentResultActionAtom } from './resultAction';

const AgentResultDialog = later(async () => (await import('./AgentResultDialog')).AgentResultDialog);

interface LaterResultDialogProps {
  window: WindowContext;
  sessions: Pick<Sessions, 'handleSelectSession'>;
}

/** The result dialog while it is open; another session or mode makes a fresh one. */
export function LaterResultDialog({ window, sessions }: LaterResultDialogProps) {
  const { core, store, widgets } = window;
  const [action, setAction] = useAtom(agentResultActionAtom);
  if (!action) return null;

  const openRecipient = (sessionId: string) => {
    if (store.get(sessionsAtom).some(({ id }) => id === sessionId)) sessions.handleSelectSession(sessionId);
    else core.focusSessionWindow(sessionId).catch(() => {});
  };
  const close = () => {
    setAction(null);
    // After a hand-over that is the recipient, where the next Enter submits the draft.
    const focused = store.get(focusedSessionAtom);
    if (focused && store.get(workbenchViewAtom) === 'coding-area') widgets.focus(focused.id);
  };
  return (
    <AgentResultDialog
      key={`${action.session.id}:${action.mode}`}
      window={window}
      action={action}
      onOpenRecipient={openRecipient}
      onClose={close}
    />
  );
}
