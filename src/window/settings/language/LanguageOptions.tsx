import { languages } from '../../../shared/language';

/** The entries of a list that chooses the language. */
export function LanguageOptions() {
  return languages.packs.map(({ locale, name }) => (
    <option key={locale} value={locale}>
      {name} ({locale})
    </option>
  ));
}
