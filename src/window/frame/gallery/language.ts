// Has to run before any table looks up its texts.
import { openLanguages } from '../../../shared/language';

const locale = new URLSearchParams(location.search).get('lang') ?? 'en';
localStorage.setItem('kest.language-packs.v1', JSON.stringify({ selected: locale, packs: [] }));
openLanguages(() => localStorage);
document.documentElement.lang = locale;
