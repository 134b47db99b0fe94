import { useAtomValue } from 'jotai';
import { Check, SquareTerminal, X } from 'lucide-react';
import type { MouseEvent } from 'react';
import { say, t } from '../../../shared/language';
import type { AgentDashboardRow } from '../../../shared/terminals/dashboard';
import type { PermissionDecision } from '../../../shared/terminals/records';
import { Button, type ButtonLook, Excerpt, Message } from '../../../ui';
import { useFrameActions } from '../../frame/actions';
import { hasLoadErrorAtom, needsUser, showsTerminalPrompt } from '../liveRows';
import { useDashboard } from '../services';
import {
  isAnsweringAtom,
  noticeMatchesRuntime,
  permissionNoticesAtom,
  permissionTargetOf,
} from './permissions';

// What an agent asks and the ways to answer, alike on its card and in the attention queue.

export function Question({ row }: { row: AgentDashboardRow }) {
  if (!needsUser(row)) return null;
  return (
    <>
      <p>{row.question || t('dashboard.checkTerminal')}</p>
      {showsTerminalPrompt(row) && row.promptExcerpt && (
        <>
          <Excerpt>{row.promptExcerpt}</Excerpt>
          {row.promptTruncated && <p className="dashboard-note">{t('dashboard.promptTruncated')}</p>}
        </>
      )}
    </>
  );
}

export function PermissionButtons({
  row,
  approveLook,
}: {
  row: AgentDashboardRow;
  approveLook?: ButtonLook;
}) {
  const { permissions } = useDashboard();
  const isAnswering = useAtomValue(isAnsweringAtom);
  const hasLoadError = useAtomValue(hasLoadErrorAtom);
  const target = permissionTargetOf(row);
  if (!target) return null;

  const answer = (decision: PermissionDecision) => (event: MouseEvent) => {
    // By the second half of a double click another question may stand under the pointer, unread.
    if (event.detail <= 1) void permissions.handleRespondPermission(target, decision);
  };
  return (
    <>
      <Button
        look={approveLook}
        size="small"
        icon={<Check />}
        disabled={isAnswering || hasLoadError}
        tooltip={say('Approve the request shown in this terminal')}
        onClick={answer('approve')}
      >
        {say('Approve')}
      </Button>
      <Button
        size="small"
        icon={<X />}
        disabled={isAnswering || hasLoadError}
        tooltip={say('Deny the request shown in this terminal')}
        onClick={answer('deny')}
      >
        {say('Deny')}
      </Button>
    </>
  );
}

export function OpenTerminalButton({ sessionId }: { sessionId: string }) {
  const { openSession } = useFrameActions();
  return (
    <Button look="plain" size="small" icon={<SquareTerminal />} onClick={() => openSession(sessionId)}>
      {t('dashboard.openTerminal')}
    </Button>
  );
}

export function StaleNotice({ row }: { row: AgentDashboardRow }) {
  const notice = useAtomValue(permissionNoticesAtom)[row.sessionId];
  if (!noticeMatchesRuntime(notice, row)) return null;
  return <Message tone="ask">{t('dashboard.permissionStale')}</Message>;
}
