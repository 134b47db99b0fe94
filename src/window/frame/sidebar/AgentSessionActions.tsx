/*
 * Builds the menu behind a session card's "…" button and reports the chosen entry to the parent
 * through onAction; nothing is carried out here. A shell session gets only rename and terminate,
 * because the three agent entries and the divider below them are left out for it.
 */
import { Copy, Ellipsis, Forward, NotepadText, Pencil, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { t } from '../../../shared/language';
import { MenuButton, MenuDivider, MenuItem } from '../../../ui';

/**
 * SessionCard handles rename and terminate itself and passes the other three on to
 * openAgentResult, so a new member would land there too unless it gets a branch of its own.
 */
export type SessionAction = 'handover' | 'copy' | 'summary' | 'rename' | 'terminate';

interface AgentSessionActionsProps {
  sessionId: string;
  title: string;
  isShell: boolean;
  onAction: (action: SessionAction) => void;
}

/** What can be done with a session, behind the "…" of its card. */
export function AgentSessionActions({ sessionId, title, isShell, onAction }: AgentSessionActionsProps) {
  // A plain function that returns an element, not a component. The action's name is also part of
  // the test id, so 'copy' yields agent-action-copy.
  const item = (action: SessionAction, icon: ReactNode, label: string, className?: string) => (
    <MenuItem
      icon={icon}
      className={className}
      data-testid={`agent-action-${action}`}
      onSelect={() => onAction(action)}
    >
      {label}
    </MenuItem>
  );
  return (
    <MenuButton
      size="row"
      label={t('handover.actionsFor', { title })}
      tooltip={t('handover.actions')}
      icon={<Ellipsis />}
      data-testid={`agent-actions-${sessionId}`}
      menuClassName="session-actions"
    >
      {!isShell && (
        <>
          {item('handover', <Forward />, t('handover.action.send'))}
          {item('copy', <Copy />, t('handover.action.copy'))}
          {item('summary', <NotepadText />, t('handover.action.summary'))}
          <MenuDivider />
        </>
      )}
      {item('rename', <Pencil />, t('handover.action.rename'))}
      {item('terminate', <Trash2 />, t('handover.action.terminate'), 'ui-menu-item--danger')}
    </MenuButton>
  );
}
