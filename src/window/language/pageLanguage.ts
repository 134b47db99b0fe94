import { openLanguages } from '../../shared/language';

// The first thing that a page loads: tables look up their texts while they load, and keep them.
document.documentElement.lang = openLanguages(() => localStorage).active.locale;
