/*
 * Describes the settings sections that are made of simple fields. Each exported constant passes a
 * section name and a map of fields to withDefaults; helpers build choices, switches, text lines,
 * lists and ranges, and one field is written out in full. The fields state no default of their
 * own. Titles and descriptions go through say or t, and everything is built once, when the module
 * loads. Member names are the names used in the settings file, so renaming one means that a value
 * a user wrote is no longer found under the new name.
 */
import { MODEL_TIERS } from '../../agents/modelTiers';
import { say, t } from '../../language';
import { REFERENCE_BOARD_PROFILE } from '../../projects/defaults';
import { DEFAULT_MDNS_HOST } from '../defaults';
import { ALL_STATUS_BAR_ITEMS, ALL_TERMINAL_CARD_ITEMS } from '../optionalItems';
import { TERMINAL_THEME_IDS } from '../terminalThemes';
import { choice, flag, labelledChoice, line, list, range, withDefaults } from './property';

/**
 * Lets both item lists be reduced to their ids, which are what the settings hold; labels and hints
 * stay with the items.
 */
const idOf = (item: { id: string }) => item.id;

/**
 * In a labelled choice the member names are the values and the texts are what they are called, so
 * 'split-2' may be reworded on the right but not on the left without affecting written settings.
 * The lower bound of 12 for ui_font_size is repeated in its description, and the two have to
 * change together. The same goes for port 8772, which is plain text here. The options of the two
 * item lists follow optionalItems, so an item added there is offered here as well.
 */
export const WORKBENCH = withDefaults('workbench', {
  json_editor: labelledChoice(t('editor.preference'), t('editor.preferenceHint'), {
    internal: t('editor.internal'),
    system: t('editor.system'),
    custom: t('editor.custom'),
  }),
  external_editor: line(t('editor.application'), t('editor.applicationHint'), {
    format: 'editor-path',
    placeholder: 'vav',
  }),
  theme: choice(
    say('Workbench Theme'),
    say('Color theme for the 4-zone workbench shell and terminal canvas (D015 daylight-first baseline).'),
    ['Ayu Light', 'One Light', 'Solarized Light'],
  ),
  default_view: labelledChoice(
    say('Default Startup View'),
    say('Primary stage view opened when launching Pelm.'),
    {
      'coding-area': say('Coding Workspace (Multi-Agent Terminals)'),
      'board-doctor': say('Hardware Doctor (phyBOARD-AM64x)'),
      'projects-hub': say('Project Hub (projects.hub)'),
    },
  ),
  default_layout: labelledChoice(
    say('Default Terminal Split Layout'),
    say('Multi-pane terminal arrangement used when opening a project workspace.'),
    {
      tabs: say('Single Tab (1 Pane)'),
      'split-2': say('2-Pane Vertical Split'),
      'split-3': say('3-Pane Vertical Split'),
      'grid-4': say('2×2 4-Agent Grid'),
    },
  ),
  ui_font_size: range(
    say('UI Base Font Size'),
    say('Base font size in pixels for workbench chrome, sidebars, and cards (minimum 12px per D015).'),
    [12, 16, 0.5],
    { unit: 'px' },
  ),
  show_debug_panel: flag(
    say('Open Debug Panel on Startup'),
    say('Show the bottom XDS110 JTAG / GDB debug dock panel by default.'),
  ),
  show_output_panel: flag(
    say('Open Output Panel on Startup'),
    say('Show the bottom Cross-Build & UART0 serial console dock panel by default.'),
  ),
  show_deploy_panel: flag(
    say('Open Deploy Panel on Startup'),
    say('Show the bottom SHA-256 atomic target deployer dock panel by default.'),
  ),
  auto_start_backend: flag(
    say('Auto-Start Hardware Doctor Backend'),
    say('Launch the hardware backend service in serve mode on port 8772 when the desktop workbench starts.'),
  ),
  status_bar_items: list(
    say('Visible Status Bar Items'),
    say(
      'Select which interactive telemetry and panel controls appear in the bottom status bar. You can also right-click the status bar or use its Sliders icon.',
    ),
    ALL_STATUS_BAR_ITEMS.map(idOf),
  ),
  terminal_card_items: list(
    t('terminalCard.schemaTitle'),
    t('terminalCard.schemaDescription'),
    ALL_TERMINAL_CARD_ITEMS.map(idOf),
  ),
});

