import { readFile } from 'node:fs/promises';
import type { GuiPreviewMetadata } from '../../../shared/answers/desktop';
import { SCENARIOS } from '../../../shared/inspectorMessages';
import { isContainedRealFile } from '../../paths/containment';
import { escapeHtml } from './markup';
import { resolve_gui_preview_metadata } from './metadata';
import { projectPage } from './projectPage';
import { simulatedPage } from './simulated/page';

/** What a target's preview begins with. */
export async function render_gui_preview_html(folder: string, scenario?: string): Promise<PreviewPage> {
  return renderPreview(await resolve_gui_preview_metadata(folder), scenario);
}

export interface PreviewPage {
  status: number;
  page: string;
}

/** The same for one that is known. Browsers get a built page from its folder's own host instead. */
export async function renderPreview(
  metadata: GuiPreviewMetadata | { ok: false; error: string },
  scenario = 'normal',
): Promise<PreviewPage> {
  if (!metadata.ok) return errorPage(404, metadata.error);
  const entry = metadata.entry_rel_path;
  if (entry === null) {
    const shown = SCENARIOS.find((name) => name === scenario) ?? 'normal';
    return { status: 200, page: simulatedPage(metadata, shown) };
  }
  const file = isContainedRealFile(metadata.project_dir, entry);
  if (!file) return errorPage(403, 'Forbidden: unsafe preview entry path');
  const base = `<base href="/api/apps/gui-preview-asset/${metadata.asset_token}/">`;
  return { status: 200, page: projectPage(await readFile(file, 'utf8'), entry, base) };
}

function errorPage(status: number, error: string): PreviewPage {
  return { status, page: `<!doctype html><html><body><pre>${escapeHtml(error)}</pre></body></html>` };
}
