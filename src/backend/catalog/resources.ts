/*
 * Gathers the catalog's fetching, caching, saving and rendering into one object, so that its users
 * need not know whether a server or the local package folder answers. Each fetch looks at the
 * address first, and both sources answer in the same ServerFetchResult shape. The library that is
 * passed in serves saving and rendering.
 */
import { _render_versioned_doc_markdown } from './documents/renderDocument';
import { saveDownloadedSkillBundleToDisk } from './downloads/saveSkillBundle';
import type { DocumentLibrary } from './library/library';
import { get_merged_documentation_catalog } from './merged/documents';
import { loadRemoteCatalogCache, saveRemoteCatalogCache } from './source/catalogCache';
import {
  isLocalPackageSource,
  readLocalPackageCatalog,
  readLocalPackageResource,
} from './source/packageFolder';
import type { ResourceCategory } from './source/records';
import { fetchServerCatalogRemote, fetchServerResourceRemote } from './source/resourceServer';
import { normalizeServerBaseUrl } from './source/serverAddress';

export type Resources = ReturnType<typeof createResources>;

/** Where downloads come from and where they go. */
export function createResources(library: DocumentLibrary) {
  return {
    serverOf: normalizeServerBaseUrl,
    fetchCatalog: (server: string) =>
      isLocalPackageSource(server) ? readLocalPackageCatalog() : fetchServerCatalogRemote(server),
    // The source is chosen at each call, so a package folder that is set or cleared later counts
    // without building this object again.
    fetchBundle: (server: string, category: ResourceCategory, id: string) =>
      isLocalPackageSource(server)
        ? readLocalPackageResource(category, id)
        : fetchServerResourceRemote(server, category, id),
    saveCatalog: saveRemoteCatalogCache,
    savedCatalog: loadRemoteCatalogCache,
    saveSkill: saveDownloadedSkillBundleToDisk,
    saveDocument: library.save,
    // Searches the merged catalog by doc_id, not by id, and takes the first match. Without a match
    // the answer is undefined.
    renderDocument: async (id: string) => {
      const documents = await get_merged_documentation_catalog(library);
      const document = documents.find((entry) => entry.doc_id === id);
      return document && _render_versioned_doc_markdown(document, library);
    },
  };
}