/**
 * The theme options come from TERMINAL_THEME_IDS, so this section needs no change for a new theme.
 * Font size, line height and contrast accept fractions, while scrollback is marked as an integer
 * because it counts lines, from 1000 to 100000. For the contrast ratio the bounds have a meaning
 * of their own: at 1 nothing is adjusted, and 21, black on white, is the highest ratio there is.
 * The clipboard and right-click switches are limited to Windows and Linux by their descriptions;
 * the fields themselves carry no such condition.
 */
export const TERMINAL = withDefaults('terminal', {
  theme: choice(
    say('Terminal Theme'),
    say(
      'Color palette applied live to all terminal panes and to their answers to OSC 10/11 color queries. The workbench itself stays Ayu Light.',
    ),
    TERMINAL_THEME_IDS,
  ),
  minimum_contrast_ratio: range(
    say('Minimum Contrast Ratio'),
    say(
      'Minimum foreground-to-background contrast ratio enforced by the terminal. 1 disables the adjustment, 4.5 meets WCAG AA, 21 is the maximum.',
    ),
    [1, 21, 0.5],
  ),
  font_family: line(
    say('Terminal Font Family'),
    say('Monospace font stack applied to all PTY terminal panes.'),
    { placeholder: say('"Lilex", "Vav Mono", "SF Mono", Menlo, monospace') },
  ),
  font_size: range(
    say('Terminal Font Size'),
    say('Font size in pixels for terminal buffers (live-updates open terminals).'),
    [10, 24, 0.5],
    { unit: 'px' },
  ),
  line_height: range(
    say('Terminal Line Height'),
    say('Relative line height multiplier for terminal rows.'),
    [1, 2, 0.02],
  ),
  cursor_style: labelledChoice(say('Cursor Style'), say('Visual shape of the terminal cursor.'), {
    block: say('Block (█)'),
    bar: say('Vertical Bar (▏)'),
    underline: say('Underline (▁)'),
  }),
  cursor_blink: flag(say('Cursor Blink'), say('Whether the terminal cursor blinks when focused.')),
  scrollback: range(
    say('Scrollback Buffer Lines'),
    say('Maximum number of scrollback lines retained per terminal pane.'),
    [1000, 100000, 1000],
    {
      type: 'integer',
      unit: 'lines',
    },
  ),
  mac_option_is_meta: flag(
    say('Treat macOS Option Key as Meta'),
    say('Send ESC/Meta sequences when pressing Option+Key in terminal TUIs.'),
  ),
  shift_enter_newline: flag(
    say('Shift+Enter Inserts New Line'),
    say(
      'Send Alt+Enter for Shift+Enter so coding agents add a new line instead of sending the message, on every OS. Pi panes get Ctrl+J instead, because Pi sends the message on Alt+Enter. Pi started by hand inside a shell pane is not recognised: press Ctrl+J there. Turn off to send a plain Enter, the terminal default.',
    ),
  ),
  windows_clipboard_shortcuts: flag(
    say('Windows-Style Copy & Paste Shortcuts'),
    say(
      'Windows and Linux only. Ctrl+V and Ctrl+Shift+V paste (Ctrl+V passes image-only clipboards to the agent), Ctrl+C copies when text is selected and interrupts otherwise, Ctrl+Shift+C copies. Turn off to send Ctrl+C and Ctrl+V as raw control keys.',
    ),
  ),
  right_click_copy_paste: flag(
    say('Right-Click Copies or Pastes'),
    say(
      'Windows and Linux only. Right-click copies the selection, or pastes when nothing is selected (Windows Terminal convention).',
    ),
  ),
});

/**
 * Three separate switches: no field here depends on another, so turning notify_on_error off leaves
 * the values of the sound and desktop switches untouched. What they mean in combination is up to
 * the code that reads them.
 */
export const NOTIFICATIONS = withDefaults('notifications', {
  sound_enabled: flag(
    say('Enable Audio Chime Alerts'),
    say('Play a chime when a terminal or agent encounters an error.'),
  ),
  desktop_enabled: flag(
    say('Enable OS Desktop Notifications'),
    say('Show native macOS/Windows system notifications for error alerts when the window is not focused.'),
  ),
  notify_on_error: flag(t('ui.notify_on_error_title'), t('ui.notify_on_error_desc')),
});

/**
 * Shared by both tier choices of the agent section, which therefore offer the same values under
 * the same wording. The names on the left are the stored values. This object is spelled out
 * separately from MODEL_TIERS, so a tier added there would appear in the experimental choices but
 * not in these two. It has to stand above AGENT, which reads it while the module loads.
 */
const TIER_LABELS = {
  high: say('HIGH — Architecture & Hardware Root-Cause Analysis'),
  medium: say('MEDIUM — Everyday Embedded Coding & Verification'),
  low: say('LOW — Fast Log Inspection & Summarization'),
};

