import { languages, say } from '../../shared/language';
import { Choice } from '../../ui';
import { useHub } from '../page/hubPage';

/** A page in a window speaks the window's language; one of its own lets the user choose. */
export function LanguageSettings() {
  const { window } = useHub();
  return (
    <section id="languageSettings">
      {window.isFramed ? (
        <p className="hub-note">{say('This page follows the language of the Pelm window.')}</p>
      ) : (
        <Choice
          label={say('Language')}
          value={languages.selected}
          onChange={(locale) => {
            languages.select(locale);
            location.reload();
          }}
        >
          {languages.packs.map(({ locale, name }) => (
            <option key={locale} value={locale}>
              {name}
            </option>
          ))}
        </Choice>
      )}
    </section>
  );
}
