/*
 * Draws the editable fields of one AgentResult and hands each edit straight back to it, so no
 * state is kept here. The reply text and the button for a selection by the model show in whatever
 * mode the fields are used; the recipient and the instruction join them only for a hand-over. The
 * fields and the button read the same atom and go off together as soon as isEditable turns false.
 */
import { useAtomValue } from 'jotai';
import { Sparkles } from 'lucide-react';
import { agentProfileOf } from '../../shared/agents/profiles';
import { t } from '../../shared/language';
import { type HandoverRecipient, RESULT_MAX_CHARS } from '../../shared/terminals/results';
import { Button, Choice, Disclosure, TextArea } from '../../ui';
import { projectTerminalGroupsAtom } from '../state/sessions/sessionLists';
import { modelProfilesAtom } from '../state/settings';
import { type AgentResult, chosenRecipient, isEditable, sharesProject } from './agentResult';

/**
 * Limits only what can be typed into the field; editInstruction takes a text of any length.
 */
const INSTRUCTION_MAX_CHARS = 2000;

/** The reply as it will leave the dialog; for a hand-over also to whom, and with which words. */
export function ReplyFields({ result }: { result: AgentResult }) {
  const state = useAtomValue(result.stateAtom);
  // selectWithModel sends this same tier, so the note beside the button names the profile that
  // belongs to it.
  const { provider, model } = useAtomValue(modelProfilesAtom)[state.tier];
  const isHandover = result.action.mode === 'handover';
  const isSelecting = state.work === 'select';
  // editText and editInstruction do not test this themselves, so the fields have to be off while
  // work runs or after a delivery may have begun.
  const disabled = !isEditable(state);
  return (
    <>
      {isHandover && <RecipientChoice result={result} />}
      <TextArea
        code
        label={t('handover.replyText')}
        rows={9}
        maxLength={RESULT_MAX_CHARS}
        spellCheck={false}
        value={state.text}
        disabled={disabled}
        onChange={result.editText}
      />
      <div className="agent-result-model">
        <Button
          icon={<Sparkles />}
          busy={isSelecting}
          disabled={disabled}
          onClick={() => result.selectWithModel()}
        >
          {isSelecting ? t('handover.aiSelecting') : t('handover.aiSelect')}
        </Button>
        <p className="agent-result-note">{t('handover.aiSelectDisclosure', { provider, model })}</p>
      </div>
      {isHandover && (
        <div>
          <TextArea
            label={t('handover.instruction')}
            placeholder={t('handover.instructionPlaceholder')}
            rows={2}
            maxLength={INSTRUCTION_MAX_CHARS}
            value={state.instruction}
            disabled={disabled}
            onChange={result.editInstruction}
          />
          <Disclosure title={t('handover.messageContext')}>
            <p className="agent-result-note">{t('handover.messageContextHelp')}</p>
          </Disclosure>
        </div>
      )}
    </>
  );
}

/**
 * Each poll replaces the list, and the choice is looked up in the newest one. If the chosen
 * session drops out, the value falls back to '' while recipientId stays in the state, so the
 * choice shows again should the session return.
 */
function RecipientChoice({ result }: { result: AgentResult }) {
  const state = useAtomValue(result.stateAtom);
  const isNear = sharesProject(result.action.session, useAtomValue(projectTerminalGroupsAtom));
  const { recipients = [] } = state;
  const chosen = chosenRecipient(state);
  const readiness = chosen?.ready ? t('handover.recipientReady') : chosen?.reason;
  // An undefined list means that no answer has come yet and gives no note; only an answered, empty
  // list says that there are no recipients.
  const note = state.recipients?.length === 0 ? t('handover.noRecipients') : readiness;
  return (
    <Choice
      autoFocus
      label={t('handover.recipient')}
      note={note && <span role="status">{note}</span>}
      value={chosen?.sessionId ?? ''}
      disabled={!isEditable(state)}
      onChange={result.chooseRecipient}
    >
      <option value="">{t('handover.chooseRecipient')}</option>
      <Recipients label={t('handover.sameProject')} list={recipients.filter(isNear)} />
      <Recipients label={t('handover.otherProjects')} list={recipients.filter((one) => !isNear(one))} />
    </Choice>
  );
}

function Recipients({ label, list }: { label: string; list: HandoverRecipient[] }) {
  // Without this, a project with no recipients would still show its heading over nothing.
  if (list.length === 0) return null;
  return (
    <optgroup label={label}>
      {list.map(({ sessionId, title, agentType, ready, status, cwd }) => (
        <option key={sessionId} value={sessionId}>
          {[title, agentProfileOf(agentType).name, ready ? t('handover.ready') : status, cwd].join(' · ')}
        </option>
      ))}
    </optgroup>
  );
}
