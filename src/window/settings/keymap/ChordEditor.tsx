/*
 * Edits the keys of one command in a dialog, by recording key presses or by typing. Both ways
 * write to one text, expression, and the chord, its validity and the conflicts are worked out from
 * that text on every draw. Switching between the tabs therefore carries the keys over. Nothing is
 * stored until Save or Unbind calls onStore, and the dialog closes after that has succeeded.
 */
import { useSetAtom } from 'jotai';
import { Keyboard } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { ResolvedKeybinding } from '../../../shared/keymap/bindings';
import type { KeybindingConflict } from '../../../shared/keymap/conflicts';
import { formatKeybinding } from '../../../shared/keymap/display';
import { keyboardEventToStroke } from '../../../shared/keymap/keyEvents';
import { chordToString, parseKeybinding } from '../../../shared/keymap/strokes';
import { t } from '../../../shared/language';
import { Button, Dialog, Message, Tabs, TextField } from '../../../ui';
import { keymapRecordingAtom } from '../../commands/keymap';
import { useBusy } from '../controls/useBusy';
import { Keycaps } from './Keycaps';
import { conflictsOfCandidate, titleOf } from './keymapRules';

interface ChordEditorProps {
  binding: ResolvedKeybinding;
  /** All of them, to find conflicts. */
  bindings: readonly ResolvedKeybinding[];
  /**
   * Receives the text to store; an empty text leaves the command without keys.
   */
  onStore: (text: string) => Promise<unknown>;
  onClose: () => void;
}

