/*
 * Shows the quick actions file as editable text while its atom says that it is open. `Editor`
 * binds the text to a shared atom and leaves saving, opening and resetting to `editing`, whose
 * outcomes it shows in the footer. `Hint` lists the action types and variables that the text may
 * use.
 */
import { useAtom, useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { say, t } from '../../shared/language';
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
  // `Editor` exists only while the dialog is open, so each opening starts without an old outcome.
  return isOpen && <Editor editing={editing} onClose={() => setOpen(false)} />;
}

function Editor({ editing, onClose }: { editing: QuickActionsEditing; onClose: () => void }) {
  // `save` is called without the text, which lives in this atom and not in the component.
  const [text, setText] = useAtom(quickActionsTextAtom);
  const path = useAtomValue(quickActionsAtom)?.path;
  // Undefined shows no message. A reset that gives no outcome leaves the one that was there at the
  // click.
  const [outcome, setOutcome] = useState<EditOutcome>();
  useEffect(() => {
    // A failure stays until another outcome replaces it; only a success goes away by itself.
    if (!outcome?.ok) return;
    const timer = setTimeout(() => setOutcome(undefined), SUCCESS_MS);
    // A new outcome or closing the dialog stops the old timer, which would otherwise clear a later
    // message too early.
    return () => clearTimeout(timer);
  }, [outcome]);
  return (
    <Dialog
      title={say('Configure Quick Actions (quickActions.json)')}
      width="form"
      onClose={onClose}
      footerStart={
        outcome && <Message tone={outcome.ok ? 'ok' : 'err'}>{outcome.text.replace(/^✓ /, '')}</Message>
      }
      footer={
        <>
          <Button onClick={onClose}>{say('Close')}</Button>
          <Button look="primary" onClick={async () => setOutcome(await editing.save())}>
            {say('Save quickActions.json')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <div className="quick-actions-file">
          <span>
            {say('File: ')}
            <code>{path}</code>
          </span>
          <Button
            size="small"
            tooltip={say('Open quickActions.json in system editor')}
            onClick={async () => setOutcome(await editing.openFile())}
          >
            {say('Open File')}
          </Button>
          <Button
            size="small"
            tooltip={say('Reset quickActions.json to built-in defaults')}
            onClick={async () => setOutcome((await editing.reset()) ?? outcome)}
          >
            {say('Reset Defaults')}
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

/**
 * The comma stands before each entry except the first. In the variables, the escaped dollar sign
 * keeps the outer braces literal, so a name such as `host` appears as `${host}`.
 */
function Hint() {
  return (
    <p className="quick-actions-hint">
      {say('Define buttons for ')}
      <b>{say('QUICK ACTIONS')}</b>
      {say('. Supported')} <code>actionType</code>{' '}
      {WORKBENCH_ACTIONS.map((type, index) => (
        <span key={type}>
          {index > 0 && ', '}
          <code>{type}</code>
        </span>
      ))}
      {say(', or ')}
      <code>terminal_exec</code>
      {say(' (with ')}
      <code>shellCommand</code> {say('and ')}
      <code>agentPrompt</code>
      {say('). Variables:')}{' '}
      {TEMPLATE_VARIABLES.map((name, index) => (
        <span key={name}>
          {index > 0 && ', '}
          <code>{`\${${name}}`}</code>
        </span>
      ))}
    </p>
  );
}
