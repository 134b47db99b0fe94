/*
 * Supplies the parts for showing an agent's prompt and answering it. Question, the permission
 * buttons and StaleNotice check the row themselves and render nothing when it does not call for
 * them, so a caller can place them without testing first. An answer goes to the Permissions object
 * from useDashboard, and its outcome comes back through shared atoms that rest the buttons or
 * bring up the notice.
 */
import { useAtomValue } from 'jotai';
import { Check, SquareTerminal, X } from 'lucide-react';
import { type MouseEvent, useRef, useState } from 'react';
import { say, t } from '../../../shared/language';
import type { AgentDashboardRow } from '../../../shared/terminals/dashboard';
import type { PermissionDecision } from '../../../shared/terminals/records';
import { Button, type ButtonLook, Excerpt, Message } from '../../../ui';
import { useFrameActions } from '../../frame/actions';
import { ANSWER_MS } from '../../frame/useAnswer';
import { useJustAsked, useRecent } from '../../frame/useJustAsked';
import { useJustMoved } from '../../frame/useJustMoved';
import { hasLoadErrorAtom, needsUser, showsTerminalPrompt } from '../liveRows';
import { useDashboard } from '../services';
import {
  answeredPromptsAtom,
  isAnsweringAtom,
  noticeMatchesRuntime,
  permissionNoticesAtom,
  permissionTargetOf,
} from './permissions';

// What an agent asks and the ways to answer, alike on its card and in the attention queue.

export function Question({ row, isRepeated }: { row: AgentDashboardRow; isRepeated?: boolean }) {
  // A row that needs the user but has no question text gets the hint to check the terminal.
  if (!needsUser(row)) return null;
  return (
    <>
      <p>{row.question || t('dashboard.checkTerminal')}</p>
      {showsTerminalPrompt(row) && row.promptExcerpt && (
        <>
          <Excerpt atEnd={isRepeated}>{row.promptExcerpt}</Excerpt>
          {row.promptTruncated && <p className="dashboard-note">{t('dashboard.promptTruncated')}</p>}
        </>
      )}
    </>
  );
}

interface PermissionButtonsProps {
  row: AgentDashboardRow;
  approveLook?: ButtonLook;
}

export function PermissionButtons(props: PermissionButtonsProps) {
  // The key remounts the buttons for each new promptId, so shownAt and the state of the hooks
  // start afresh. Without it a second prompt would inherit the time at which the first one was
  // shown.
  return <ButtonsOfPrompt key={props.row.promptId} {...props} />;
}

function ButtonsOfPrompt({ row, approveLook }: PermissionButtonsProps) {
  const { permissions } = useDashboard();
  // Not since the agent has asked: its row comes up to a second later.
  const [shownAt] = useState(Date.now);
  const isJustAsked = useJustAsked(shownAt);
  const approve = useRef<HTMLButtonElement>(null);
  const isJustMoved = useJustMoved(approve);
  const answered = useAtomValue(answeredPromptsAtom)[row.sessionId];
  // The answer counts only for the prompt it was given to: after answering prompt 3, the buttons
  // of prompt 4 do not rest on its account.
  const isAnswered = useRecent(answered?.promptId === row.promptId ? answered?.at : undefined, ANSWER_MS);
  const isAnswering = useAtomValue(isAnsweringAtom);
  const hasLoadError = useAtomValue(hasLoadErrorAtom);
  // isAnswering is shared by all agents, so one answer on its way rests the buttons on every card.
  // This matches handleRespondPermission, which ignores a call while another is running.
  const isResting = isJustAsked || isJustMoved || isAnswered || isAnswering || hasLoadError;
  const target = permissionTargetOf(row);
  // This return has to stay below the hooks. The target disappears when the row leaves
  // 'waiting_permission', and React needs the same hooks in the same order on each render.
  if (!target) return null;

  // Builds the click handler for one decision. event.detail counts clicks: 1 for a single click, 2
  // for the second of a double click and 0 for a press from the keyboard, which therefore passes
  // too.
  const answer = (decision: PermissionDecision) => (event: MouseEvent) => {
    // By the second half of a double click another question may stand under the pointer, unread.
    if (event.detail <= 1) void permissions.handleRespondPermission(target, decision);
  };
  return (
    <>
      <Button
        ref={approve}
        look={approveLook}
        size="small"
        icon={<Check />}
        disabled={isResting}
        tooltip={say('Approve the request shown in this terminal')}
        onClick={answer('approve')}
      >
        {say('Approve')}
      </Button>
      <Button
        size="small"
        icon={<X />}
        disabled={isResting}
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
  // This is also false when the agent has no notice at all, so the lookup above may be undefined.
  if (!noticeMatchesRuntime(notice, row)) return null;
  return <Message tone="ask">{t('dashboard.permissionStale')}</Message>;
}
