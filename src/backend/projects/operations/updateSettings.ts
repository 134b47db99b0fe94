/*
 * Writes changed settings to the store and answers with the renewed project list.
 */
import { trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import type { ProjectServices } from '../projectServices';
import { changeStudioState } from '../projectStore';

const TEXT_SETTINGS = [
  'default_projects_dir',
  'default_lang',
  'target_host',
  'ssh_user',
  'ide_command',
  'download_server_url',
] as const;

/** Takes over the settings that a request names; a blank text leaves the old one. */
export async function update_studio_settings(body: JsonObject, { payload }: ProjectServices) {
  await changeStudioState(({ settings }) => {
    // Text is stored trimmed, so ' box ' becomes 'box'. A setting therefore cannot be emptied this
    // way.
    for (const name of TEXT_SETTINGS) settings[name] = trimmed(body[name]) || settings[name];
    // Compared with undefined, so that `false` can switch it off; null and 0 do so too.
    if (body.auto_sync_skill !== undefined) settings.auto_sync_skill = Boolean(body.auto_sync_skill);
  });
  return payload.get_enriched_projects_payload();
}