/**
 * The label for pi passes an empty object because the third argument of say can be given only
 * after the second, where other calls put their placeholder values. The board creator has a tier
 * setting of its own, so changing default_tier does not change it. The value 'shell' stands among
 * the agents although it starts none, so code that reads default_agent must expect it.
 */
export const AGENT = withDefaults('agent', {
  default_agent: labelledChoice(
    say('Default Coding Agent'),
    say('Primary coding agent used when spawning a new agent terminal from the Project Hub.'),
    {
      pi: say('Pi Agent (pi-core)', {}, 'ui.80bb58b7b6ab'),
      agy: say('AGY CLI (Antigravity Agent)'),
      claude: say('Claude Code (Anthropic CLI)'),
      codex: say('Codex CLI (OpenAI CLI)'),
      shell: say('System Shell (zsh / bash)'),
    },
  ),
  default_tier: labelledChoice(
    say('Active Default Model Tier'),
    say(
      'Which model tier profile (high / medium / low) is injected into new Pi Agent and PTY sessions by default.',
    ),
    TIER_LABELS,
  ),
  auto_start_on_spawn: flag(
    say('Auto-Start Agent CLI on Pane Creation'),
    say('Automatically run the agent CLI command (pi, agy, claude, codex) when creating a new session pane.'),
  ),
  continue_session_on_restart: flag(
    say('Pass --continue on Agent Restart'),
    say('Resume the most recent conversation context by default when restarting Pi Agent or Claude Code.'),
  ),
  board_creator_ai_enabled: flag(t('board.ai.settingsEnabledTitle'), t('board.ai.settingsEnabledDesc')),
  board_creator_ai_tier: labelledChoice(
    t('board.ai.settingsTierTitle'),
    t('board.ai.settingsTierDesc'),
    TIER_LABELS,
  ),
});

/**
 * A placeholder is a hint shown for the field and is no default. Those for the profile and the
 * host come from shared constants and follow them, whereas 'root' is written here. The values of
 * silicon_guard are exact identifiers, with the readable wording in the label. The polling
 * interval is in milliseconds, so its bounds of 1000 and 15000 mean one to fifteen seconds. The
 * interfaces are listed here by id and have no labels, unlike the options of the labelled choices.
 */
export const HARDWARE = withDefaults('hardware', {
  target_profile: line(
    say('Target Hardware Profile ID'),
    say('Canonical target profile identifier injected as $IPC_TARGET_PROFILE.'),
    {
      placeholder: REFERENCE_BOARD_PROFILE,
    },
  ),
  ssh_host: line(
    say('Target SSH Host / mDNS'),
    say('Hostname or IP address for Ethernet SSH deployment and telemetry ($IPC_TARGET_HOST).'),
    { placeholder: DEFAULT_MDNS_HOST },
  ),
  ssh_user: line(say('Target SSH User'), say('SSH login user on the target Linux board.'), {
    placeholder: 'root',
  }),
  silicon_guard: labelledChoice(
    say('Anti-Brick Silicon Guard (BOOT_COMPAT_ID)'),
    say(
      'Enforce silicon variant compatibility before bootloader/kernel operations (D012: PCM-072.A1 is SR1.0 GP).',
    ),
    {
      'AM6442-SR1.0-GP': say('TI AM6442 SR1.0 GP (JTAG 0x0bb3802f, phyboard-am64x-alpha)'),
      'AM6442-HS-FS': say('TI AM6442 HS-FS (High Security Field Securable, am64xx-2)'),
    },
  ),
  poll_interval_ms: range(
    say('Live Hardware Polling Interval'),
    say('Polling interval in milliseconds for USB X20/X21 and Ethernet SSH status detection.'),
    [1000, 15000, 500],
    {
      type: 'integer',
      unit: 'ms',
    },
  ),
  default_peripherals: list(
    say('Board Profile Public Interfaces'),
    say('Common industrial IPC public interfaces resolved from the active Board Profile (ipc-profile.json).'),
    [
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
    ],
  ),
});

/**
 * Rust and Zig spell the same target differently: 'aarch64-unknown-linux-musl' for one is
 * 'aarch64-linux-musl' for the other, so a value cannot be copied between the two settings. The
 * suffix in gnu.2.30 tells Zig which glibc version to link against; a binary that needs a newer
 * one than the board has would not start. Linux refuses to write to a program that is running,
 * with ETXTBSY, but lets a new file be moved over its name, which is what the staging switch
 * relies on.
 */
