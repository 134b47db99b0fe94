/*
 * Shows an agent's last result in a dialog, in one of three modes: handing over, copying or
 * summarizing. An `AgentResult`, made once for the dialog, holds the state and does the work. The
 * dialog and its buttons subscribe to its atom and call its methods. The mode picks the title, the
 * body and the footer's buttons, while the loading sign, errors and notices are common to all
 * three.
 */
import { useAtomValue } from 'jotai';
import { Copy, Forward, NotepadText } from 'lucide-react';
import { useEffect, useState } from 'react';
import { agentProfileOf } from '../../shared/agents/profiles';
import { t } from '../../shared/language';
import type { ResultSnapshot } from '../../shared/terminals/results';
import { AgentMark, Button, Dialog, Message, Working } from '../../ui';
import type { WindowContext } from '../state/context';
import { ActivitySummary } from './ActivitySummary';
import './AgentResultDialog.css';
import { AgentResult, canCopy, canHandOver, chosenRecipient } from './agentResult';
import { ReplyFields } from './ReplyFields';
import type { AgentResultAction } from './resultAction';

interface AgentResultDialogProps {
  window: WindowContext;
  action: AgentResultAction;
  onOpenRecipient: (sessionId: string) => void;
  onClose: () => void;
}

/**
 * Titles are functions, so the text is looked up at render and follows the language in use then,
 * not the one at loading.
 */
const MODES = {
  handover: { title: () => t('handover.title'), icon: <Forward /> },
  copy: { title: () => t('handover.copyTitle'), icon: <Copy /> },
  summary: { title: () => t('handover.summaryTitle'), icon: <NotepadText /> },
};

/** What an agent produced last, shown before it is handed over, copied or summarized. */
export function AgentResultDialog({ window, action, onOpenRecipient, onClose }: AgentResultDialogProps) {
  // The initializer keeps one `AgentResult` across renders. A later change of `action` would not
  // reach it, so another result needs a newly mounted dialog.
  const [result] = useState(() => new AgentResult(window, action, onOpenRecipient));
  const { isLoading, snapshot, work, error, notice } = useAtomValue(result.stateAtom);
  // The arrow passes on what `open` answers, and React runs a function returned here as the
  // clean-up on unmount.
  useEffect(() => result.open(), [result]);
  const { session, mode } = action;
  // While work is going on, the dialog is locked and its close button disabled. The summary mode
  // adds no button to the footer, since its own stands in the body. An error and a notice are
  // independent and may show together.
  return (
    <Dialog
      title={MODES[mode].title()}
      icon={MODES[mode].icon}
      width="form"
      className="agent-result"
      testId="agent-result-dialog"
      locked={!!work}
      onClose={onClose}
      footer={
        <>
          <Button disabled={!!work} onClick={onClose}>
            {t('handover.close')}
          </Button>
          {mode === 'copy' && <CopyButton result={result} />}
          {mode === 'handover' && <SendButtons result={result} />}
        </>
      }
    >
      <div className="ui-form">
        <div className="agent-result-head">
          <AgentMark agent={session.agentType} />
          <p>
            <b>{session.title}</b> · {agentProfileOf(session.agentType).name}
            <code>{session.cwd}</code>
          </p>
          {snapshot && <Capture snapshot={snapshot} />}
        </div>
        {isLoading && <Working>{t('handover.loading')}</Working>}
        {snapshot &&
          (mode === 'summary' ? (
            <ActivitySummary result={result} snapshot={snapshot} />
          ) : (
            <ReplyFields result={result} />
          ))}
        {(error || notice) && (
          <div className="agent-result-outcome">
            {error && <Message tone="err">{error}</Message>}
            {notice && <Message tone="ok">{notice}</Message>}
          </div>
        )}
      </div>
    </Dialog>
  );
}

/**
 * The `Record` type makes the compiler demand a label for each quality that a snapshot can have.
 */
const QUALITIES: Record<ResultSnapshot['quality'], () => string> = {
  detected: () => t('handover.detected'),
  ai: () => t('handover.aiSelected'),
  excerpt: () => t('handover.excerpt'),
};

function Capture({ snapshot }: { snapshot: ResultSnapshot }) {
  // Says how the text was obtained and whether it is only a part, so the user can judge it before
  // passing it on. The time is shown in the locale's format, without the date.
  return (
    <div className="agent-result-capture agent-result-note">
      <p>
        {QUALITIES[snapshot.quality]()}
        {snapshot.truncated && (
          <>
            {' · '}
            <b>{t('handover.partial')}</b>
          </>
        )}
      </p>
      <p>{t('handover.captured', { time: new Date(snapshot.capturedAt).toLocaleTimeString() })}</p>
    </div>
  );
}

function CopyButton({ result }: { result: AgentResult }) {
  const state = useAtomValue(result.stateAtom);
  // The key turns from `true` to `false` when the snapshot arrives. React then mounts a new
  // button, and `autoFocus` takes effect again, which it would not on a mere update.
  return (
    <Button
      // Made anew when the text has come, so that it takes the keyboard and Enter copies.
      key={String(!state.snapshot)}
      autoFocus
      look="primary"
      disabled={!canCopy(state)}
      onClick={() => result.copy()}
    >
      {t('handover.copyText')}
    </Button>
  );
}

function SendButtons({ result }: { result: AgentResult }) {
  const state = useAtomValue(result.stateAtom);
  // May be missing while none is chosen; the main button then falls back to its general label.
  const recipient = chosenRecipient(state);
  const disabled = !canHandOver(state);
  // Both buttons share one condition, but `work` tells them apart, so only the pressed one shows
  // as busy: `draft` goes with `handOver(false)`, `submit` with `handOver(true)`.
  return (
    <>
      <Button busy={state.work === 'draft'} disabled={disabled} onClick={() => result.handOver(false)}>
        {t('handover.openDraft')}
      </Button>
      <Button
        look="primary"
        className="agent-result-send"
        busy={state.work === 'submit'}
        disabled={disabled}
        onClick={() => result.handOver(true)}
      >
        {recipient ? t('handover.sendTo', { title: recipient.title }) : t('handover.send')}
      </Button>
    </>
  );
}
