import { useAtom, useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { t } from '../../shared/language';
import { Button, Dialog, Message, TextArea } from '../../ui';
import { quickActionsAtom } from '../state/settings';
import {
  type EditOutcome,
  isQuickActionsDialogOpenAtom,
  type QuickActionsEditing,
  quickActionsTextAtom,
} from './editing';
import './QuickActionsDialog.css';
import { TEMPLATE_VARIABLES } from './template';

const SUCCESS_MS = 2500;

/** Edits the file of the quick actions as text. */
export function QuickActionsDialog({ editing }: { editing: QuickActionsEditing }) {
  const [isOpen, setOpen] = useAtom(isQuickActionsDialogOpenAtom);
  return isOpen && <Editor editing={editing} onClose={() => setOpen(false)} />;
}

function Editor({ editing, onClose }: { editing: QuickActionsEditing; onClose: () => void }) {
  const [text, setText] = useAtom(quickActionsTextAtom);
  const path = useAtomValue(quickActionsAtom)?.path;
  const [outcome, setOutcome] = useState<EditOutcome>();
  useEffect(() => {
    if (!outcome?.ok) return;
    const timer = setTimeout(() => setOutcome(undefined), SUCCESS_MS);
    return () => clearTimeout(timer);
  }, [outcome]);
  return (
    <Dialog
      title={t('ui.0c9c1634da8e')}
      width="form"
      onClose={onClose}
      footerStart={
        outcome && <Message tone={outcome.ok ? 'ok' : 'err'}>{outcome.text.replace(/^✓ /, '')}</Message>
      }
      footer={
        <>
          <Button onClick={onClose}>{t('ui.45d40f18ea79')}</Button>
          <Button look="primary" onClick={async () => setOutcome(await editing.save())}>
            {t('ui.e4ca26904256')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <div className="quick-actions-file">
          <span>
            {t('ui.35a13f8518db')}
            <code>{path}</code>
          </span>
          <Button
            size="small"
            tooltip={t('ui.882c82b8fbbd')}
            onClick={async () => setOutcome(await editing.openFile())}
          >
            {t('ui.1e8d18f62f2d')}
          </Button>
          <Button
            size="small"
            tooltip={t('ui.1a8fe4ca8310')}
            onClick={async () => setOutcome((await editing.reset()) ?? outcome)}
          >
            {t('ui.9242e12fb432')}
          </Button>
        </div>
        <Hint />
        <TextArea
          aria-label={t('quickActions.jsonEditor')}
          className="quick-actions-text"
          data-autofocus
          code
          rows={18}
          spellCheck={false}
          value={text}
          onChange={setText}
        />
      </div>
    </Dialog>
  );
}

const WORKBENCH_ACTIONS = [
  'workbench_deploy',
  'workbench_debug_fix',
  'workbench_doctor',
  'workbench_clean_git',
];

function Hint() {
  return (
    <p className="quick-actions-hint">
      {t('ui.4c8b924a36c0')}
      <b>{t('ui.649151aec560')}</b>
      {t('ui.ab869b6f4f39')} <code>actionType</code>{' '}
      {WORKBENCH_ACTIONS.map((type, index) => (
        <span key={type}>
          {index > 0 && ', '}
          <code>{type}</code>
        </span>
      ))}
      {t('ui.a9e8673452d7')}
      <code>terminal_exec</code>
      {t('ui.ecb8cc6567e7')}
      <code>shellCommand</code> {t('ui.427a379ae3e6')}
      <code>agentPrompt</code>
      {t('ui.2b3e70cbff9f')}{' '}
      {TEMPLATE_VARIABLES.map((name, index) => (
        <span key={name}>
          {index > 0 && ', '}
          <code>{`\${${name}}`}</code>
        </span>
      ))}
    </p>
  );
}
