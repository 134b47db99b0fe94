/*
 * Installs a board profile from a server and then brings in what the saved catalog lists for that
 * board. The profile is checked and written first, documents and skills follow one at a time, and
 * only then is the profile noted as installed. Extras do not undo the profile: documents that are
 * refused are left out, while skills are sorted into installed, skipped and failed, and the answer
 * is built from those three lists.
 */
import { isSafeCatalogId } from '../../../shared/documents/safeNames';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { isProfileRow, wellFormed } from '../../catalog/outsideRows';
import type { Resources } from '../../catalog/resources';
import type { ResourceBundle } from '../../catalog/source/records';
import { Refusal, refuse } from '../../refusal';
import { syncAllProjects } from '../operations/syncProjects';
import { checkDigest, skillBundleFullyDigested } from './digests';
import { readDocument, refuseUnsafe } from './downloadDocument';
import { noteInstalledProfile, storeProfile } from './storeProfile';
import type { DownloadServices } from './syncCatalog';

/** Installs a fetched board profile together with the documents and skills that the catalog lists for the board. */
export async function installProfile(
  itemId: string,
  bundle: ResourceBundle,
  server: string,
  services: DownloadServices,
) {
  const { resources, payload } = services;
  const profileJson = typeof bundle.profile_json === 'string' ? bundle.profile_json : '';
  // Covers the JSON text as sent, before parsing, because the same object written out again could
  // have other bytes and so another digest.
  const digest = checkDigest('Board profile', profileJson, bundle.sha256);
  const profile = readProfile(itemId, bundle, profileJson);
  const id = trimmed(profile.id) || itemId;
  if (!isSafeCatalogId(id)) refuseUnsafe(`Unsafe board profile ID '${id}' in server bundle.`);
  // Writes the settled id into the record, so that the stored profile and its folder name agree
  // even when the bundle gave no id or one with spaces around it.
  const record = { ...profile, id };
  // Uses the row check of the catalogs, so a profile they could not show is never written; one
  // whose peripherals are the text 'gpio' instead of a list is refused here.
  if (wellFormed([record], isProfileRow).length === 0) {
    refuse(`The server sent a damaged profile for '${itemId}'.`, {
      status: 502,
      error_code: 'damaged_profile',
    });
  }
  const folder = await writeProfile(id, record, digest.sha256);

  await installBoardDocuments(id, server, resources);
  const skills = await installBoardSkills(id, server, resources);
  // The projects need a sync only when a new skill has arrived; a profile and its documents alone
  // do not cause one.
  if (skills.installed.length > 0) await syncAllProjects(services);
  // Runs even when some skills failed, since the profile itself is on disk by now. The payload is
  // asked for afterwards, when the state already has the new entry.
  await noteInstalledProfile(id);

  const answer = await payload.get_enriched_projects_payload();
  const installed = { downloaded_profile: id, downloaded_skills: skills.installed };
  // Is false when nothing was skipped, and spreading false adds no member to the answer.
  const skipped = skills.skipped.length > 0 && { skipped_skills: skills.skipped };
  if (skills.failed.length === 0) return { ...answer, ...installed, ...digest, saved_to: folder, ...skipped };
  const failures = skills.failed.map((skill) => `${skill.id} (${skill.error})`).join('; ');
  // The spread payload comes first so that the ok, status and error members below it win.
  return {
    ...answer,
    ok: false,
    status: 502,
    error_code: 'board_skill_install_failed',
    error: `Board profile '${id}' was installed, but its skill failed verification: ${failures}. Retry the download.`,
    ...installed,
    skipped_skills: skills.skipped,
    failed_skills: skills.failed,
  };
}

/**
 * Merges both forms of the profile, with the parsed text winning over the object member by member.
 * Text that does not parse is no failure as long as the object is there: '<' beside an object with
 * id 'y' gives that object.
 */
function readProfile(itemId: string, bundle: ResourceBundle, profileJson: string): JsonObject {
  const parsed = parse(profileJson);
  if (!parsed && !isJsonObject(bundle.profile)) {
    refuse(`The server sent no profile for '${itemId}'.`, { status: 502, error_code: 'empty_profile' });
  }
  return { ...(isJsonObject(bundle.profile) && bundle.profile), ...parsed };
}

/**
 * Gives undefined both for invalid JSON and for valid JSON that is not an object, so the caller
 * has one case to handle.
 */
function parse(text: string): JsonObject | undefined {
  try {
    const value: JsonValue = JSON.parse(text);
    return isJsonObject(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

async function writeProfile(id: string, profile: JsonObject, sha256: string): Promise<string> {
  const folder = await storeProfile(id, profile, `SHA-256: \`${sha256}\``);
  return (
    folder ??
    refuseUnsafe(`Refusing to write profile '${id}' through a symbolic link or outside downloads directory.`)
  );
}

/** The rows of a list of the synced catalog that belong to one board. */
function boardRows(list: string, boardId: string, resources: Resources): JsonObject[] {
  const rows = resources.savedCatalog()?.[list];
  return Array.isArray(rows) ? rows.filter(isJsonObject).filter((row) => row.board_id === boardId) : [];
}

/** A document that cannot be had or is not right is left out: the board works without it. */
async function installBoardDocuments(boardId: string, server: string, resources: Resources): Promise<void> {
  for (const row of boardRows('documentation_library', boardId, resources)) {
    const id = trimmed(row.doc_id) || trimmed(row.id);
    if (!isSafeCatalogId(id)) continue;
    const fetched = await resources.fetchBundle(server, 'docs', id);
    if (!fetched.ok) continue;
    try {
      // The row's id is used even if the bundle names another, so the document is stored under the
      // id that the catalog lists.
      await resources.saveDocument(readDocument(id, fetched.data, row).record);
    } catch (error) {
      // Refusals stand for a bad document, such as a wrong digest, and are passed over. Other
      // errors, for example from the disk, must still stop the install.
      if (!(error instanceof Refusal)) throw error;
    }
  }
}

async function installBoardSkills(boardId: string, server: string, resources: Resources) {
  const installed: object[] = [];
  const skipped: { id: string; error: string }[] = [];
  const failed: { id: string; error: string }[] = [];
  for (const row of boardRows('skills_and_tools', boardId, resources)) {
    const id = trimmed(row.id);
    if (!isSafeCatalogId(id)) continue;
    const fetched = await resources.fetchBundle(server, 'skills', id);
    if (!fetched.ok) {
      // Tells a skill that the server does not give out from one that went wrong. A 404 or the
      // code 'not_found' goes to skipped and leaves the answer ok; a 500 with another code goes to
      // failed and turns the answer into an error.
      const isWithheld =
        [403, 404].includes(fetched.status) ||
        ['permission_denied', 'not_found'].includes(fetched.error_code ?? '');
      const error = fetched.error_code || fetched.error || 'download failed';
      (isWithheld ? skipped : failed).push({ id, error });
      continue;
    }
    const stored = await resources.saveSkill(fetched.data);
    if (!stored.ok) failed.push({ id, error: stored.error || 'install failed' });
    else {
      installed.push({
        id,
        skill_name: stored.skill_name,
        version: trimmed(fetched.data.version),
        file_count: stored.file_count,
        sha256_verified: skillBundleFullyDigested(fetched.data),
      });
    }
  }
  return { installed, skipped, failed };
}