/** Records or takes in writing the keys of one command. While it is open, no key runs anything. */
export function ChordEditor({ binding, bindings, onStore, onClose }: ChordEditorProps) {
  const { id, defaultKey } = binding.command;
  const [mode, setMode] = useState<'record' | 'text'>('record');
  const [expression, setExpression] = useState(binding.rawKey);
  const [isSaving, run] = useBusy();
  // While true, the next recorded stroke replaces the chord instead of extending it. A ref is
  // enough, because the value steers only the next key press and is never drawn.
  const startsAnew = useRef(true);
  const setRecording = useSetAtom(keymapRecordingAtom);
  // The cleanup runs when the dialog goes away by whatever route, so the recording flag can't stay
  // set after closing.
  useEffect(() => {
    setRecording(true);
    return () => setRecording(false);
  }, [setRecording]);

  const candidate = expression.trim();
  const parsed = parseKeybinding(candidate);
  const chord = parsed ?? [];
  // Empty text means no keys, not a mistake, so Save stays enabled for it.
  const isInvalid = candidate !== '' && !parsed;
  // Conflicts only bring up a warning. Saving is still possible with them.
  const conflicts = conflictsOfCandidate(bindings, id, chord);
  // Save passes the trimmed text, and Unbind passes an empty one at once, whereas Clear and
  // Default merely change the text in the dialog. If storing fails, onClose isn't reached.
  const store = (text: string) => run(onStore(text)).then(onClose);

  const record = (event: KeyboardEvent) => {
    const stroke = keyboardEventToStroke(event.nativeEvent);
    // A press that gives no stroke is left alone and keeps its usual effect in the browser.
    if (!stroke) return;
    // The capture box is a button, so without this a recorded Enter would also click it. Stopping
    // the event keeps it from the handlers of the elements around the box.
    event.preventDefault();
    event.stopPropagation();
    // Shift isn't looked at here, so Shift+Escape closes the dialog as Escape does, while
    // Ctrl+Escape can be recorded.
    const isBare = !stroke.ctrl && !stroke.alt && !stroke.meta;
    if (isBare && event.key === 'Escape') return onClose();
    // Recording builds chords of at most two strokes. After ctrl-x, pressing ctrl-l gives "ctrl-x,
    // ctrl-l"; a third stroke drops both and stands alone.
    const kept = startsAnew.current || chord.length >= 2 ? [] : chord;
    const isErasing = isBare && !stroke.shift && event.key === 'Backspace';
    // Erasing works on the full chord and not on what was kept, so Backspace as the first key
    // turns a stored "ctrl-x, ctrl-l" into "ctrl-x" instead of emptying it. The next stroke then
    // extends what is left.
    setExpression(chordToString(isErasing ? chord.slice(0, -1) : [...kept, stroke]));
    startsAnew.current = false;
  };

  return (
    <Dialog
      title={titleOf(id)}
      icon={<Keyboard />}
      width={600}
      className="ui-dialog--question"
      closeLabel={t('keymap.close')}
      onClose={onClose}
      head={
        <Tabs
          inDialog
          label={titleOf(id)}
          tabs={[
            { id: 'record', label: t('keymap.record') },
            { id: 'text', label: t('keymap.type') },
          ]}
          active={mode}
          onSelect={(next) => {
            // The text may have been edited by hand in between, so the first stroke after a switch
            // begins a new chord.
            startsAnew.current = true;
            setMode(next);
          }}
        />
      }
      footerStart={
        <>
          <Button look="plain" onClick={() => setExpression('')}>
            {t('keymap.clear')}
          </Button>
          <Button look="plain" disabled={isSaving} onClick={() => store('')}>
            {t('keymap.unbind')}
          </Button>
          <Button
            look="plain"
            onClick={() => {
              // The default fills the text as a whole, and a stroke pressed after it replaces it
              // rather than being added to it.
              startsAnew.current = true;
              setExpression(defaultKey);
            }}
          >
            {t('keymap.default')}
          </Button>
        </>
      }
      footer={
        <>
          <Button onClick={onClose}>{t('keymap.cancel')}</Button>
          <Button
            look="primary"
            data-testid="keymap-save-btn"
            disabled={isSaving || isInvalid}
            onClick={() => store(candidate)}
          >
            {t('keymap.save')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <code className="settings-description">{id}</code>
        {mode === 'record' ? (
          <button
            type="button"
            ref={takeFocus}
            data-autofocus
            className="keymap-capture"
            data-testid="keymap-capture-box"
            onKeyDown={record}
          >
            <span className="settings-note">{t('keymap.captureHelp')}</span>
            {chord.length > 0 ? <Keycaps chord={chord} /> : t('keymap.waiting')}
          </button>
        ) : (
          <TextField
            code
            ref={takeFocus}
            data-testid="keymap-manual-input"
            label={t('keymap.expression')}
            placeholder="ctrl-x, ctrl-l"
            spellCheck={false}
            value={expression}
            onChange={setExpression}
          />
        )}
        {isInvalid && <Message tone="err">{t('keymap.invalidSyntax')}</Message>}
        {conflicts.length > 0 && <ConflictWarning conflicts={conflicts} />}
        {!isInvalid && conflicts.length === 0 && (
          <p className="settings-note">
            {t('keymap.normalized')} <code>{chordToString(chord) || t('keymap.unbound')}</code> ·{' '}
            {t('keymap.defaultLabel')}{' '}
            <code>{defaultKey ? formatKeybinding(defaultKey) : t('keymap.unbound')}</code>
          </p>
        )}
      </div>
    </Dialog>
  );
}

/**
 * Defined outside the component so that its identity stays the same: React then calls it only when
 * the element comes or goes. A function made during the draw would take the focus again on every
 * draw. The null arrives when the element is removed.
 */
function takeFocus(element: HTMLElement | null): void {
  element?.focus();
}

function ConflictWarning({ conflicts }: { conflicts: KeybindingConflict[] }) {
  // All commands in the way are named, but the kind of the first conflict alone decides the
  // wording of the message.
  const commands = conflicts.map(({ conflictingCommandId: id }) => `${titleOf(id)} (${id})`).join(', ');
  return (
    <div data-testid="keymap-recorder-conflict">
      <Message tone="ask">
        {t(conflicts[0]?.kind === 'exact' ? 'keymap.duplicateUsed' : 'keymap.prefixUsed', { commands })}
      </Message>
    </div>
  );
}
