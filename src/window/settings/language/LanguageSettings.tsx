/*
 * Lets the user choose, import, export and remove language packs. The packs live in the shared
 * languages object, which is not React state, so the actions that change it run through perform,
 * whose new outcome record redraws the panel. The selected pack and the active one may differ
 * until the page is loaded again; the status line and the look of the reload button show this.
 */
import { useSetAtom } from 'jotai';
import { Download, RotateCw, Upload } from 'lucide-react';
import { useRef, useState } from 'react';
import { languages, t } from '../../../shared/language';
import { MAX_PACK_BYTES } from '../../../shared/language/languageManager';
import { LanguageError } from '../../../shared/language/packValidation';
import { formatJson } from '../../../shared/settings/jsonc';
import { Button, Choice, Message } from '../../../ui';
import { questionAtom } from '../../state/question';
import { LanguageOptions } from './LanguageOptions';

/**
 * Searches fixed English words together with the panel's labels in the active language, so
 * "locale" finds the panel whatever language is shown. A blank query matches.
 */
export function matchesLanguageSettingsQuery(query: string): boolean {
  const texts = ['title', 'instructions', 'selected', 'export', 'import', 'reload'].map((name) =>
    t(`language.${name}`),
  );
  return ['language locale i18n pack', ...texts].join(' ').toLowerCase().includes(query.trim().toLowerCase());
}

/** Chooses, imports and removes language packs. A choice takes effect when the page is loaded again. */
export function LanguageSettings() {
  // A new record after every action, so that the manager's new state is drawn.
  const [outcome, setOutcome] = useState({ error: '', notice: '' });
  const ask = useSetAtom(questionAtom);
  const chooser = useRef<HTMLInputElement>(null);
  // Read afresh on every draw, so the values are as new as the last redraw.
  const { selected, active, warning } = languages;

  // Awaiting inside the try catches both an action that throws at once and one whose promise
  // fails, such as importFile.
  const perform = async (action: () => unknown) => {
    try {
      await action();
      // Only the error is cleared. An import has set its notice just before this line runs, and
      // replacing the whole record would lose it.
      setOutcome((last) => ({ ...last, error: '' }));
    } catch (error) {
      // Any failure without a code of its own, for instance one while reading the file, is
      // reported as an invalid pack.
      const code = error instanceof LanguageError ? error.code : 'invalidPack';
      setOutcome((last) => ({ ...last, error: t(`language.${code}`) }));
    }
  };
  const importFile = async (file: File) => {
    // The size is checked before the text is read, so a file over the limit is never loaded. The
    // error goes to perform, which shows it.
    if (file.size > MAX_PACK_BYTES) throw new LanguageError('packTooLarge');
    const { name, messages } = languages.importPack(await file.text());
    // The notice sets the pack's number of messages against that of the baseline, for example 40
    // of 50.
    const [count, total] = [Object.keys(messages).length, Object.keys(languages.baseline.messages).length];
    setOutcome({ error: '', notice: t('language.imported', { name, count, total }) });
  };
  const askToReload = () =>
    ask({
      title: t('language.reload'),
      text: t('language.reloadConfirm'),
      agree: t('language.reload'),
      // Runs only once the user has agreed to the question.
      onAgree: () => location.reload(),
    });

  return (
    <div className="settings-panel">
      <Choice
        label={t('language.selected')}
        value={selected}
        onChange={(locale) => perform(() => languages.select(locale))}
      >
        <LanguageOptions />
      </Choice>
      <div className="settings-line">
        <Button icon={<Download />} onClick={exportEnglishPack}>
          {t('language.export')}
        </Button>
        <Button icon={<Upload />} onClick={() => chooser.current?.click()}>
          {t('language.import')}
        </Button>
        <input
          ref={chooser}
          hidden
          type="file"
          accept=".json,application/json"
          aria-label={t('language.import')}
          onChange={({ target }) => {
            // The file has to be taken before the value is cleared, because clearing empties the
            // list of files. Without the clearing, choosing the same file twice would fire no
            // second change event, so a corrected pack couldn't be imported again under its name.
            // A choice without a file does nothing.
            const file = target.files?.[0];
            target.value = '';
            if (file) void perform(() => importFile(file));
          }}
        />
        {languages.canRemove(selected) && (
          <Button look="danger" onClick={() => perform(() => languages.remove(selected))}>
            {t('language.remove')}
          </Button>
        )}
        <Button
          look={selected === active.locale ? 'default' : 'primary'}
          icon={<RotateCw />}
          onClick={askToReload}
        >
          {t('language.reload')}
        </Button>
      </div>
      <p role="status" className="settings-description">
        {outcome.notice ||
          (selected === active.locale ? t('language.active', { name: active.name }) : t('language.pending'))}
      </p>
      {warning && <Message tone="ask">{t(`language.${warning}`)}</Message>}
      {outcome.error && <Message tone="err">{outcome.error}</Message>}
    </div>
  );
}

/**
 * Exports the baseline pack, whichever language is selected or active. The browser downloads a
 * file only through a link, so one is made and clicked without ever being put on the page.
 */
function exportEnglishPack(): void {
  const { version, locale, name, messages } = languages.baseline;
  const file = new Blob([formatJson({ version, locale, name, messages })], { type: 'application/json' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = 'kest-language-en.json';
  link.click();
  // The URL keeps the data in memory until it is revoked. The wait of one second gives the
  // download time to start, as revoking right after the click could cut it off.
  setTimeout(() => URL.revokeObjectURL(link.href), 1000);
}
