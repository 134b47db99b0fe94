import { readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { SCENARIOS } from '../../../shared/inspectorMessages';
import { isContainedRealFile } from '../../paths/containment';
import { INSPECTOR_BRIDGE_SCRIPT } from '../bridge/script';
import { findAsset } from './assets';
import { escapeHtml, scriptValue, withInserts, withReadableErrors, withRelativeAddresses } from './markup';
import { resolve_gui_preview_metadata } from './metadata';
import prelude from './prelude?script';
import { simulatedPage } from './simulated/page';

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
<script>window.__KEST_DEFAULT_SOURCE_FILE__ = ${scriptValue(entry)};\n(() => {${prelude}})();</script>`;
  return { status: 200, page: withInserts(withReadableErrors(page), start, INSPECTOR_BRIDGE_SCRIPT) };
}

function errorPage(status: number, error: string) {
  return { status, page: `<!doctype html><html><body><pre>${escapeHtml(error)}</pre></body></html>` };
}
