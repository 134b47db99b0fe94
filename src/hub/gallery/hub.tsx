// The hub page with sample data. Page query: "?empty", "?crowded", "?view=setup", "?persona=…", "?lang=zh-TW"
import { createRoot } from 'react-dom/client';
import { openLanguages } from '../../shared/language';
import { HubApp } from '../frame/HubApp';
import { askBackend } from '../page/backend';
import { HubPage } from '../page/hubPage';
import { readPageParameters } from '../page/parameters';
import { activeProjectIdAtom } from '../page/state';
import { sampleAnswers } from './samples';

const query = new URLSearchParams(location.search);
const locale = query.get('lang') ?? 'en';
// Has to be stored before openLanguages, which is handed this same storage.
localStorage.setItem('kest.language-packs.v1', JSON.stringify({ selected: locale, packs: [] }));
openLanguages(() => localStorage);
document.documentElement.lang = locale;

/**
 * Only the presence of a key counts: '?empty=0' still gives no projects, and 'empty' wins over
 * 'crowded'.
 */
const amount = query.has('empty') ? 'none' : query.has('crowded') ? 'many' : 'some';
const answers = sampleAnswers(amount);
// askBackend looks up fetch at each call, so replacing it before page.start() is early enough.
// Method and body are ignored, and an unknown address gets a refusal, not an exception.
window.fetch = async (address) =>
  Response.json(answers[String(address)] ?? { ok: false, error: 'The samples do not know this.' });
window.KEST_STACK_LABELS = {
  rust: 'Rust',
  go: 'Go',
  c: 'C',
  cpp: 'C++',
  'dts-overlay': 'Device tree overlay',
  'python-api': 'Python',
};

const standalone = { isFramed: false, tell: () => {}, listen: () => () => {} };
const page = new HubPage(askBackend, standalone, readPageParameters(location.search));
const root = document.getElementById('root');
if (root) createRoot(root).render(<HubApp page={page} />);
void page.start();
// start() is still waiting for its first answer here, so the id is in place before a list arrives.
page.store.set(activeProjectIdAtom, 'am64x-can-gateway');
