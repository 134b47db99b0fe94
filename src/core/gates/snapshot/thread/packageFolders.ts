import { existsSync, readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { PYTHON_ENVIRONMENTS } from '../../sandbox/gateEnvironment';

export const PACKAGES = 'node_modules';
export const VENDOR = 'vendor';
/** Where Puppeteer's manual tells projects to keep its browsers for themselves. */
export const BROWSERS = '.cache/puppeteer';

/** Where pnpm, Yarn and Bun put each package, beside links to those that it needs. */
export const STORES = ['.pnpm', '.store', '.bun'];
const SCRATCH = /^(?:(?:.*\/)?node_modules\/)?\.(?:cache|tmp|vite|vite-temp|vitest)$|(?:^|\/)__pycache__$/;

/** The names of such folders, with what the tools that fill them leave there. */
const MARKS = new Map([
  [PACKAGES, ['.package-lock.json', '.modules.yaml', '.yarn-integrity', '.yarn-state.yml']],
  ...PYTHON_ENVIRONMENTS.map((name): [string, string[]] => [name, ['pyvenv.cfg', 'conda-meta']]),
  [VENDOR, ['autoload.php']],
  [BROWSERS, []],
]);
/** What tells that a folder has packages of its own, and where. */
export const MANIFESTS = new Map([
  ['package.json', [PACKAGES, BROWSERS]],
  ['pyproject.toml', PYTHON_ENVIRONMENTS],
  ['requirements.txt', PYTHON_ENVIRONMENTS],
  ['setup.py', PYTHON_ENVIRONMENTS],
  ['composer.json', [VENDOR]],
  ['Gemfile', [VENDOR]],
  ['go.mod', [VENDOR]],
]);
export const PACKAGE_FOLDERS = [...MARKS.keys()];

/** Whether a folder beneath one of packages is a tool's own, which it makes anew. */
export const isScratch = (folder: string) => SCRATCH.test(folder);

export function hasMark(folder: string, name: string): boolean {
  return MARKS.get(name)?.some((mark) => existsSync(join(folder, mark))) ?? false;
}

/** Whether it lies beside what tells that there are packages of its name. */
export function hasManifest(folder: string): boolean {
  return Array.from(MANIFESTS).some(
    ([manifest, names]) => names.includes(basename(folder)) && existsSync(join(dirname(folder), manifest)),
  );
}

/** Test runners and formatters leave their caches also where nothing is installed. */
export function holdsPackages(folder: string): boolean {
  if (basename(folder) !== PACKAGES || hasMark(folder, PACKAGES)) return true;
  return readdirSync(folder).some((name) => !name.startsWith('.') || ['.bin', ...STORES].includes(name));
}
