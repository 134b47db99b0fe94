/** Folders that the search for source files never enters. */
export const IGNORE_SOURCE_DIRS: ReadonlySet<string> = new Set([
  'fixtures',
  'testdata',
  '.git',
  '.agents',
  '.cargo',
  '.vscode',
  '.idea',
  'artifacts',
  'target',
  'build',
  'build-arm64',
  'dist',
  'out',
  'node_modules',
  '__pycache__',
  'CMakeFiles',
  'vendor',
]);

/** Folders that are no programs of their own, whatever they hold. */
export const IGNORE_SUBPROJECT_DIRS: ReadonlySet<string> = new Set([
  ...IGNORE_SOURCE_DIRS,
  '.github',
  'build-desktop',
  'examples',
  'docs',
  'scripts',
  'resources',
  'test',
  'tests',
  'public',
  'assets',
  'static',
  'src-tauri',
]);

/** Files that mark a folder as made by a tool: a Python environment with its libraries, or a cache. */
export const MADE_BY_TOOLS: ReadonlySet<string> = new Set(['pyvenv.cfg', 'CACHEDIR.TAG']);
