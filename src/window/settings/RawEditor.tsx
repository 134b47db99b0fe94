/*
 * Edits the settings file as text, with the store's snapshot as the known state of the file and a
 * draft laid over it while there are unsaved edits. The draft remembers the text it began from,
 * which tells a change in the file from a change by the user. Saving waits for the last write,
 * reads the file again and goes on only if it is still the text this render knew.
 */
import { atom, useAtom, useAtomValue } from 'jotai';
import { Check } from 'lucide-react';
import { formatKeybinding, withShortcut } from '../../shared/keymap/display';
import { say } from '../../shared/language';
import { formatJson } from '../../shared/settings/jsonc';
import { Button, Message, TextArea } from '../../ui';
import { readSettings, settingsSnapshotAtom } from '../state/settings';
import type { SettingsEditing } from './editing';

interface Draft {
  text: string;
  /** The file as it was when the editing began. */
  base: string;
}

/**
 * Null means nothing is unsaved, and the text area follows the file. Being outside the component,
 * the draft survives unmounting.
 */
const draftAtom = atom<Draft | null>(null);

/** The file's text. Unsaved editing outlasts a visit to other screens, and changes of the file. */
export function RawEditor({ editing, isShown }: { editing: SettingsEditing; isShown: boolean }) {
  const snapshot = useAtomValue(settingsSnapshotAtom);
  const fileText = snapshot?.rawText ?? '';
  const [draft, setDraft] = useAtom(draftAtom);
  // Must stay below the hooks, which React needs in the same order on every render.
  if (!isShown) return null;
  const text = draft?.text ?? fileText;
  const edit = (next: string) => {
    // Fixed at the first edit, so later changes of the file do not move it.
    const base = draft?.base ?? fileText;
    // Typing back to the base ends the draft: from "a" to "ab" and back to "a" leaves null.
    setDraft(next === base ? null : { text: next, base });
  };
  const save = async () => {
    // Otherwise the read below could miss a write that the form has just begun.
    await editing.lastWrite;
    await editing.attempt(() => readSettings(editing.window));
    // What the form or another program has written meanwhile is shown first; the next press replaces it.
    if (editing.window.store.get(settingsSnapshotAtom)?.rawText !== snapshot?.rawText) return;
    // Typing during the save makes a new draft object, which differs from the saved one and is
    // kept.
    if (await editing.handleSaveRawJson(text)) setDraft((latest) => (latest === draft ? null : latest));
  };
  const discard = () =>
    editing.attempt(async () => {
      // Read before the draft goes, so a read that throws leaves the edits in place.
      await readSettings(editing.window);
      setDraft(null);
    });
  const heading = say('settings.json — Single Configuration File');
  return (
    <div className="settings-raw">
      <h2>{heading}</h2>
      <p className="settings-description">
        {say(
          'All workbench, terminal, agent, model tier, hardware, and toolchain preferences live in this single JSON file (supports',
        )}{' '}
        <code>{'//'}</code>
        {say(' comments and trailing commas).')}
      </p>
      <div className="settings-line">
        <Button onClick={() => edit(formatted(text))}>{say('Format JSON')}</Button>
        <Button look="primary" icon={<Check />} onClick={({ detail }) => detail < 2 && save()}>
          {withShortcut(say('Save settings.json (⌘S)'), '⌘S', formatKeybinding('mod+s'))}
        </Button>
        {draft && <Button onClick={discard}>{say('Discard my edits and reload')}</Button>}
      </div>
      {draft && draft.base !== fileText && (
        <Message tone="ask">
          {say('settings.json has changed since you began editing. Saving replaces those changes.')}
        </Message>
      )}
      <TextArea
        code
        aria-label={heading}
        spellCheck={false}
        value={text}
        onChange={edit}
        onKeyDown={(event) => {
          if (!(event.metaKey || event.ctrlKey) || event.key.toLowerCase() !== 's') return;
          event.preventDefault();
          // A held key repeats, and a second save after the first has refreshed the snapshot would
          // count as the next press and replace the newer file.
          if (!event.repeat) void save();
        }}
      />
    </div>
  );
}

/** A text with comments stays as it is: they would be lost. */
function formatted(text: string): string {
  try {
    // `JSON.parse` throws on comments and trailing commas, so only strict JSON is reformatted.
    return formatJson(JSON.parse(text));
  } catch {
    return text;
  }
}
