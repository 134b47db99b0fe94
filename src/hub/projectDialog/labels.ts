/*
 * Holds the values for project types and ABIs, and turns these and the surface names into text for
 * people. The labels that go through say are looked up at each call, not once at load. Surfaces
 * and ABIs without a case come back as they are, so a new value is readable before it has a label.
 */
import { say } from '../../shared/language';

/**
 * The order matches the numbers 1 to 4 in the labels, so a type that moves needs its label changed
 * too.
 */
export const PROJECT_TYPES = ['arm-embedded-app', 'desktop-app', 'backend-service', 'bsp-driver-dts'];

export function projectTypeLabel(type: string): string {
  switch (type) {
    case 'arm-embedded-app':
      return say('1. ARM Platform / Embedded Linux Application');
    case 'desktop-app':
      return say('2. Desktop Application (macOS / Windows 11)');
    case 'backend-service':
      return say('3. Backend Application (API Server / Edge or Host Service)');
    // Here 'bsp-driver-dts' gets its label, along with whatever has no case above; a further type
    // needs its own case.
    default:
      return say('4. BSP / Kernel Driver Porting & Device Tree (DTS / .ko)');
  }
}

export function surfaceLabel(surface: string): string {
  switch (surface) {
    case 'cli':
      return say('Command line');
    case 'desktop-ui':
      return say('Desktop window');
    case 'web':
      return say('Web page');
    case 'hmi':
      return say('Screen of the device');
    case 'service':
      return say('Service');
    case 'bsp':
      return say('Driver or device tree');
    default:
      return surface;
  }
}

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
      return say('Static musl (aarch64-linux-musl · no external dependencies)');
    case 'gnu.2.30':
      return say('Dynamic glibc 2.30 (aarch64-linux-gnu.2.30 · system .so / dlopen)');
    case 'host-native':
      return say('Host Native (macOS Mach-O / Windows PE32+ / Web Bundle)');
    case 'macos-arm64':
      return 'macOS Apple Silicon (aarch64-apple-darwin · Mach-O)';
    case 'macos-x86_64':
      return 'macOS Intel (x86_64-apple-darwin · Mach-O)';
    case 'windows-x86_64':
      return 'Windows 11 x64 (x86_64-windows-gnu · .exe PE32+)';
    case 'windows-aarch64':
      return 'Windows 11 ARM64 (aarch64-windows-gnu · .exe PE32+)';
    // A value without a case is shown unchanged: 'gnu.2.17' stays 'gnu.2.17'.
    default:
      return abi;
  }
}
