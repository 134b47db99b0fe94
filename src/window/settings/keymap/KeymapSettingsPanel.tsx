/*
 * Lists the keyboard commands by category, with search, filters, resets and a dialog for editing
 * one command. The bindings are resolved from the settings atom on every draw, and the conflicts,
 * the counts and the groups are derived from them. The component itself holds only the search
 * text, the filter and the binding being edited. Changes leave through the editing service, which
 * works on the keybindings entry of the settings.
 */
import { useAtomValue } from 'jotai';
import { RotateCcw } from 'lucide-react';
import { useState } from 'react';
import { type ResolvedKeybinding, resolveKeybindings } from '../../../shared/keymap/bindings';
import { detectDuplicateKeybindings, type KeybindingConflict } from '../../../shared/keymap/conflicts';
import { formatKeybinding } from '../../../shared/keymap/display';
import { t } from '../../../shared/language';
import {
  Button,
  classNames,
  EmptyNote,
  IconButton,
  Message,
  SearchField,
  SegmentedSwitch,
  Tag,
} from '../../../ui';
import { settingsAtom } from '../../state/settings';
import type { SettingsEditing } from '../editing';
import { ChordEditor } from './ChordEditor';
import { Keycaps } from './Keycaps';
import { groupByCategory } from './keybindingCategories';
import './keymap.css';
import { descriptionOf, matchesBinding, titleOf, withOverride } from './keymapRules';

/**
 * Changes address the whole object of overrides, not one command in it. The command ids contain
 * dots and are plain keys of that object, not paths into it. Resetting this path is what resets
 * all commands at once.
 */
const PATH = ['keybindings'];

/** Every command with its keys. */
export function KeymapSettingsPanel({
  searchQuery,
  editing,
}: {
  searchQuery: string;
  editing: SettingsEditing;
}) {
  const bindings = resolveKeybindings(useAtomValue(settingsAtom).keybindings);
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<'all' | 'modified' | 'conflicts'>('all');
  // Null while no dialog is open. It holds the binding as it was when the row was clicked, and the
  // dialog takes its starting text from there.
  const [edited, setEdited] = useState<ResolvedKeybinding | null>(null);

  // Looks through all bindings before any filter applies, so a row also reports a conflict with a
  // command that the search hides. The result is keyed by command id, and its size is the number
  // of commands shown on the filter and in the banner.
  const conflicts = detectDuplicateKeybindings(bindings);
  const modified = bindings.filter(({ isCustom }) => isCustom);
  // One list per filter value, so that the chosen filter can serve as the key. The keys must stay
  // the same as the values of the switch below.
  const filtered = {
    all: bindings,
    modified,
    conflicts: bindings.filter(({ command }) => conflicts.has(command.id)),
  };
  // The panel's own search wins over that of the form: with "tab" in the form and "clear" here,
  // only "clear" counts, and emptying this field brings "tab" back. Each binding is wrapped
  // because the grouping expects the category on the row itself, while a binding has it on its
  // command.
  const groups = groupByCategory(
    filtered[filter]
      .filter((binding) => matchesBinding(binding, search || searchQuery))
      .map((binding) => ({ binding, category: binding.command.category })),
  );
  // Both the dialog and the reset button of a row end here. A reset passes the default text, for
  // which withOverride removes the entry instead of writing it; an empty text from the dialog
  // unbinds the command. The callback builds the new object from the stored value it is given, so
  // the overrides of other commands are carried along.
  const store = ({ command }: ResolvedKeybinding, text: string) =>
    editing.change(PATH, (stored) => withOverride(stored, command, text));

  return (
    <>
      <div className="settings-panel">
        <div className="settings-line">
          <SearchField
            className="keymap-search"
            data-testid="keymap-search-input"
            aria-label={t('keymap.search')}
            placeholder={t('keymap.search')}
            clearLabel={t('keymap.clearSearch')}
            value={search}
            onChange={setSearch}
          />
          <SegmentedSwitch
            label={t('keymap.title')}
            className={classNames(conflicts.size > 0 && 'keymap-has-conflicts')}
            segments={[
              { value: 'all', label: t('keymap.all', { count: bindings.length }) },
              { value: 'modified', label: t('keymap.modified', { count: modified.length }) },
              {
                value: 'conflicts',
                label: t('keymap.conflicts', { count: conflicts.size }),
                testId: 'keymap-conflicts-filter',
              },
            ]}
            value={filter}
            onChange={setFilter}
          />
          {modified.length > 0 && (
            <Button
              icon={<RotateCcw />}
              tooltip={t('keymap.resetHint')}
              onClick={() => editing.handleResetPath(PATH)}
            >
              {t('keymap.resetAll')}
            </Button>
          )}
        </div>
        {conflicts.size > 0 && (
          <div data-testid="keymap-conflict-banner">
            <Message
              tone="ask"
              actions={
                filter !== 'conflicts' && (
                  <Button size="small" onClick={() => setFilter('conflicts')}>
                    {t('keymap.showConflicts')}
                  </Button>
                )
              }
            >
              <strong>{t('keymap.conflictCount', { count: conflicts.size })}</strong>{' '}
              {t('keymap.conflictHelp')}
            </Message>
          </div>
        )}
      </div>
      {groups.length === 0 && <EmptyNote>{t('keymap.empty')}</EmptyNote>}
      {groups.map(({ label, rows }) => (
        <section key={label}>
          <h3 className="keymap-group">{label}</h3>
          {rows.map(({ binding }) => (
            <BindingRow
              key={binding.command.id}
              binding={binding}
              conflicts={conflicts.get(binding.command.id) ?? []}
              onEdit={() => setEdited(binding)}
              onReset={() => store(binding, binding.command.defaultKey)}
            />
          ))}
        </section>
      ))}
      {edited && (
        <ChordEditor
          binding={edited}
          bindings={bindings}
          onStore={(text) => store(edited, text)}
          onClose={() => setEdited(null)}
        />
      )}
    </>
  );
}

