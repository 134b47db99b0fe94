import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { withLanguageMetadata } from '../../../shared/language/authoredText';
import { english, traditionalChinese } from '../../../shared/language/catalogues';
import { LABELS } from '../../../shared/projects/stackLabels';
import { backendState } from '../../context';
import { STACK_EXEC_MODES } from '../../projectModel/rules/stacks';
import { type Answer, html, json, notFound } from '../answers';
import type { RouteHandler, RouteTable } from '../router';

/** The built page lies beside the built program. */
const PROGRAM_FOLDER = fileURLToPath(new URL('.', import.meta.url));
const PAGE_FOLDER = join(PROGRAM_FOLDER, 'hub');

/** The one web page of this service, with all that it loads. */
export const hubPageRoutes = {
  'GET /': () => renderSetupHtmlPage(),
  'GET /index.html': () => renderSetupHtmlPage(),
  'GET /i18n/project-hub.js': script(join(PAGE_FOLDER, 'project-hub.js')),
  'GET /i18n/core.mjs': script(join(PAGE_FOLDER, 'core.mjs')),
  'GET /i18n/hub.mjs': script(join(PAGE_FOLDER, 'hub.mjs')),
  'GET /i18n/en.json': () => json(english),
  'GET /i18n/zh-TW.json': () => json(traditionalChinese),
  'GET /assets/embedded-keybindings.js': script(join(PROGRAM_FOLDER, 'embeddedKeymap.js')),
  'GET /assets/project-hub.css': () => file(join(PAGE_FOLDER, 'project-hub.css'), 'text/css; charset=utf-8'),
  'GET /assets/pb-07225_quickstart_bootup.png': () => boardPicture('pb-07225_quickstart_bootup.png'),
  'GET /assets/pb-07225_boot-sd.png': () => boardPicture('pb-07225_boot-sd.png'),
  'GET /assets/*': ({ rest }) =>
    /^[\w-]+\.woff2$/.test(rest) ? file(join(PAGE_FOLDER, 'assets', rest), 'font/woff2') : notFound(),
} satisfies RouteTable;

/** The page with the names and run modes of the stacks, which its scripts need at once. */
export function renderSetupHtmlPage(): Answer {
  const tables = {
    __STACK_LABELS__: withLanguageMetadata(LABELS),
    __STACK_EXEC_MODES_JSON__: STACK_EXEC_MODES,
  };
  const text = Object.entries(tables).reduce(
    // A function, because a "$" in a text would mean something otherwise.
    (markup, [placeholder, table]) => markup.replace(placeholder, () => JSON.stringify(table)),
    readPageMarkup(),
  );
  return { ...html(text), isPlainPage: true };
}

/** The page as it was built, with places for what only the backend knows. */
export function readPageMarkup(): string {
  return readFileSync(join(PAGE_FOLDER, 'index.html'), 'utf8');
}

const file = (path: string, type: string, headers?: Answer['headers']): Answer => ({
  file: path,
  type,
  headers,
});

function script(path: string): RouteHandler {
  return () => file(path, 'text/javascript; charset=utf-8', { 'Cache-Control': 'no-store' });
}

function boardPicture(name: string): Answer {
  return file(join(backendState.ROOT, 'docs', 'assets', 'phyboard-am64x', name), 'image/png');
}
