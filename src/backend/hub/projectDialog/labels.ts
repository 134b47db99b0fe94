/*
 * Holds the project types and ABIs that can be offered and turns stored identifiers into readable
 * labels. Labels are looked up when a function is called, so they follow the language in use at
 * that moment.
 */
import { t } from '../../../shared/language';

export const PROJECT_TYPES = ['arm-embedded-app', 'desktop-app', 'backend-service', 'bsp-driver-dts'];

export function projectTypeLabel(type: string): string {
  switch (type) {
    case 'arm-embedded-app':
      return t('ui.2b584822de20');
    case 'desktop-app':
      return t('ui.9363b860d03e');
    case 'backend-service':
      return t('ui.396aee99c974');
    // 'bsp-driver-dts' has no case of its own and ends here, as does any unknown type.
    default:
      return t('ui.29bc6f145f47');
  }
}

export function surfaceLabel(surface: string): string {
  switch (surface) {
    case 'cli':
      return t('ui.c925a11891b8');
    case 'desktop-ui':
      return t('ui.58a7fe0d98b9');
    case 'web':
      return t('ui.fae9f11dea03');
    case 'hmi':
      return t('ui.38b4feb57365');
    case 'service':
      return t('ui.d677190e0a99');
    case 'bsp':
      return t('ui.784dbc0e296d');
    // An unknown surface is shown by its raw identifier.
    default:
      return surface;
  }
}

/**
 * A value added to either ABI list also needs a case in abiLabel, or people see the bare
 * identifier.
 */
export const BOARD_ABIS = ['musl', 'gnu.2.30'];
export const DESKTOP_ABIS = [
  'host-native',
  'macos-arm64',
  'macos-x86_64',
  'windows-x86_64',
  'windows-aarch64',
];

export function abiLabel(abi: string): string {
  switch (abi) {
    case 'musl':
      return t('ui.c7c86b3c8016');
    case 'gnu.2.30':
      return t('ui.3d6eeaccae1d');
    case 'host-native':
      return t('ui.5696e89b8250');
    case 'macos-arm64':
      return 'macOS Apple Silicon (aarch64-apple-darwin · Mach-O)';
    case 'macos-x86_64':
      return 'macOS Intel (x86_64-apple-darwin · Mach-O)';
    case 'windows-x86_64':
      return 'Windows 11 x64 (x86_64-windows-gnu · .exe PE32+)';
    case 'windows-aarch64':
      return 'Windows 11 ARM64 (aarch64-windows-gnu · .exe PE32+)';
    // Reached for a target whose stored ABI is in neither list, which TargetFields still offers.
    default:
      return abi;
  }
}
