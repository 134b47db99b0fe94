/*
 * Gathers the catalog readers, the built-in tables and the document library into one object for
 * its callers. The merged document catalog needs the library and is bound to it here, while the
 * other readers are passed on as they are. Building the object calls none of these readers.
 */
import { SERVER_DOWNLOAD_CATALOG } from './builtin/builtinCatalog';
import { FEATURE_MODULES } from './builtin/featureModules';
import { readDownloadedSkillsMetaFromDisk } from './downloads/downloadedSkills';
import type { DocumentLibrary } from './library/library';
import { get_merged_documentation_catalog } from './merged/documents';
import { _get_profile_peripherals, get_merged_hardware_profiles } from './merged/hardwareProfiles';
import { get_merged_skills_catalog } from './merged/skills';
import { _resolve_hardware_profile_snapshot } from './profileSnapshot';

/**
 * Follows the factory's return value, so a member added there appears here too.
 */
export type Catalogs = ReturnType<typeof createCatalogs>;

/** The catalogs as the projects and their harness use them. */
export function createCatalogs(library: DocumentLibrary) {
  return {
    hardwareProfiles: get_merged_hardware_profiles,
    profilePeripherals: _get_profile_peripherals,
    documents: () => get_merged_documentation_catalog(library),
    skills: get_merged_skills_catalog,
    builtin: SERVER_DOWNLOAD_CATALOG,
    modules: FEATURE_MODULES,
    profileSnapshot: _resolve_hardware_profile_snapshot,
    downloadedSkills: readDownloadedSkillsMetaFromDisk,
    library,
  };
}
