/*
 * Reads one board profile from each folder below downloads/profiles, leaving out those without a
 * record or an id.
 */
import { join } from 'node:path';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState, DOWNLOADED_BOARD_ENTRY_FILE, LEGACY_DOWNLOADED_BOARD_ENTRY_FILE } from '../../context';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { listFolder } from '../../paths/listFolder';

/** The board profiles that were downloaded. */
export function readDownloadedBoardProfilesFromDisk(): JsonObject[] {
  const profiles = join(backendState.DOWNLOADS_DIR, 'profiles');
  return listFolder(profiles).flatMap(({ name }) => {
    const record = readEntry(join(profiles, name));
    return record?.id ? [record] : [];
  });
}

function readEntry(folder: string): JsonObject | undefined {
  const entry = join(folder, DOWNLOADED_BOARD_ENTRY_FILE);
  // The legacy name is tried only if the current file is absent; a current file that cannot be
  // read does not lead back to it.
  return readJsonRecord(isFile(entry) ? entry : join(folder, LEGACY_DOWNLOADED_BOARD_ENTRY_FILE));
}
