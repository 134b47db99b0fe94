import { posix } from 'node:path';
import { normalizeRelPath } from './paths';

const LOCK_FILES = new Set(['package-lock.json', 'pnpm-lock.yaml', 'yarn.lock', 'cargo.lock', 'go.sum']);
/** What package managers, build tools and test runners read of their own accord. */
const SETTINGS_FILES = new Set([
  'package.json',
  'makefile',
  'gnumakefile',
  'cargo.toml',
  'go.mod',
  'go.work',
  'pyproject.toml',
  'pytest.ini',
  '.pytest.ini',
  'pytest.toml',
  '.pytest.toml',
  'conftest.py',
  'setup.cfg',
  'tox.ini',
  '.npmrc',
  '.yarnrc.yml',
  'pnpm-workspace.yaml',
  'bunfig.toml',
  'deno.json',
  'deno.jsonc',
  'pom.xml',
  'build.gradle',
  'build.gradle.kts',
  'phpunit.xml',
  'phpunit.xml.dist',
  '.rspec',
]);
const SETTINGS_RE =
  /^(?:(?:vitest|vite|jest|playwright|cypress|mocha|ava)\.config\..+|vitest\.workspace\..+|karma\.conf\..+|\.mocharc\..+|tsconfig(?:\..+)?\.json|setupTests\..+)$/i;
const IN_FOLDER_SETTINGS_RE =
  /(?:^|\/)(?:\.cargo\/config(?:\.toml)?|\.config\/nextest\.toml|\.mvn\/maven\.config)$/;
const CODE = String.raw`\.(?:go|rs|py|rb|php|exs|dart|c|cc|cpp|cxx|[cm]?[jt]sx?)$`;
const VERIFICATION_TEST_PATHS = [
  /(?:^|\/)(?:tests?|__tests__|testutil|fixtures)\//i,
  /(?:^|\/)scripts\/(?:check_[^/]|lib\/)/i,
  /\.(?:test|spec)\.[^/]+$/i,
  new RegExp(String.raw`(?:(?:^|[/_-])test|_spec|(?:^|\/)test[_-][^/]+)${CODE}`, 'i'),
  // `CartTest.java`, `CartTests.cs`, but not `Latest.java`
  /[a-z\d]Tests?\.(?:java|kt|cs|php|swift)$/,
  /test_[^/]+\.py$/i,
];

/** The digest of each file that decides what a gate checks, by its path. */
export type VerificationHashes = Record<string, string>;

export interface VerificationLogicDiff {
  /** New tests alone are no change. */
  changed: boolean;
  modified: string[];
  deleted: string[];
  added: string[];
  summary: string;
}

/** Whether editing this file could make a gate pass without the work being done. */
export function isVerificationLogicPath(path: string, gateScripts?: ReadonlySet<string>): boolean {
  const normal = normalizeRelPath(path);
  return (
    gateScripts?.has(normal) ||
    LOCK_FILES.has(posix.basename(normal).toLowerCase()) ||
    isSettingsPath(normal) ||
    VERIFICATION_TEST_PATHS.some((pattern) => pattern.test(normal))
  );
}

function isSettingsPath(path: string): boolean {
  const name = posix.basename(path);
  return SETTINGS_FILES.has(name.toLowerCase()) || SETTINGS_RE.test(name) || IN_FOLDER_SETTINGS_RE.test(path);
}

/** New settings that reach locked files, and so may change what these check. A new package's own do not. */
export function findNewSettings(locked: VerificationHashes, materialized: VerificationHashes): string[] {
  const lockedPaths = Object.keys(locked);
  return Object.keys(materialized).filter((path) => {
    if (Object.hasOwn(locked, path) || !isSettingsPath(path)) return false;
    // What lies in `.cargo`, `.config` or `.mvn` holds for the folder around it.
    const reach = path.replace(/(?:(?<![^/])\.(?:cargo|config|mvn)\/)?[^/]*$/, '');
    return lockedPaths.some((lockedPath) => lockedPath.startsWith(reach));
  });
}

export function diffVerificationLogicHashes(
  locked: VerificationHashes,
  materialized: VerificationHashes,
): VerificationLogicDiff {
  const before = Object.keys(locked).sort();
  const isKept = (path: string) => Object.hasOwn(materialized, path);
  const modified = before.filter((path) => isKept(path) && materialized[path] !== locked[path]);
  const deleted = before.filter((path) => !isKept(path));
  const added = Object.keys(materialized)
    .filter((path) => !Object.hasOwn(locked, path))
    .sort();
  const summary = [
    ...modified.map((path) => `M ${path}`),
    ...deleted.map((path) => `D ${path}`),
    ...added.map((path) => `A ${path} (new test/check)`),
  ].join('\n');
  return { changed: modified.length + deleted.length > 0, modified, deleted, added, summary };
}
