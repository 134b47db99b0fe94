import { RUST_TARGET } from '../../../shared/projects/defaults';
import {
  STARTER_MAIN_C,
  STARTER_MAIN_CPP,
  STARTER_MAIN_GO,
  STARTER_MAIN_RS,
} from '../../projectModel/starters/sources';

export const GO_FOR_BOARD = { CGO_ENABLED: '0', GOOS: 'linux', GOARCH: 'arm64' };

/** How the program that proves a language on the board is made. It is the one that new projects begin with. */
export interface VerificationBuild {
  /** Paths are from the build folder, where the command runs. */
  source: [path: string, text: string];
  otherFiles?: Record<string, string>;
  program: string;
  command: string[];
  /** The command for people, where it needs more than blanks between its words. */
  shown?: string;
  env?: NodeJS.ProcessEnv;
  timeout: number;
}

export type Language = keyof typeof LANGUAGES;

export const LANGUAGES = {
  rust: {
    source: ['src/main.rs', STARTER_MAIN_RS],
    otherFiles: {
      '.cargo/config.toml': `[target.${RUST_TARGET}]\nlinker = "rust-lld"\n`,
      'Cargo.toml':
        '[package]\nname = "am64x-verify-rust"\nversion = "0.1.0"\nedition = "2021"\npublish = false\n',
    },
    program: `target/${RUST_TARGET}/release/am64x-verify-rust`,
    command: ['cargo', 'build', '--release', '--target', RUST_TARGET],
    timeout: 90,
  },
  go: {
    source: ['main.go', STARTER_MAIN_GO],
    otherFiles: { 'go.mod': 'module am64x-verify-go\n\ngo 1.21\n' },
    program: 'am64x-verify-go',
    command: ['go', 'build', '-ldflags=-s -w', '-o', 'am64x-verify-go', '.'],
    shown: "CGO_ENABLED=0 GOOS=linux GOARCH=arm64 go build -ldflags='-s -w' -o am64x-verify-go .",
    env: GO_FOR_BOARD,
    timeout: 45,
  },
  c: withZig('c', 'cc', 'c11', STARTER_MAIN_C),
  cpp: withZig('cpp', 'c++', 'c++17', STARTER_MAIN_CPP),
} satisfies Record<string, VerificationBuild>;

function withZig(language: string, driver: string, standard: string, text: string): VerificationBuild {
  const [source, program] = [`main.${language}`, `am64x-verify-${language}`];
  const flags = ['-target', 'aarch64-linux-musl', `-std=${standard}`, '-O2', '-s', '-static'];
  return {
    source: [source, text],
    program,
    command: ['zig', driver, ...flags, source, '-o', program],
    timeout: 60,
  };
}

/** The languages that a request means, in the order in which they run. */
export function languagesOf(selection: string): Language[] {
  const all: Language[] = ['rust', 'go', 'c', 'cpp'];
  return selection === 'c_cpp'
    ? ['c', 'cpp']
    : all.filter((language) => ['all', language].includes(selection));
}
