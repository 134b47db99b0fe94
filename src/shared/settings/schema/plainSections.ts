import { MODEL_TIERS } from '../../agents/modelTiers';
import { t } from '../../language';
import { REFERENCE_BOARD_PROFILE } from '../../projects/defaults';
import { DEFAULT_MDNS_HOST } from '../defaults';
import { ALL_STATUS_BAR_ITEMS, ALL_TERMINAL_CARD_ITEMS } from '../optionalItems';
import { TERMINAL_THEME_IDS } from '../terminalThemes';
import { choice, flag, labelledChoice, labels, line, list, range, withDefaults } from './property';

const idOf = (item: { id: string }) => item.id;

export const WORKBENCH = withDefaults('workbench', {
  json_editor: labelledChoice('editor.preference', 'editor.preferenceHint', {
    internal: 'editor.internal',
    system: 'editor.system',
    custom: 'editor.custom',
  }),
  external_editor: line('editor.application', 'editor.applicationHint', {
    format: 'editor-path',
    placeholder: 'vav',
  }),
  theme: choice('ui.3827cf0c51fa', 'ui.315dd814f275', ['Ayu Light', 'One Light', 'Solarized Light']),
  default_view: labelledChoice('ui.9719733ccfff', 'ui.e8aefac08993', {
    'coding-area': 'ui.380c88aa0f92',
    'board-doctor': 'ui.cf77fe6479ed',
    'projects-hub': 'ui.b75b19b35646',
  }),
  default_layout: labelledChoice('ui.7d78a8a12033', 'ui.6f4ca97e1f3d', {
    tabs: 'ui.601a0cd92341',
    'split-2': 'ui.0f9c7071fb1b',
    'split-3': 'ui.5c76824036a9',
    'grid-4': 'ui.2f4cddd3c783',
  }),
  ui_font_size: range('ui.cffb65f4dd6c', 'ui.4f616550f83a', [12, 16, 0.5], { unit: 'px' }),
  show_debug_panel: flag('ui.2b3ccd9be513', 'ui.026a99093889'),
  show_output_panel: flag('ui.52f8fc99db87', 'ui.4d00c4daca4f'),
  show_deploy_panel: flag('ui.13ee23467390', 'ui.b1df36f90ec5'),
  auto_start_backend: flag('ui.d46299290e7a', 'ui.46de0127e1d1'),
  status_bar_items: list('ui.5b1fe45262db', 'ui.55223a45ea05', ALL_STATUS_BAR_ITEMS.map(idOf)),
  terminal_card_items: list(
    'terminalCard.schemaTitle',
    'terminalCard.schemaDescription',
    ALL_TERMINAL_CARD_ITEMS.map(idOf),
  ),
});

export const TERMINAL = withDefaults('terminal', {
  theme: choice('ui.9c4e18b7a2f0', 'ui.4b2e91d0c8a3', TERMINAL_THEME_IDS),
  minimum_contrast_ratio: range('ui.ded3be513e5e', 'ui.451c9eb1debc', [1, 21, 0.5]),
  font_family: line('ui.845f411a1fb2', 'ui.5a95c58a8382', { placeholder: t('ui.2330f8413fa4') }),
  font_size: range('ui.b658534d0f9b', 'ui.a07243a3d49f', [10, 24, 0.5], { unit: 'px' }),
  line_height: range('ui.d31e2798881f', 'ui.5f194241ae2b', [1, 2, 0.02]),
  cursor_style: labelledChoice('ui.1a03dfc2633e', 'ui.5df9da48c91f', {
    block: 'ui.900adc1684ec',
    bar: 'ui.829eb03f8f3a',
    underline: 'ui.50cdcdc9cf5a',
  }),
  cursor_blink: flag('ui.380720852204', 'ui.347f298d0918'),
  scrollback: range('ui.d6b0194e525e', 'ui.61377901058b', [1000, 100000, 1000], {
    type: 'integer',
    unit: 'lines',
  }),
  mac_option_is_meta: flag('ui.2f27d06cce4a', 'ui.1e47167566d1'),
  shift_enter_newline: flag('ui.3e24aa153f85', 'ui.614a5af093d4'),
  windows_clipboard_shortcuts: flag('ui.a411e4ace451', 'ui.e6482ecaef9b'),
  right_click_copy_paste: flag('ui.698914342ad6', 'ui.d770f477c750'),
});

export const NOTIFICATIONS = withDefaults('notifications', {
  sound_enabled: flag('ui.3f71ce5c2cbb', 'ui.1f4ec9a8f9ce'),
  desktop_enabled: flag('ui.7c43f8ebf6bf', 'ui.e9aa1fddb583'),
  notify_on_error: flag('ui.notify_on_error_title', 'ui.notify_on_error_desc'),
});

