/*
 * Routes a download request to the installer for its category. With a server, the bundle is
 * fetched and then handed on as a board profile, a document or a skill; without one, the whole
 * request goes to the local installer. A refused fetch ends the request before anything is
 * installed.
 */
import { trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import type { ResourceBundle } from '../../catalog/source/records';
import { refuse } from '../../refusal';
import { syncAllProjects } from '../operations/syncProjects';
import { load_studio_state } from '../projectStore';
import { skillBundleFullyDigested } from './digests';
import { installDocument } from './downloadDocument';
import { installProfile } from './downloadProfile';
import { _download_catalog_item } from './installLocally';
import { categoryOf } from './itemTypes';
import type { DownloadServices } from './syncCatalog';

/** Installs one item of the catalog: from the resource server or, without one, from what is already here. */
export async function download_catalog_item_async(body: JsonObject, services: DownloadServices) {
  const { resources, catalogs } = services;
  const id = trimmed(body.id);
  const { settings } = await load_studio_state();
  // An address in the request wins over the one in the settings. An empty result from serverOf is
  // what selects the local route.
  const server = resources.serverOf(trimmed(body.server_url) || settings.download_server_url);
  if (!server) return download_catalog_item(body, services);

  const category = await categoryOf(typeOf(body), id, catalogs);
  // These ids are not fetched: for an empty id, 'all' or an id such as 'tool.x', syncing the
  // projects is the whole job.
  const isOwnSkill = id === '' || id === 'all' || id.startsWith('tool.');
  if (category === 'skills' && isOwnSkill) return syncAllProjects(services);

  const fetched = await resources.fetchBundle(server, category, id);
  if (!fetched.ok) {
    // The fallbacks use || and not ??, so a status of 0 or an empty error text is replaced too.
    refuse(fetched.error || `Server rejected download for '${id}'.`, {
      status: fetched.status || 403,
      error_code: fetched.error_code || 'download_rejected',
    });
  }
  if (category === 'boards') return installProfile(id, fetched.data, server, services);
  if (category === 'docs') return installDocument(id, fetched.data, services);
  return installSkill(id, fetched.data, services);
}

/** Installs one item from what the catalogs already hold. */
export function download_catalog_item(body: JsonObject, services: DownloadServices) {
  return _download_catalog_item(trimmed(body.id), typeOf(body), services);
}

/**
 * Gives an empty string when the request has neither word, which leaves categoryOf to find the
 * category by id.
 */
const typeOf = (body: JsonObject) => trimmed(body.type) || trimmed(body.category);

async function installSkill(itemId: string, bundle: ResourceBundle, services: DownloadServices) {
  // The projects are synced only after the store has accepted the bundle; a refusal here leaves
  // them untouched.
  const stored = await services.resources.saveSkill(bundle);
  if (!stored.ok) {
    refuse(stored.error || 'Failed to verify and write downloaded skill bundle.', {
      status: 502,
      error_code: 'sha256_mismatch',
    });
  }
  const answer = await syncAllProjects(services);
  return {
    ...answer,
    downloaded_skill: {
      id: trimmed(bundle.id) || itemId,
      skill_name: stored.skill_name,
      version: trimmed(bundle.version) || '1.0.0',
      file_count: stored.file_count,
      sha256: trimmed(bundle.sha256),
      sha256_verified: skillBundleFullyDigested(bundle),
      saved_to: stored.saved_to,
    },
  };
}
