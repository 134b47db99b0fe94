/*
 * Shows what an agent asks and chooses between terminal controls and a text box for the answer. A
 * terminal prompt or an exited agent gets the buttons from Prompt, and any other row gets
 * ReplyBox. The Reply object made in FollowUp holds the draft and the sending state in an atom;
 * ReplyBox reads that state and weighs it against the row's current target to decide what may be
 * sent or pinned.
 */
import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { t } from '../../../shared/language';
import type { AgentDashboardRow } from '../../../shared/terminals/dashboard';
import { RESULT_MAX_CHARS } from '../../../shared/terminals/results';
import { Button, CardPart, classNames, Disclosure, TextArea } from '../../../ui';
import { hasLoadErrorAtom, needsUser, showsTerminalPrompt } from '../liveRows';
import { useDashboard } from '../services';
import { hasExited } from './cardTexts';
import { OpenTerminalButton, PermissionButtons, Question, StaleNotice } from './Prompt';
import { canPin, canSend, Reply, replyStatus } from './reply';

interface FollowUpProps {
  title: string;
  row: AgentDashboardRow;
}

/** What the agent asks, and the one way to answer that its terminal takes now. */
export function FollowUp({ title, row }: FollowUpProps) {
  // Reply receives this window at the first render only, because a state initializer does not run
  // again.
  const { window } = useDashboard();
  // Kept here, so that a draft outlasts a permission prompt that takes the place of its box.
  const [reply] = useState(() => new Reply(window));
  return (
    <CardPart
      className={classNames(needsUser(row) && 'agent-card-pending')}
      data-testid="dashboard-follow-up"
    >
      <h4>{t('dashboard.followUp')}</h4>
      <Question row={row} isRepeated />
      {showsTerminalPrompt(row) || hasExited(row) ? (
        <div className="dashboard-actions">
          <PermissionButtons row={row} />
          <OpenTerminalButton sessionId={row.sessionId} />
        </div>
      ) : (
        <ReplyBox title={title} row={row} reply={reply} />
      )}
      <StaleNotice row={row} />
    </CardPart>
  );
}

function ReplyBox({ title, row, reply }: FollowUpProps & { reply: Reply }) {
  // While isBusy is set the text box is disabled, so the draft cannot be edited under a message
  // that is on its way.
  const state = useAtomValue(reply.stateAtom);
  // After a load error the row may be out of date, so it offers no target. Typing still works, but
  // a draft begun then belongs to no prompt and has to be pinned once a target is back, as the
  // first test in cards.test.ts shows.
  const target = useAtomValue(hasLoadErrorAtom) ? undefined : row.replyTarget;
  return (
    <Disclosure
      title={t('dashboard.reply')}
      className="reply-box"
      onOpen={(box) => box.querySelector('textarea')?.focus({ preventScroll: true })}
    >
      <TextArea
        label={t('dashboard.replyTo', { title })}
        rows={2}
        maxLength={RESULT_MAX_CHARS}
        value={state.draft}
        disabled={state.isBusy}
        onChange={(draft) => reply.edit(draft, target)}
      />
      <div className="dashboard-actions">
        <Button
          size="small"
          busy={state.isBusy}
          disabled={!canSend(state, target)}
          onClick={() => reply.send(target)}
        >
          {t('dashboard.send')}
        </Button>
        {canPin(state, target) && (
          <Button size="small" onClick={() => reply.pin(target)}>
            {t('dashboard.useCurrentPrompt')}
          </Button>
        )}
      </div>
      <p role="status" className={state.isUncertain ? 'dashboard-error' : 'dashboard-note'}>
        {replyStatus(state, target)}
      </p>
    </Disclosure>
  );
}
