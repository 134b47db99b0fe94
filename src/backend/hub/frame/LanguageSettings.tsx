import { languages, t } from '../../../shared/language';
import { Choice } from '../../../ui';
import { useHub } from '../page/HubPage';

/** A page in a window speaks the window's language; one of its own lets the user choose. */
export function LanguageSettings() {
  const { window } = useHub();
  return (
    <section id="languageSettings">
      {window.isFramed ? (
        <p className="hub-note">{t('ui.9c8f448a090a')}</p>
      ) : (
        <Choice
          label={t('ui.a4fe65264ef7')}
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