const TIER_LABELS = { high: 'ui.4ba2e9574dd9', medium: 'ui.ce22a1759631', low: 'ui.8aec05cf7633' };

export const AGENT = withDefaults('agent', {
  default_agent: labelledChoice('ui.520a5d8d39ae', 'ui.5459f2220dea', {
    pi: 'ui.80bb58b7b6ab',
    agy: 'ui.b27aab35e458',
    claude: 'ui.1004a1025173',
    codex: 'ui.53231699a84e',
    shell: 'ui.990281c6e70e',
  }),
  default_tier: labelledChoice('ui.68664a111145', 'ui.fc2af32efa79', TIER_LABELS),
  auto_start_on_spawn: flag('ui.cbdda97b9fc9', 'ui.17d41767e9aa'),
  continue_session_on_restart: flag('ui.ebbe9a836dc1', 'ui.31343fb5bd4a'),
  board_creator_ai_enabled: flag('board.ai.settingsEnabledTitle', 'board.ai.settingsEnabledDesc'),
  board_creator_ai_tier: labelledChoice(
    'board.ai.settingsTierTitle',
    'board.ai.settingsTierDesc',
    TIER_LABELS,
  ),
});

export const HARDWARE = withDefaults('hardware', {
  target_profile: line('ui.c2f253199fda', 'ui.8303fd44e295', {
    placeholder: REFERENCE_BOARD_PROFILE,
  }),
  ssh_host: line('ui.bb642a30741a', 'ui.1534d2e26e62', { placeholder: DEFAULT_MDNS_HOST }),
  ssh_user: line('ui.08942c219e53', 'ui.9b13894411f6', { placeholder: 'root' }),
  silicon_guard: labelledChoice('ui.3ddd8ac0a4c6', 'ui.32888888f73d', {
    'AM6442-SR1.0-GP': 'ui.a604d2d6f72d',
    'AM6442-HS-FS': 'ui.59a8374b1cd7',
  }),
  poll_interval_ms: range('ui.776724d0b4d5', 'ui.169ff8d722fe', [1000, 15000, 500], {
    type: 'integer',
    unit: 'ms',
  }),
  default_peripherals: list('ui.c079e357fbd0', 'ui.ffe7c40727be', [
    'gpio',
    'uart',
    'spi',
    'i2c',
    'can',
    'ethernet',
    'pwm',
    'adc_iio',
    'usb',
    'rtc',
    'tpm',
    'remoteproc',
    'watchdog',
    'thermal',
    'leds',
    'buttons',
  ]),
});

export const TOOLCHAINS = withDefaults('toolchains', {
  rust_target: choice('ui.012f08dc6a24', 'ui.31af3b7ba740', [
    'aarch64-unknown-linux-musl',
    'aarch64-unknown-linux-gnu',
  ]),
  c_zig_target: choice('ui.f627e55e0208', 'ui.dacd6f60de42', [
    'aarch64-linux-musl',
    'aarch64-linux-gnu.2.30',
  ]),
  go_arch: choice('ui.16c5b3a8df59', 'ui.1ebad459153c', ['arm64', 'arm']),
  verify_sha256_on_deploy: flag('ui.11645e7f6add', 'ui.b16df38cde7a'),
  atomic_staging_swap: flag('ui.b642dcdaed59', 'ui.ec45333103c0'),
});

export const EXPERIMENTAL = withDefaults('experimental', {
  llm_attention_hint: flag('ui.ac7ef648aaf6', 'ui.663022510e4a'),
  llm_attention_tier: choice('ui.a7bbbd0040bd', 'ui.8d403a982baa', MODEL_TIERS),
  autopilot: flag('ui.1e7270a85fc5', 'ui.3ceb90fba294'),
  autopilot_level: {
    type: 'integer',
    title: t('autopilot.level.title'),
    description: t('autopilot.level.desc'),
    enum: [0, 1, 2, 3],
    enumLabels: labels({
      0: 'autopilot.level.off',
      1: 'autopilot.level.cautious',
      2: 'autopilot.level.balanced',
      3: 'autopilot.level.max',
    }),
  },
  autopilot_allow_auto_deny: flag('autopilot.allowAutoDeny.title', 'autopilot.allowAutoDeny.desc'),
  autopilot_require_os_sandbox: flag('autopilot.requireOsSandbox.title', 'autopilot.requireOsSandbox.desc'),
  autopilot_tier: choice('ui.59a4a5ec668f', 'ui.ab579c96e8fb', MODEL_TIERS),
  autopilot_max_answers: range('ui.02aab4e94e12', 'ui.481ff44458c9', [0, 10, 1]),
  autopilot_check_interval_seconds: range('ui.a7c1e04b92d3', 'ui.5d3f8b1c6e20', [0, 3600, 5]),
  xeb: flag('xeb.enable.title', 'xeb.enable.desc'),
});