interface BindingRowProps {
  binding: ResolvedKeybinding;
  /**
   * Empty for a command that nothing conflicts with, which leaves out the tag.
   */
  conflicts: KeybindingConflict[];
  onEdit: () => void;
  /**
   * Offered only for a custom binding; it puts the command back to its default keys.
   */
  onReset: () => void;
}

/**
 * Draws one command with its names on one side and its keys on the other. The keys are themselves
 * the button that opens the editor, and they have three forms: a red tag with the raw text if it
 * is invalid, keycaps for a chord, or a text for a command without keys. Invalid is asked first,
 * so a mistake in the settings isn't shown as unbound.
 */
function BindingRow({ binding, conflicts, onEdit, onReset }: BindingRowProps) {
  const { command, isCustom, invalid, rawKey, chord } = binding;
  return (
    <div
      className={classNames('settings-row keymap-row', isCustom && 'modified')}
      data-testid={`keymap-row-${command.id}`}
    >
      <div>
        <div className="settings-name">
          <strong>{titleOf(command.id)}</strong>
          <code>{command.id}</code>
          {isCustom && <Tag tone="accent">{t('keymap.user')}</Tag>}
          {conflicts.length > 0 && <ConflictTag conflicts={conflicts} />}
        </div>
        <p className="settings-description">{descriptionOf(command.id)}</p>
      </div>
      <div className="keymap-keys">
        {isCustom && (
          <IconButton
            label={t('keymap.resetOne')}
            tooltip={t('keymap.resetDefault', { key: formatKeybinding(command.defaultKey) })}
            icon={<RotateCcw />}
            onClick={onReset}
          />
        )}
        <Button data-testid={`keymap-edit-${command.id}`} tooltip={t('keymap.editHint')} onClick={onEdit}>
          {invalid && (
            <Tag tone="err" tooltip={rawKey}>
              {t('keymap.invalid', { key: rawKey })}
            </Tag>
          )}
          {!invalid && (chord.length > 0 ? <Keycaps chord={chord} /> : t('keymap.unbound'))}
        </Button>
      </div>
    </div>
  );
}

/**
 * The tag names all conflicting commands but takes its wording from the first conflict. The
 * tooltip has a line for each with its own kind: after an exact conflict and a prefix one, the tag
 * speaks of a duplicate, while the second line still says prefix.
 */
function ConflictTag({ conflicts }: { conflicts: KeybindingConflict[] }) {
  const titles = conflicts.map(({ conflictingCommandId }) => titleOf(conflictingCommandId)).join(', ');
  const lines = conflicts.map(({ kind, conflictingCommandId: id }) =>
    t(kind === 'exact' ? 'keymap.duplicateWith' : 'keymap.prefixWith', { title: titleOf(id), id }),
  );
  return (
    <Tag tone="ask" className="keymap-conflict" tooltip={lines.join('\n')}>
      {t(conflicts[0]?.kind === 'exact' ? 'keymap.duplicate' : 'keymap.prefix', { titles })}
    </Tag>
  );
}
