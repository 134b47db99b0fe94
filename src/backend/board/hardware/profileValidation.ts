/*
 * Checks a profile file and collects its faults instead of stopping at the first. The file must
 * exist and parse. After that, recordIn and listIn put empty values in the place of ill-shaped
 * ones, so the checks can read on without guards. Errors alone decide `ok`: a missing picture, a
 * path that the board lacks or a board that is not connected gives a warning.
 */
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { expandHome } from '../../paths/expandHome';
import { isFile } from '../../paths/fileTests';
import { listIn, parseJson, recordIn } from '../jsonMembers';
import { findBoard } from '../link/boardOperation';
import { TARGET_PROFILE_JSON } from '../link/boardPaths';
import { presentOnBoard } from './profile';
import { BOARD_PICTURES, hostProfileFiles } from './profileFiles';

const SECTIONS = ['schema_version', 'profile_id', 'identity', 'capabilities', 'visual_layout', 'peripherals'];

/** Checks a profile on this computer and, on request, that the board has the paths which it names. */
export async function validate_board_profile(path?: string | null, check_target = false) {
  // The pictures are what remains after the profile is taken out, so they are checked even when
  // the caller names another profile.
  const { profile: ownProfile, ...pictures } = hostProfileFiles();
  const profile_path = path ? resolve(expandHome(path)) : ownProfile;
  // This answer has no counts and no warnings, so a caller must look at `ok` before reading them.
  const unreadable = (error: UiText) => ({ ok: false, profile_path, errors: [error] });
  if (!isFile(profile_path))
    return unreadable(uiText('Profile file not found: {path}', { path: profile_path }));
  const { value, fault: reason } = parseJson(await readFile(profile_path, 'utf8'));
  if (reason) return unreadable(uiText('Invalid JSON: {reason}', { reason }));

  // The text null is valid JSON and gets this far. It then counts as a record without members and
  // yields eight errors.
  const profile = recordIn(value);
  const { hotspots, leds, buttons, headers } = listsOf(profile);
  // The order of the errors is fixed, section faults first and header faults last, and callers may
  // see several about one entry.
  const errors = [
    ...sectionFaults(profile),
    ...hotspotFaults(hotspots),
    ...ledFaults(leds),
    ...headerFaults(headers),
  ];
  const assets = Object.entries(pictures).map(([key, file]) => [key, isFile(file)] as const);
  // A null `present` means that the board was not asked or not connected, while an object holds
  // what it reported.
  const onBoard = check_target ? await checkOnBoard([...leds, ...buttons]) : { present: null, warnings: [] };
  const missingAssets = assets.filter(([, isThere]) => !isThere);
  return {
    ok: errors.length === 0,
    profile_path,
    schema_version: profile.schema_version,
    profile_id: profile.profile_id,
    hotspot_count: hotspots.length,
    led_count: leds.length,
    expansion_header_count: headers.length,
    assets_checked: Object.fromEntries(assets),
    target_verification: onBoard.present,
    errors,
    warnings: [
      ...missingAssets.map(([key]) => uiText("Local asset '{key}' not found", { key })),
      ...onBoard.warnings,
    ],
  };
}

function listsOf({ visual_layout, peripherals, expansion_headers }: JsonObject) {
  return {
    hotspots: listIn(recordIn(visual_layout).hotspots),
    leds: listIn(recordIn(peripherals).leds),
    buttons: listIn(recordIn(peripherals).buttons),
    headers: listIn(expansion_headers),
  };
}

function sectionFaults(profile: JsonObject): UiText[] {
  // A section has to be there, but may be empty: `identity: {}` passes.
  const missing = SECTIONS.filter((name) => !(name in profile));
  return missing.map((name) => uiText("Missing required top-level section: '{name}'", { name }));
}

function hotspotFaults(hotspots: JsonValue[]): UiText[] {
  // An absent list and an empty one give the same single fault.
  if (hotspots.length === 0) return [uiText('visual_layout.hotspots must be a non-empty array')];
  // Both ends are valid: 0 and 100 pass, 100.5 fails, and so does the string "5".
  const isPercentage = (value: unknown) => typeof value === 'number' && value >= 0 && value <= 100;
  // One hotspot can give two faults, one for each side. A side that is absent is shown as null,
  // since JSON.stringify would give no text for undefined.
  return hotspots.map(recordIn).flatMap((hotspot) =>
    ['top_pct', 'left_pct']
      .filter((side) => !isPercentage(hotspot[side]))
      .map((side) =>
        uiText("Hotspot '{id}' has invalid {side}={value} (must be 0..100)", {
          id: String(hotspot.id ?? 'unknown'),
          side,
          value: JSON.stringify(hotspot[side] ?? null),
        }),
      ),
  );
}

function ledFaults(leds: JsonValue[]): UiText[] {
  if (leds.length === 0) return [uiText('peripherals.leds must list onboard LEDs with safe_default values')];
  // Presence is what counts, not the value, so a safe_default of 0 is accepted. An entry such as 7
  // has no members and is reported as it stands.
  return leds
    .filter((led) => !['name', 'path', 'safe_default'].every((member) => member in recordIn(led)))
    .map((led) =>
      uiText('LED entry missing name/path/safe_default: {entry}', { entry: JSON.stringify(led) }),
    );
}

function headerFaults(headers: JsonValue[]): UiText[] {
  // The id must not be empty, but the pins may be an empty array. {"id":"x"} fails for its missing
  // pins. A profile without headers has no fault here.
  return headers
    .filter((header) => !recordIn(header).id || !Array.isArray(recordIn(header).pins))
    .map((header) =>
      uiText('Expansion header entry missing id or pins[]: {entry}', { entry: JSON.stringify(header) }),
    );
}

async function checkOnBoard(devices: JsonValue[]) {
  const board = await findBoard();
  if (!board.connected) {
    return {
      present: null,
      warnings: [uiText('Target board not connected for --check-target verification')],
    };
  }
  // flatMap drops the empty array, so a device without a path adds nothing to the list.
  const named = devices.flatMap((device) => recordIn(device).path || []).map(String);
  const paths = [...named, TARGET_PROFILE_JSON, ...Object.values(BOARD_PICTURES)];
  const present = await presentOnBoard(board.ssh_target, paths, 8);
  // Goes through the paths that the board reported, so one without a report gives no warning.
  const missing = Object.keys(present).filter((path) => !present[path]);
  return {
    present,
    warnings: missing.map((path) => uiText('Target path missing on board: {path}', { path })),
  };
}
