import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { sanitizeExecutablePathEnv } from '../../../node/process/childEnvironment';
import { goModules } from './packageCaches';

/** The names that their folders usually have. */
export const PYTHON_ENVIRONMENTS = ['.venv', 'venv'];
export const SCOPE_VARIABLE = 'KEST_GATE_SCOPE_ID';
export const TOOL_FOLDER_VARIABLES = [
  'RUSTUP_HOME',
  'GOPATH',
  'GOROOT',
  'NVM_BIN',
  'FNM_DIR',
  'VOLTA_HOME',
  'PYENV_ROOT',
];
/** All that a gate inherits. No key, token or agent socket may ever stand here. */
const ALLOWED_BASE_ENV = new Set([
  ...['LANG', 'LC_ALL', 'LC_CTYPE', 'TERM', 'COLORTERM', 'SHELL', 'USER', 'LOGNAME'],
  ...['SystemRoot', 'SYSTEMROOT', 'ComSpec', 'COMSPEC', 'PATHEXT', 'WINDIR'],
  ...['NUMBER_OF_PROCESSORS', 'PROCESSOR_ARCHITECTURE'],
  ...TOOL_FOLDER_VARIABLES,
]);

/** A gate's whole environment: its home, caches and temporary files all lie in the batch's own folder. */
export function buildScrubbedGateEnv(tempDir: string, scopeId: string): NodeJS.ProcessEnv {
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => ALLOWED_BASE_ENV.has(name)));
  const searchPath = sanitizeExecutablePathEnv(process.env.PATH);
  if (searchPath) env.PATH = searchPath;
  // Rustup would look for its toolchains in the moved home.
  const rustup = join(homedir(), '.rustup');
  if (!env.RUSTUP_HOME && existsSync(rustup)) env.RUSTUP_HOME = rustup;
  return {
    ...env,
    HOME: tempDir,
    USERPROFILE: tempDir,
    XDG_CONFIG_HOME: join(tempDir, '.config'),
    XDG_DATA_HOME: join(tempDir, '.local', 'share'),
    XDG_CACHE_HOME: join(tempDir, '.cache'),
    NPM_CONFIG_USERCONFIG: join(tempDir, '.npmrc'),
    npm_config_cache: join(tempDir, '.npm-cache'),
    TMPDIR: tempDir,
    TMP: tempDir,
    TEMP: tempDir,
    GOCACHE: join(tempDir, 'go-build-cache'),
    // Without a sandbox, Go takes from there what it has downloaded before, and writes only into the moved home.
    GOPROXY: `${pathToFileURL(join(goModules(), 'cache/download'))},https://proxy.golang.org,direct`,
    CARGO_TARGET_DIR: join(tempDir, 'cargo-target'),
    CI: '1',
    // What `make` says of its targets is read.
    LANGUAGE: 'en',
    // It would install all anew, since the packages lie elsewhere than where it has put them.
    pnpm_config_verify_deps_before_run: 'false',
    [SCOPE_VARIABLE]: scopeId,
  };
}

/** For gates that may use the network. An address that names a user may hold a password, too. */
export function proxySettings(): NodeJS.ProcessEnv {
  const isProxy = ([name, value]: [string, string?]) =>
    ['HTTP_PROXY', 'HTTPS_PROXY', 'NO_PROXY'].includes(name.toUpperCase()) && !value?.includes('@');
  return Object.fromEntries(Object.entries(process.env).filter(isProxy));
}

/**
 * Adds what the project has installed, in the gate's folder and those around it: Python's programs first, those of
 * Node's packages last, since they may hide no `make` or `node`.
 */
export function withInstalledTools(searchPath: string | undefined, copy: string, cwd: string): string {
  const folders = [cwd];
  for (let folder = cwd; folder.length > copy.length; folder = dirname(folder)) folders.push(dirname(folder));
  const python = process.platform === 'win32' ? 'Scripts' : 'bin';
  return [
    ...folders.flatMap((folder) => PYTHON_ENVIRONMENTS.map((name) => join(folder, name, python))),
    ...(searchPath ? [searchPath] : []),
    ...folders.map((folder) => join(folder, 'node_modules', '.bin')),
  ].join(delimiter);
}
