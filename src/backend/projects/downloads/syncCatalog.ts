/*
 * Fetches a catalog from a resource server, stores it and notes the server's address in the studio
 * settings. Each check refuses before `saveCatalog` runs, so a sync that fails there leaves the
 * stored catalog and the settings as they were. The caller gets the usual projects payload, built
 * after both writes.
 */
import { trimmed } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import type { JsonObject } from '../../../shared/settings/records';
import type { Resources } from '../../catalog/resources';
import { refuse } from '../../refusal';
import type { ProjectServices } from '../projectServices';
import { changeStudioState, load_studio_state } from '../projectStore';

export interface DownloadServices extends ProjectServices {
  resources: Resources;
}

/**
 * One of these present as an array is enough for an answer to count as a catalog.
 */
const CATALOG_LISTS = ['hardware_profiles', 'documentation_library', 'skills_and_tools'];

/** Takes over what the resource server offers now. */
export async function sync_studio_remote_catalog(body: JsonObject, { resources, payload }: DownloadServices) {
  const { settings } = await load_studio_state();
  const named = trimmed(body.server_url);
  // An address in the request goes before the stored one, and a blank one falls back to it.
  const server = resources.serverOf(named || settings.download_server_url);
  if (!server) {
    refuse(uiText('No resource server is configured. Enter its address in Settings.'), {
      status: 400,
      error_code: 'missing_server_url',
    });
  }

  const fetched = await resources.fetchCatalog(server);
  if (!fetched.ok) {
    refuse(fetched.error || 'Failed to sync catalog from server.', {
      status: fetched.status || 400,
      error_code: fetched.error_code || 'catalog_sync_failed',
    });
  }
  // Any web page answers with success; the catalog that is there is worth more than that.
  if (!CATALOG_LISTS.some((name) => Array.isArray(fetched.data[name]))) {
    refuse(`${server} did not answer with a catalog.`, { status: 502, error_code: 'catalog_sync_failed' });
  }
  await resources.saveCatalog(fetched.data);

  await changeStudioState((fresh) => {
    // The fetch takes time, and the setting may change meanwhile. If it was A at the start and is
    // B now, B stays, unless the request itself named a server.
    const unchanged = fresh.settings.download_server_url === settings.download_server_url;
    if (named || unchanged) fresh.settings.download_server_url = server;
  });
  return {
    ...(await payload.get_enriched_projects_payload()),
    synced_catalog: true,
    remote_server_url: server,
  };
}
