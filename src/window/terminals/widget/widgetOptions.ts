import type { ITerminalOptions } from '@xterm/xterm';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { resolveTerminalTheme } from '../../../shared/settings/terminalThemes';

type Rule = (value: JsonValue) => ITerminalOptions | false;

/** What each setting does to the terminal. A value that cannot be used changes nothing. */
const RULES: Record<string, Rule> = {
  theme: (value) => ({ theme: resolveTerminalTheme(value).palette }),
  minimum_contrast_ratio: (value) => ({ minimumContrastRatio: resolveMinimumContrastRatio(value) }),
  font_family: (value) => typeof value === 'string' && value.trim() !== '' && { fontFamily: value },
  font_size: (value) => isAtLeast(value, 10) && { fontSize: value },
  line_height: (value) => isAtLeast(value, 1) && { lineHeight: value },
  cursor_style: (value) => isCursorStyle(value) && { cursorStyle: value },
  cursor_blink: (value) => typeof value === 'boolean' && { cursorBlink: value },
  scrollback: (value) => isAtLeast(value, 100) && { scrollback: Math.round(value) },
  mac_option_is_meta: (value) => typeof value === 'boolean' && { macOptionIsMeta: value },
};

/** The options that a `terminal` section of the settings, or a part of one, sets. */
export function optionsOfSettings(settings: JsonObject): ITerminalOptions {
  const options: ITerminalOptions = {};
  for (const [name, rule] of Object.entries(RULES)) {
    const value = settings[name];
    if (value !== undefined && value !== null) Object.assign(options, rule(value));
  }
  return options;
}

export const FIRST_OPTIONS: ITerminalOptions = {
  cursorWidth: 2,
  fontWeight: 400,
  fontWeightBold: 600,
  allowProposedApi: true,
  // The page has no room to spare for a wide bar; the text keeps clear of it.
  overviewRuler: { width: 8 },
};

const DEFAULT_TERMINAL_MINIMUM_CONTRAST_RATIO = DEFAULT_SETTINGS_JSON.terminal.minimum_contrast_ratio;

function resolveMinimumContrastRatio(value: JsonValue): number {
  return isAtLeast(value, 1) ? Math.min(value, 21) : DEFAULT_TERMINAL_MINIMUM_CONTRAST_RATIO;
}

function isAtLeast(value: JsonValue, least: number): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= least;
}

function isCursorStyle(value: JsonValue): value is 'block' | 'bar' | 'underline' {
  return value === 'block' || value === 'bar' || value === 'underline';
}