export const TOOLCHAINS = withDefaults('toolchains', {
  rust_target: choice(
    say('Rust Target Triple ($IPC_TARGET_TRIPLE)'),
    say(
      'Default Rust cross-compilation target triple (musl recommended for static self-contained binaries).',
    ),
    ['aarch64-unknown-linux-musl', 'aarch64-unknown-linux-gnu'],
  ),
  c_zig_target: choice(
    say('C/C++ Zig Target Triple'),
    say('Target passed to zig cc / zig c++ (must be musl or gnu.2.30 to match Arago 2021.09 glibc 2.30).'),
    ['aarch64-linux-musl', 'aarch64-linux-gnu.2.30'],
  ),
  go_arch: choice(
    say('Go Target Architecture (GOARCH)'),
    say('GOARCH value used with GOOS=linux when building Go binaries.'),
    ['arm64', 'arm'],
  ),
  verify_sha256_on_deploy: flag(
    say('Verify SHA-256 Digest on Target Before Swap'),
    say('Compare local and remote SHA-256 hashes of the deployed binary before making it executable.'),
  ),
  atomic_staging_swap: flag(
    say('Use Atomic .staging Upload & mv Swap'),
    say('Upload binaries to <binary>.staging first and atomically move into place to avoid ETXTBSY.'),
  ),
});

/**
 * The level is written out in full because its values are the numbers 0 to 3, while member names
 * given to a labelled choice are text. It and the autopilot switch are two separate settings;
 * nothing in this schema keeps them in step. Both autopilot ranges start at 0 on purpose: for
 * answers it turns answering off but keeps permission review, and for the interval it stops the
 * periodic check, whose upper bound of 3600 seconds is one hour. Both tier choices take their
 * options from MODEL_TIERS.
 */
export const EXPERIMENTAL = withDefaults('experimental', {
  llm_attention_hint: flag(
    say('LLM Fallback: Flag Unrecognised Dialogs'),
    say(
      'When an agent terminal goes quiet on something that looks like a dialog the built-in rules do not recognise, send the visible bottom rows of that terminal (up to 28 rows / 2400 characters) to the model tier below and mark the session "Needs attention" if it is blocked. The model never answers the dialog. Off by default because terminal text leaves this machine.',
    ),
  ),
  llm_attention_tier: choice(
    say('LLM Fallback Model Tier'),
    say('Model tier profile (high / medium / low) used for the fallback check.'),
    MODEL_TIERS,
  ),
  autopilot: flag(
    say('Autopilot: Approve and Answer for Me'),
    say(
      'Lets Pelm review agent permission prompts and end-of-turn questions using the application provider, credentials, and model configured for the selected Autopilot Model Tier. Requires a configured provider and working model. Synchronized with Critical Decision Level (0 = Off, 1–3 = Active). Off by default. Goals that are running go on until you stop them in the Autopilot dialog.',
    ),
  ),
  autopilot_level: {
    type: 'integer',
    title: t('autopilot.level.title'),
    description: t('autopilot.level.desc'),
    enum: [0, 1, 2, 3],
    enumLabels: {
      0: t('autopilot.level.off'),
      1: t('autopilot.level.cautious'),
      2: t('autopilot.level.balanced'),
      3: t('autopilot.level.max'),
    },
  },
  autopilot_allow_auto_deny: flag(t('autopilot.allowAutoDeny.title'), t('autopilot.allowAutoDeny.desc')),
  autopilot_require_os_sandbox: flag(
    t('autopilot.requireOsSandbox.title'),
    t('autopilot.requireOsSandbox.desc'),
  ),
  autopilot_tier: choice(
    say('Autopilot Model Tier'),
    say(
      'Uses the provider and model configured for this tier under Model Tiers. Autopilot always uses the application credentials.',
    ),
    MODEL_TIERS,
  ),
  autopilot_max_answers: range(
    say('Autopilot Answers in a Row'),
    say(
      'How many questions Autopilot may answer in one terminal before it waits for you. Typing in that terminal resets the count. 0 turns answering off and keeps permission review.',
    ),
    [0, 10, 1],
  ),
  autopilot_check_interval_seconds: range(
    say('Autopilot Check Interval (seconds)'),
    say(
      'How often Autopilot looks through every terminal for a permission request or question that is still pending and was never reviewed, for example one that appeared before Autopilot was switched on or whose review failed. Requests already left to you are not reviewed again. 0 turns the periodic check off.',
    ),
    [0, 3600, 5],
  ),
  xeb: flag(t('xeb.enable.title'), t('xeb.enable.desc')),
});
