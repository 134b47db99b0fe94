import { isSafeCatalogId } from '../../../shared/documents/safeNames';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import { HARDWARE_PROFILES, REFERENCE_BOARD_PERIPHERALS } from '../builtin/hardwareProfiles';
import { readDownloadedBoardProfilesFromDisk } from '../downloads/downloadedProfiles';
import { isProfileRow, wellFormed } from '../outsideRows';
import type { HardwareProfileEntry } from '../records';
import { cachedRows } from '../source/catalogCache';

/** All hardware profiles. Downloads win over what the server offered, and that over the built-in rows, member by member. */
export function get_merged_hardware_profiles(): HardwareProfileEntry[] {
  const profiles = new Map(HARDWARE_PROFILES.map((profile) => [profile.id, { ...profile }]));
  const added = [...cachedRows('hardware_profiles'), ...readDownloadedBoardProfilesFromDisk()];
  for (const row of wellFormed(added, isProfileRow)) {
    if (!isSafeCatalogId(row.id)) continue;
    const id = row.id.trim();
    const known = profiles.get(id);
    // Only the application itself can say that it brings a profile along.
    profiles.set(id, { ...known, ...row, id, builtin: known?.builtin ?? false });
  }
  return [...profiles.values()];
}

/** What a board has to offer. A profile that does not say so is taken for the reference board. */
export function _get_profile_peripherals(target_profile = REFERENCE_BOARD_PROFILE): string[] {
  const profile = get_merged_hardware_profiles().find(({ id }) => id === target_profile);
  return [...(profile?.peripherals?.length ? profile.peripherals : REFERENCE_BOARD_PERIPHERALS)];
}
