/*
 * Turns one merged hardware profile into a plain record of facts. The desktop profile takes a path
 * of its own with fixed lists of targets and stacks; other profiles get their system and device
 * nodes from their own row or from the constants below. Facts of the reference board are filled in
 * only when that board was asked for by its id, not when its profile merely stands in for an
 * unknown one.
 */
import { join } from 'node:path';
import { isJsonObject } from '../../shared/jsonValues';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import type { JsonObject } from '../../shared/settings/records';
import { backendState } from '../context';
import { readJsonRecord } from '../paths/jsonRecords';
import { get_merged_hardware_profiles } from './merged/hardwareProfiles';
import type { HardwareProfileEntry } from './records';

/** What coding agents should know about a project's hardware. An unknown profile is taken for the reference board. */
export function _resolve_hardware_profile_snapshot(target_profile = REFERENCE_BOARD_PROFILE): JsonObject {
  const profiles = get_merged_hardware_profiles();
  // Built-in rows come first in the merged list, so the first profile does not depend on offers or
  // downloads.
  const profile = profiles.find(({ id }) => id === target_profile) ?? profiles[0];
  if (!profile) return {};
  // Compares the id that was asked for, not `profile.id`: an unknown id ends up with the first
  // profile but must not claim its live data.
  const isReference = target_profile === REFERENCE_BOARD_PROFILE;
  if (profile.id === DESKTOP_PROFILE_ID) return desktopSnapshot(profile);
  // Without a readable record the member is left out of the snapshot.
  const live = isReference ? readJsonRecord(join(backendState.DATA_DIR, 'board-profile.json')) : undefined;
  const { target_os: system, target_nodes } = profile;
  // The profile's own nodes replace the reference ones whole; they are not mixed. For other boards
  // without nodes this is false, and the member is left out.
  const nodes = isJsonObject(target_nodes) ? target_nodes : isReference && REFERENCE_NODES;
  // A profile that does not say whether it has a screen counts as headless. The lists are copied,
  // so a change to the snapshot does not reach the profile.
  return {
    ...commonFacts(profile),
    headless: profile.headless ?? true,
    is_desktop: false,
    peripherals: [...(profile.peripherals ?? [])],
    disabled_in_dtb: [...(profile.disabled_in_dtb ?? [])],
    target_os: isJsonObject(system) ? system : isReference ? REFERENCE_OS : OTHER_OS,
    ...(nodes && { target_nodes: nodes }),
    ...(live && { live_board_profile: live }),
  };
}

/**
 * The defaults make sure that all three texts are present, empty if need be.
 */
function commonFacts({ id, name = '', soc = '', display = '' }: HardwareProfileEntry) {
  return { schema_version: '1.1.0', profile_id: id, name, soc, display };
}

/**
 * `headless` and `disabled_in_dtb` are fixed here, whatever the profile says. `host_os` is the
 * system on which this process runs.
 */
function desktopSnapshot(profile: HardwareProfileEntry): JsonObject {
  return {
    ...commonFacts(profile),
    headless: false,
    is_desktop: true,
    peripherals: [...(profile.peripherals ?? [])],
    disabled_in_dtb: [],
    target_os: {
      platform: 'Desktop Operating System (macOS / Windows 11 / Desktop Linux)',
      host_os: process.platform,
      supported_targets: [
        'host-native (Current Desktop OS)',
        'macos-arm64 (aarch64-apple-darwin / aarch64-macos)',
        'macos-x86_64 (x86_64-apple-darwin / x86_64-macos)',
        'windows-x86_64 (x86_64-pc-windows-gnu / x86_64-windows-gnu -> .exe)',
        'windows-aarch64 (aarch64-pc-windows-gnullvm / aarch64-windows-gnu -> .exe)',
      ],
      supported_tech_stacks: [
        'ts-react-web (TypeScript + React Web Server + Web Page)',
        'ts-react-electron (TypeScript + React + Electron)',
        'rust-tauri (Rust + Tauri Desktop App)',
        'rust-egui (Rust + egui Native Desktop GUI)',
        'python-desktop (Python Web Server + UI / Desktop App)',
        'rust / go / c / cpp (Native Desktop CLI & GUI Binaries)',
      ],
    },
    ui_style_guide: '.agents/docs/common/ui-style-guide.md',
  };
}

/**
 * For boards whose system is not described; it claims no kernel, distribution or C library.
 */
const OTHER_OS = { arch: 'aarch64', platform: 'Linux' };

/**
 * The glibc version also stands at the end of the dynamic triple, so the two have to change
 * together.
 */
const REFERENCE_OS = {
  distro: 'Arago 2021.09 (BSP-Yocto-TISDK-AM64x-ALPHA2)',
  kernel: '5.10.120',
  arch: 'aarch64',
  glibc_version: '2.30',
  recommended_static_triple: 'aarch64-unknown-linux-musl / aarch64-linux-musl',
  recommended_dynamic_triple: 'aarch64-linux-gnu.2.30',
};

/**
 * Used only for the reference board, and only if its profile brings no record of nodes.
 */
const REFERENCE_NODES = {
  leds: '/sys/class/leds/ (rgb-red, rgb-green, rgb-blue, user-led0, user-led1)',
  buttons: '/dev/input/event0 (gpio-keys S7 / S8)',
  i2c: '/dev/i2c-2 (SOM EEPROM 2-0050), /dev/i2c-3 (Carrier EEPROM 3-0051, LEDs 3-0062, RTC 3-0052)',
  can: 'can0 (m_can SocketCAN)',
  ethernet: 'eth2 (ICSSG0 PRU Ethernet)',
  watchdog: '/dev/watchdog0',
  remoteproc: '/sys/class/remoteproc/remoteproc0..16 (M4F, R5F, PRU_ICSSG)',
};
