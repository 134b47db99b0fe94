import type { Resources } from '../projects/downloads/resources';
import type { DocumentLibrary } from './documents/library';
import { _render_versioned_doc_markdown } from './documents/renderDocument';
import { saveDownloadedSkillBundleToDisk } from './downloads/saveSkillBundle';
import { get_merged_documentation_catalog } from './merged/documents';
import { isSafeCatalogId, isSafeDocRelPath } from './safeNames';
import { loadRemoteCatalogCache, saveRemoteCatalogCache } from './source/catalogCache';
import {
  isLocalPackageSource,
  readLocalPackageCatalog,
  readLocalPackageResource,
} from './source/packageFolder';
import { fetchServerCatalogRemote, fetchServerResourceRemote } from './source/resourceServer';
import { normalizeServerBaseUrl } from './source/serverAddress';

/** Where downloads come from and where they go. */
export function createResources(library: DocumentLibrary): Resources {
  return {
    serverOf: normalizeServerBaseUrl,
    fetchCatalog: (server) =>
      isLocalPackageSource(server) ? readLocalPackageCatalog() : fetchServerCatalogRemote(server),
    fetchBundle: (server, category, id) =>
      isLocalPackageSource(server)
        ? readLocalPackageResource(category, id)
        : fetchServerResourceRemote(server, category, id),
    saveCatalog: saveRemoteCatalogCache,
    savedCatalog: loadRemoteCatalogCache,
    saveSkill: saveDownloadedSkillBundleToDisk,
    saveDocument: library.save,
    renderDocument: async (id) => {
      const documents = await get_merged_documentation_catalog(library);
      const document = documents.find((entry) => entry.doc_id === id);
      return document && _render_versioned_doc_markdown(document, library);
    },
    isSafeCatalogId,
    isSafeDocumentPath: isSafeDocRelPath,
  };
}
