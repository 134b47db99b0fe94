import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import { settingAt } from '../../../shared/settings/keyPaths';
import type { Settings } from '../../../shared/settings/records';

export type Environment = Record<string, string>;

export interface EnvironmentLayers {
  inherited: NodeJS.ProcessEnv;
  /** What the model gateway, the companion tool and the hook endpoint add, in this order. */
  added: Environment[];
  path: string;
  cwd: string;
  settings: Settings;
}

export function launchEnvironment(
  { inherited, added, path, cwd, settings }: EnvironmentLayers,
  platform = process.platform,
): Environment {
  const own = ownEnvironment(inherited, platform);
  const setting = (section: string, name: string) =>
    String(settingAt(settings, section, name) || settingAt(DEFAULT_SETTINGS_JSON, section, name));
  const given: Environment = {
    ...Object.assign({}, ...added),
    PATH: path,
    TERM: 'xterm-256color',
    AGY_CLI_OSC7501: own.AGY_CLI_OSC7501 || 'on',
    PI_PROGRAM_STATUS: own.PI_PROGRAM_STATUS || '1',
    COLORTERM: 'truecolor',
    FORCE_COLOR: '3',
    LANG: own.LANG || DEFAULT_LOCALE,
    LC_ALL: own.LC_ALL || (isUtf8(own.LANG) ? own.LANG : DEFAULT_LOCALE),
    PYTHONIOENCODING: 'utf-8',
    IPC_PROJECT_PATH: cwd,
    IPC_TARGET_PROFILE: setting('hardware', 'target_profile'),
    IPC_TARGET_HOST: setting('hardware', 'ssh_host'),
    IPC_TARGET_USER: setting('hardware', 'ssh_user'),
    IPC_SILICON_GUARD: setting('hardware', 'silicon_guard'),
    IPC_TARGET_TRIPLE: setting('toolchains', 'rust_target'),
    IPC_ZIG_TARGET: setting('toolchains', 'c_zig_target'),
  };
  return { ...(platform === 'win32' ? withoutNames(own, given) : own), ...given };
}

/** Windows makes no difference between `Path` and `PATH`: of two that are given, the first counts. */
function withoutNames(own: Environment, given: Environment): Environment {
  const names = new Set(Object.keys(given).map((name) => name.toUpperCase()));
  return Object.fromEntries(Object.entries(own).filter(([name]) => !names.has(name.toUpperCase())));
}

const DEFAULT_LOCALE = 'en_US.UTF-8';
const isUtf8 = (locale: string | undefined): locale is string => /\.utf-?8\b/i.test(locale ?? '');

/** A terminal of its own in which the application may have been started gave it these. */
const OTHER_TERMINAL = /^(?:|=.*|KEST_HOOK_.*|KEST_SESSION_ID|__MISE_ORIG_PATH)$/;
/** By these the system's own shell settings would take a pane for that terminal, and keep one history for all. */
const OTHER_TERMINAL_ON_MAC = /^(?:TERM_PROGRAM(?:_VERSION)?|TERM_SESSION_ID|ITERM_.*|LC_TERMINAL.*)$/;

/** npm gives these to the scripts that it runs, the application among them; another npm would obey them. */
const SCRIPT_RUNNER =
  /^(?:INIT_CWD|NODE|COLOR|npm_(?:command|execpath|node_execpath|(?:package|lifecycle)_.*|config_(?:allow_scripts|cache|global_?config|global_prefix|init_module|local_prefix|loglevel|node_gyp|noproxy|npm_version|prefix|user_agent|userconfig)))$/;

function ownEnvironment(inherited: NodeJS.ProcessEnv, platform: NodeJS.Platform): Environment {
  const own: Environment = {};
  const isScript = Boolean(inherited.npm_lifecycle_event);
  for (const [name, value] of Object.entries(inherited)) {
    const isForeign =
      OTHER_TERMINAL.test(name) ||
      (platform === 'darwin' && OTHER_TERMINAL_ON_MAC.test(name)) ||
      (isScript && isScriptRunners(name, value));
    if (typeof value === 'string' && !isForeign) own[name] = value;
  }
  return own;
}

function isScriptRunners(name: string, value = ''): boolean {
  // What npm names when the user has named no editor.
  if (name === 'EDITOR') return value === 'vi' || value.endsWith('\\notepad.exe');
  return SCRIPT_RUNNER.test(name) || (name.startsWith('npm_config_') && value === '');
}
