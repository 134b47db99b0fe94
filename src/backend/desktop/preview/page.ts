import { readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { SCENARIOS } from '../../../shared/inspectorMessages';
import { isContainedRealFile } from '../../paths/containment';
import { INSPECTOR_BRIDGE_SCRIPT } from '../bridge/script';
import { findAsset } from './assets';
import { escapeHtml, scriptValue, withInserts, withReadableErrors, withRelativeAddresses } from './markup';
import { resolve_gui_preview_metadata } from './metadata';
import { simulatedPage } from './simulated/page';

/** Under the base element a link to a place in the page would leave the page. */
const FOLLOW_PLACES = `addEventListener('click', (event) => {
  const place = event.target.closest?.('a[href^="#"], area[href^="#"]')?.getAttribute('href');
  if (!place || event.defaultPrevented) return;
  event.preventDefault();
  location.hash = place;
});`;

/** The picker comes last in the page, and tells of what has failed before it. */
const KEEP_EARLY_ERRORS = `window.__KEST_EARLY_ERRORS__ = [];
addEventListener('error', (event) => window.__KEST_EARLY_ERRORS__?.push(event));`;

/** The page that a preview frame shows, with the element picker in it. */
export async function render_gui_preview_html(
  folder: string,
  scenario = 'normal',
  port = '80',
): Promise<{ status: number; page: string }> {
  const metadata = await resolve_gui_preview_metadata(folder);
  if (!metadata.ok) return errorPage(404, metadata.error);
  const entry = metadata.entry_rel_path;
  if (entry === null) {
    return {
      status: 200,
      page: simulatedPage(metadata, SCENARIOS.find((name) => name === scenario) ?? 'normal'),
    };
  }
  const file = isContainedRealFile(metadata.project_dir, entry);
  if (!file) return errorPage(403, 'Forbidden: unsafe preview entry path');
  const isAsset = (path: string) => typeof findAsset(dirname(file), path) === 'string';
  const built = await readFile(file, 'utf8');
  const page = withRelativeAddresses(built, isAsset);
  // A page with addresses from the root has them in its styles and scripts too, where only the host can help.
  const base =
    page === built
      ? `/api/apps/gui-preview-asset/${metadata.asset_token}/`
      : `http://${metadata.asset_token}.localhost:${port}/`;
  const start = `<base href="${base}">
<script>window.__KEST_DEFAULT_SOURCE_FILE__ = ${scriptValue(entry)};\n${FOLLOW_PLACES}\n${KEEP_EARLY_ERRORS}</script>`;
  return { status: 200, page: withInserts(withReadableErrors(page), start, INSPECTOR_BRIDGE_SCRIPT) };
}

function errorPage(status: number, error: string) {
  return { status, page: `<!doctype html><html><body><pre>${escapeHtml(error)}</pre></body></html>` };
}
