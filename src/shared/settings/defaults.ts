import { DEFAULT_MODEL_PROFILES } from '../agents/modelTiers';
import { REFERENCE_BOARD_PROFILE, RUST_TARGET } from '../projects/defaults';
import { deepClone } from './plainObjects';
import { DEFAULT_TERMINAL_THEME_ID } from './terminalThemes';

/** The name under which the reference board's image answers on the local network. */
export const DEFAULT_MDNS_HOST = 'phyboard-am64x-alpha.local';

/**
 * Every setting with its default, in the order in which a settings file lists them. Read-only: whoever wants to
 * change a value works on a deep copy.
 */
export const DEFAULT_SETTINGS_JSON = {
  $schema: 'torvane://schemas/settings',
  workbench: {
    json_editor: 'system',
    external_editor: '',
    theme: 'Ayu Light',
    default_view: 'coding-area',
    default_layout: 'split-3',
    ui_font_size: 13,
    show_debug_panel: false,
    show_output_panel: false,
    show_deploy_panel: false,
    auto_start_backend: true,
    status_bar_items: ['target_ssh', 'toolchain_abi', 'active_terminal', 'panel_toggles', 'llm_tier'],
    terminal_card_items: ['branch', 'cwd'],
  },
  terminal: {
    theme: DEFAULT_TERMINAL_THEME_ID,
    minimum_contrast_ratio: 4.5,
    font_family:
      '"Lilex", "Vav Mono", "SF Mono", "SFMono-Regular", Menlo, Monaco, "JetBrains Mono", Consolas, "PingFang TC", "PingFang SC", "Microsoft YaHei UI", monospace',
    font_size: 13.5,
    line_height: 1.32,
    cursor_style: 'block',
    cursor_blink: true,
    scrollback: 10000,
    mac_option_is_meta: true,
    shift_enter_newline: true,
    windows_clipboard_shortcuts: true,
    right_click_copy_paste: true,
  },
  notifications: {
    sound_enabled: true,
    desktop_enabled: true,
    notify_on_error: true,
  },
  experimental: {
    llm_attention_hint: false,
    llm_attention_tier: 'medium',
    autopilot: false,
    autopilot_level: 0,
    autopilot_last_level: 2,
    autopilot_allow_auto_deny: false,
    autopilot_require_os_sandbox: false,
    autopilot_tier: 'medium',
    autopilot_max_answers: 3,
    autopilot_check_interval_seconds: 60,
    xeb: false,
  },
  agent: {
    default_agent: 'pi',
    default_tier: 'medium',
    auto_start_on_spawn: true,
    continue_session_on_restart: false,
    board_creator_ai_enabled: false,
    board_creator_ai_tier: 'medium',
  },
  models: deepClone(DEFAULT_MODEL_PROFILES),
  hardware: {
    target_profile: REFERENCE_BOARD_PROFILE,
    ssh_host: DEFAULT_MDNS_HOST,
    ssh_user: 'root',
    silicon_guard: 'AM6442-SR1.0-GP',
    poll_interval_ms: 2500,
    default_peripherals: [
      'gpio',
      'uart',
      'spi',
      'i2c',
      'can',
      'ethernet',
      'usb',
      'rtc',
      'remoteproc',
      'watchdog',
      'thermal',
      'leds',
      'buttons',
    ],
  },
  toolchains: {
    rust_target: RUST_TARGET,
    c_zig_target: 'aarch64-linux-musl',
    go_arch: 'arm64',
    verify_sha256_on_deploy: true,
    atomic_staging_swap: true,
  },
  keybindings: {},
};
