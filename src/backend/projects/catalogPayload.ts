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
  const inLibrary = libraryDocuments();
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
      installed: inLibrary.has(`${document.doc_id}.json`) || isDocumentInstalled(document, installedProfiles),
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

function isProfileInstalled({ id, builtin }: HardwareProfileEntry, installedProfiles: string[]): boolean {
  if (builtin || installedProfiles.includes(id)) return true;
  const folder = join(backendState.DOWNLOADS_DIR, 'profiles', id);
  return [DOWNLOADED_BOARD_ENTRY_FILE, LEGACY_DOWNLOADED_BOARD_ENTRY_FILE].some((name) =>
    isFile(join(folder, name)),
  );
}

/** The names of their files. One look finds all: windows ask for the catalog all the time. */
function libraryDocuments(): ReadonlySet<string> {
  const entries = listFolder(docLibraryManifestsDir());
  return new Set(entries.flatMap((entry) => (entry.isFile() ? [entry.name] : [])));
}

/** For a document that the library does not have. */
function isDocumentInstalled(document: DocCatalogEntry, installedProfiles: string[]): boolean {
  const { doc_id: id, source_file: source, tier = '', board_id: board } = document;
  const { DOWNLOADS_DIR, ROOT } = backendState;
  const comesAlong = ['common', 'project-type'].includes(tier) || installedProfiles.includes(board ?? '');
  if (source && comesAlong && isFile(join(ROOT, source))) return true;
  return isFile(join(DOWNLOADS_DIR, 'docs', `${id}.md`));
}

function modulePreview(key: string): string {
  const folder = join(backendState.ROOT, 'docs', 'library', 'module');
  return `${text(join(folder, `${key}.md`)) ?? ''}\n${text(join(folder, key, 'SKILL.md')) ?? ''}`;
}

const text = rememberPerFile((path) => readFileSync(path, 'utf8'));
