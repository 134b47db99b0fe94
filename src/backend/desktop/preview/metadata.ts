import { readFile } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import type { GuiPreviewMetadata } from '../../../shared/answers/desktop';
import { SCENARIOS } from '../../../shared/inspectorMessages';
import { isJsonObject } from '../../../shared/jsonValues';
import { LIVE_INSPECTOR_LANGS } from '../../host/runner/liveInspector';
import { isContainedRealFile } from '../../paths/containment';
import { isDir } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { resolveRealPath } from '../../paths/realPath';
import { _iter_project_source_files } from '../../projectModel/discovery/sourceWalk';
import { _detect_project_lang } from '../../projectModel/stacks/stackGuess';
import { _register_gui_preview_root } from './assets';

const ENTRY_PAGES = [
  'web/index.html',
  'ui/index.html',
  'target/desktop-web-bundle.html',
  'target/python-desktop-bundle.html',
  'target/web-bundle.html',
  'dist/index.html',
  'build/index.html',
  'public/index.html',
  'index.html',
];
const PRIMARY_SOURCES = [
  'src/App.tsx',
  'src/renderer/src/App.tsx',
  'web/index.html',
  'ui/index.html',
  'src/main.rs',
  'src/main.c',
  'src/main.cpp',
  'main.go',
  'app.py',
  'api_server.py',
  'src/server.mjs',
  'server.mjs',
];

/** A browser cannot run such a script: the page is a bundler's input. */
const LOADS_SOURCE = /<script\b[^>]*\ssrc\s*=\s*["'][^"']*\.(?:tsx?|jsx)["'?#]/i;
/** Vite's pages also load sources called JavaScript, which import packages and styles. */
const LOADS_VITE_SOURCE = /<script\b[^>]*\ssrc\s*=\s*["']\/?src\//i;
/** Webpack fills these in; a page that a program fills in as it runs has names of its own. */
const TEMPLATE = /%(?:PUBLIC_URL|BASE_URL)%|<%[-=]\s*(?:BASE_URL|htmlWebpackPlugin)\b/;

/** How a target's interface can be shown: in its own window, by its built page, or by a simulated one. */
export async function resolve_gui_preview_metadata(
  path: string,
): Promise<GuiPreviewMetadata | { ok: false; error: string }> {
  const folder = resolveRealPath(path);
  if (!isDir(folder)) return { ok: false, error: `Project directory not found: ${folder}` };
  const lang = await _detect_project_lang(folder);
  const isLive = LIVE_INSPECTOR_LANGS.has(lang);
  const { entry, page, unbuilt }: EntrySearch = isLive ? {} : await findEntryPage(folder);
  return {
    ok: true,
    project_dir: folder,
    project_name: basename(folder),
    lang,
    mode: isLive ? 'live_desktop' : entry ? 'project_html' : 'simulated_fixture',
    entry_rel_path: entry ?? null,
    asset_token: entry ? _register_gui_preview_root(folder, entry, page) : null,
    mapped_source_file: entry ?? (await _find_primary_project_source_rel(folder)),
    unbuilt_ts_entry: unbuilt ?? null,
    scenarios: isLive ? [] : [...SCENARIOS],
  };
}

interface EntrySearch {
  entry?: string;
  /** Its text. */
  page?: string;
  /** The last page that was passed over because it is not built. */
  unbuilt?: string;
}

async function findEntryPage(folder: string): Promise<EntrySearch> {
  const inputs = [LOADS_SOURCE, TEMPLATE, ...(usesVite(folder) ? [LOADS_VITE_SOURCE] : [])];
  let unbuilt: string | undefined;
  for (const entry of ENTRY_PAGES) {
    const file = isContainedRealFile(folder, entry);
    const page = file && (await readFile(file, 'utf8').catch(() => undefined));
    if (page === undefined) continue;
    if (!inputs.some((input) => input.test(page.slice(0, 8192)))) return { entry, page, unbuilt };
    unbuilt = entry;
  }
  return { unbuilt };
}

function usesVite(folder: string): boolean {
  const { dependencies, devDependencies } = readJsonRecord(join(folder, 'package.json')) ?? {};
  return [dependencies, devDependencies].some((packages) => isJsonObject(packages) && 'vite' in packages);
}

async function _find_primary_project_source_rel(folder: string): Promise<string> {
  const usual = PRIMARY_SOURCES.find((name) => isContainedRealFile(folder, name));
  if (usual) return usual;
  const [first] = await _iter_project_source_files(folder, 16);
  return first ? relative(folder, first).replaceAll('\\', '/') : 'src/main.rs';
}
