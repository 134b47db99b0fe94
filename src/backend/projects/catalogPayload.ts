/*
 * Joins the catalogs with the stored state and the files on disk, so that each profile and
 * document says whether it is installed. The two document folders are listed once per call and
 * then searched by name, while profile entries and bundled sources are tested one by one. Module
 * previews go through a memory that lasts beyond the call.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Catalogs } from '../catalog/catalogs';
import { docLibraryManifestsDir } from '../catalog/library/library';
import type { DocCatalogEntry, HardwareProfileEntry } from '../catalog/records';
import { backendState, DOWNLOADED_BOARD_ENTRY_FILE, LEGACY_DOWNLOADED_BOARD_ENTRY_FILE } from '../context';
import { formatNowYmdHms } from '../localTime';
import { rememberPerFile } from '../paths/fileMemory';
import { isFile } from '../paths/fileTests';
import { listFolder } from '../paths/listFolder';
import type { StackCatalog } from '../projectModel/stacks/stackCatalog';
import type { StudioState } from './studioState';

/** All that can be had, and whether it is installed. */
export async function catalogPayload(
  catalogs: Catalogs,
  stackCatalogs: ReadonlyMap<string, StackCatalog>,
  { settings, installed_profiles: installedProfiles }: StudioState,
) {
  // Both sets are searched by id: the document 'uart' is installed if uart.json is in the library
  // or uart.md is among the downloads.
  const inLibrary = fileNames(docLibraryManifestsDir());
  const downloaded = fileNames(join(backendState.DOWNLOADS_DIR, 'docs'));
  return {
    server_url: settings.download_server_url || catalogs.builtin.server_url,
    last_checked: formatNowYmdHms(),
    hardware_profiles: catalogs.hardwareProfiles().map((profile) => ({
      ...profile,
      stack_catalog: stackCatalogs.get(profile.id),
      installed: isProfileInstalled(profile, installedProfiles),
    })),
    documentation_library: (await catalogs.documents()).map((document) => ({
      ...document,
      installed:
        inLibrary.has(`${document.doc_id}.json`) ||
        downloaded.has(`${document.doc_id}.md`) ||
        comesAlong(document, installedProfiles),
    })),
    skills_and_tools: catalogs.skills(),
    templates: catalogs.builtin.templates,
    modules: Object.fromEntries(
      Object.entries(catalogs.modules).map(([key, module]) => [
        key,
        { ...module, preview: modulePreview(key) },
      ]),
    ),
  };
}

/**
 * A builtin profile or one in the stored list needs no look at the disk. Otherwise an entry file
 * in its download folder is proof enough, under the present or the legacy name.
 */
function isProfileInstalled({ id, builtin }: HardwareProfileEntry, installedProfiles: string[]): boolean {
  if (builtin || installedProfiles.includes(id)) return true;
  const folder = join(backendState.DOWNLOADS_DIR, 'profiles', id);
  return [DOWNLOADED_BOARD_ENTRY_FILE, LEGACY_DOWNLOADED_BOARD_ENTRY_FILE].some((name) =>
    isFile(join(folder, name)),
  );
}

/** One look finds all: windows ask for the catalog all the time. */
function fileNames(folder: string): ReadonlySet<string> {
  // Folders are dropped, so one that is named like a document does not make it count as installed.
  const entries = listFolder(folder);
  return new Set(entries.flatMap((entry) => (entry.isFile() ? [entry.name] : [])));
}

/** Whether the program, or a profile that is installed, brings the document. */
function comesAlong(
  { source_file: source, tier = '', board_id: board }: DocCatalogEntry,
  profiles: string[],
): boolean {
  // Being wanted is not enough: the entry must also name a source, and that file must exist under
  // ROOT.
  const isWanted = ['common', 'project-type'].includes(tier) || profiles.includes(board ?? '');
  return isWanted && Boolean(source) && isFile(join(backendState.ROOT, source ?? ''));
}

function modulePreview(key: string): string {
  const folder = join(backendState.ROOT, 'docs', 'library', 'module');
  // A module may lack either text; nothing is put in its place, and the line break between the two
  // remains.
  return `${text(join(folder, `${key}.md`)) ?? ''}\n${text(join(folder, key, 'SKILL.md')) ?? ''}`;
}

/**
 * Made once for the module and shared by all calls, since each call asks for the preview texts of
 * every module.
 */
const text = rememberPerFile((path) => readFileSync(path, 'utf8'));
