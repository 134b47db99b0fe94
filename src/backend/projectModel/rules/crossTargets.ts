/*
 * Translates an ABI id from a project's record into the names that Zig, Rust and Go use for the
 * same platform, and into the file ending of programs there. Both functions are plain lookups
 * without state.
 */
import { RUST_TARGET } from '../../../shared/projects/defaults';
import type { HostSystem } from '../hostSystem';

/** The names that compilers have for a platform; empty for this computer's own. */
export interface CrossTarget {
  zigTarget: string;
  rustTarget: string;
  goEnvironment: Readonly<Record<string, string>>;
}

/** For what compilers build when a program has this ABI. */
export function crossTarget(abi: string): CrossTarget {
  // The own-member check keeps an id such as 'constructor' from reaching what each object
  // inherits. An id missing from the table, 'host-native' among them, gives the empty names.
  return (Object.hasOwn(CROSS_TARGETS, abi) && CROSS_TARGETS[abi]) || THIS_COMPUTER;
}

/** What the name of a program ends in there. */
export function programSuffix(abi: string, system: HostSystem): string {
  if (abi === 'host-native') return system.programSuffix;
  // The target decides here and not the building system: 'windows-x86_64' gives '.exe' on a Mac
  // too, while 'musl' gives nothing.
  return abi.startsWith('windows-') ? '.exe' : '';
}

export const GO_ON_BOARD = { CGO_ENABLED: '0', GOOS: 'linux', GOARCH: 'arm64' };

const THIS_COMPUTER: CrossTarget = { zigTarget: '', rustTarget: '', goEnvironment: {} };

/**
 * The keys must match the ABI ids exactly, as the lookup neither trims nor changes case.
 */
const CROSS_TARGETS: Readonly<Record<string, CrossTarget>> = {
  musl: { zigTarget: 'aarch64-linux-musl', rustTarget: RUST_TARGET, goEnvironment: GO_ON_BOARD },
  'gnu.2.30': {
    zigTarget: 'aarch64-linux-gnu.2.30',
    rustTarget: 'aarch64-unknown-linux-gnu',
    goEnvironment: GO_ON_BOARD,
  },
  'macos-arm64': {
    zigTarget: 'aarch64-macos',
    rustTarget: 'aarch64-apple-darwin',
    goEnvironment: { GOOS: 'darwin', GOARCH: 'arm64' },
  },
  'macos-x86_64': {
    zigTarget: 'x86_64-macos',
    rustTarget: 'x86_64-apple-darwin',
    goEnvironment: { GOOS: 'darwin', GOARCH: 'amd64' },
  },
  'windows-x86_64': {
    zigTarget: 'x86_64-windows-gnu',
    rustTarget: 'x86_64-pc-windows-gnu',
    goEnvironment: { GOOS: 'windows', GOARCH: 'amd64' },
  },
  'windows-aarch64': {
    zigTarget: 'aarch64-windows-gnu',
    rustTarget: 'aarch64-pc-windows-gnullvm',
    goEnvironment: { GOOS: 'windows', GOARCH: 'arm64' },
  },
};
