import { posix } from 'node:path';
import { normalizeRelPath } from './paths';

const VERIFICATION_MANIFEST_BASENAMES = new Set([
  'package.json',
  'package-lock.json',
  'pnpm-lock.yaml',
  'yarn.lock',
  'makefile',
  'cargo.toml',
  'cargo.lock',
  'go.mod',
  'go.sum',
  'pyproject.toml',
  'pytest.ini',
  'conftest.py',
  '.npmrc',
]);
const VERIFICATION_CONFIG_RE =
  /^(?:(?:vitest|jest|playwright|cypress|mocha|ava)\.config\..+|tsconfig(?:\..+)?\.json|setupTests\..+)$/i;
const VERIFICATION_TEST_PATHS = [
  /(?:^|\/)(?:tests?|__tests__|testutil|fixtures)\//i,
  /(?:^|\/)scripts\/(?:check_[^/]|lib\/)/i,
  /\.(?:test|spec)\.[^/]+$/i,
  /_test\.(?:go|rs|py)$/i,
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
  const name = posix.basename(normal);
  return (
    gateScripts?.has(normal) ||
    VERIFICATION_MANIFEST_BASENAMES.has(name.toLowerCase()) ||
    VERIFICATION_CONFIG_RE.test(name) ||
    VERIFICATION_TEST_PATHS.some((pattern) => pattern.test(normal))
  );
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
