/*
 * Serves a download from the local catalogs and writes the result below the downloads folder. A
 * board gets its profile stored, its documents copied and its id noted, in that order; a document
 * is rendered, written and followed by a project sync; for a skill the sync is all there is to do.
 * Every path for a document goes through one containment helper, and a path that it turns down is
 * not written.
 */
import { basename, join } from 'node:path';
import { replaceFile } from '../../../node/replaceFile';
import { uiText } from '../../../shared/language/authoredText';
import { backendState } from '../../context';
import { resolveContainedPath } from '../../paths/containment';
import { refuse } from '../../refusal';
import { syncAllProjects } from '../operations/syncProjects';
import { categoryOf, isCategoryWord } from './itemTypes';
import { noteInstalledProfile, storeProfile } from './storeProfile';
import type { DownloadServices } from './syncCatalog';

/** Installs an item from what the catalogs already hold, without any server. */
export async function _download_catalog_item(id: string, type: string, services: DownloadServices) {
  // An empty type is let through, because the category can then be found by id. An unknown word is
  // refused here, as categoryOf would otherwise ignore it and go by the id.
  if (type && !isCategoryWord(type)) refuse(uiText("Unsupported download type '{p0}'", { p0: type }));
  const category = await categoryOf(type, id, services.catalogs);
  if (category === 'boards') return installProfile(id, services);
  return category === 'docs' ? installDocument(id, services) : syncAllProjects(services);
}

async function installProfile(itemId: string, services: DownloadServices) {
  const profile =
    services.catalogs.hardwareProfiles().find((row) => row.id === itemId || row.package_id === itemId) ??
    refuse(uiText("Unknown hardware profile or board package '{p0}'", { p0: itemId }));
  // From here on the row's id counts, not the requested one, which may have been a package id:
  // 'pkg.y' can lead to 'board.y'.
  const { id, docs_included = [] } = profile;
  // Checked before the profile is stored, so that a bad docs folder stops the install with nothing
  // written.
  if (!inDownloads('docs')) refuse('Unsafe downloads/docs destination (symlink detected).');
  const folder =
    (await storeProfile(id, profile, `Bundled Docs: ${docs_included.join(', ')}`)) ??
    refuse(`Unsafe destination or symlink in profile '${id}'.`);
  await copyBoardDocuments(id, services);
  await noteInstalledProfile(id);
  return {
    ...(await services.payload.get_enriched_projects_payload()),
    downloaded_profile: id,
    saved_to: folder,
  };
}

/** A board's documents go beside its profile, where people look, and among the documents. */
async function copyBoardDocuments(boardId: string, { catalogs, resources }: DownloadServices) {
  for (const { doc_id: id = '', rel_path = '', tier, board_id } of await catalogs.documents()) {
    if (tier !== 'board' || board_id !== boardId) continue;
    // Only the file name is kept, so 'docs/library/board/manual.md' lands directly beside the
    // profile as manual.md.
    const besideProfile = inDownloads('profiles', boardId, basename(rel_path));
    const amongDocuments = inDownloads('docs', `${id}.md`);
    const document = await resources.renderDocument(id);
    // Both places and the text must be there, or neither copy is made; the other documents still
    // follow.
    if (!besideProfile || !amongDocuments || !document) continue;
    await replaceFile(besideProfile, document.text);
    await replaceFile(amongDocuments, document.text);
  }
}

async function installDocument(id: string, services: DownloadServices) {
  // Takes the text out, so that the answer carries only the version and digest of the document.
  const { text, ...facts } =
    (await services.resources.renderDocument(id)) ?? refuse(uiText("Unknown document ID '{p0}'", { p0: id }));
  const saved_to =
    inDownloads('docs', `${id}.md`) ?? refuse(`Unsafe destination or symlink for document '${id}'.`);
  await replaceFile(saved_to, text);
  const answer = await syncAllProjects(services);
  return { ...answer, downloaded_doc: { doc_id: id, ...facts, saved_to } };
}

const inDownloads = (...names: string[]) => resolveContainedPath(backendState.DOWNLOADS_DIR, join(...names));
