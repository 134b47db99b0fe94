/**
 * Defines the terminal's colour themes and turns a stored setting into one of them. The list of
 * ids is the root: the id type derives from it, the preset table must have an entry for each id,
 * and two lookup maps are built from the table when the module loads. resolveTerminalTheme tries
 * the exact map, then the lower-case one, then falls back to the default theme. It reads constants
 * declared further down, so it can be called only once the module has finished loading.
 */
export const TERMINAL_THEME_IDS = [
  'Ayu Light',
  'One Light',
  'Solarized Light',
  'Ayu Dark',
  'Ayu Mirage',
  'One Dark',
  'Tokyo Night',
  'Catppuccin Mocha',
] as const;

/**
 * The union of the names above, which works because "as const" keeps them as literals. A name
 * added to the list is a compile error in the preset table until it has a palette there.
 */
export type TerminalThemeId = (typeof TERMINAL_THEME_IDS)[number];

/**
 * Also the answer for a setting that names no known theme, so its preset must stay in the table.
 */
export const DEFAULT_TERMINAL_THEME_ID: TerminalThemeId = 'Ayu Light';

/** Colours as the terminal widget takes them. */
export interface TerminalPalette {
  /**
   * Equal to cursorAccent in each preset; change the two together to keep that.
   */
  background: string;
  foreground: string;
  cursor: string;
  /**
   * Colour of the character under a block cursor, which has to stand out against the cursor
   * colour.
   */
  cursorAccent: string;
  /**
   * The one colour given as rgba: its alpha, from 0.18 to 0.25 in these presets, lets what lies
   * beneath show through.
   */
  selectionBackground: string;
  /**
   * From here to white are the ANSI colours 0 to 7, which programs choose by number. In One Dark
   * this one equals the background, so black text on the default background cannot be seen.
   */
  black: string;
  red: string;
  green: string;
  yellow: string;
  blue: string;
  magenta: string;
  cyan: string;
  white: string;
  /**
   * From here to brightWhite are the ANSI colours 8 to 15. Bright does not always mean lighter:
   * One Light's bright red to bright cyan are darker than the normal ones, and Catppuccin Mocha
   * repeats the normal ones.
   */
  brightBlack: string;
  brightRed: string;
  brightGreen: string;
  brightYellow: string;
  brightBlue: string;
  brightMagenta: string;
  brightCyan: string;
  brightWhite: string;
}

export interface TerminalThemePreset {
  /**
   * Must match the key of its entry in the preset table. The type does not enforce this, and the
   * lookup maps go by this field, not by the key.
   */
  id: TerminalThemeId;
  /**
   * The same text as the id in each preset here.
   */
  label: string;
  appearance: 'light' | 'dark';
  palette: TerminalPalette;
}

/** The theme that a `terminal.theme` setting names; letter case and blanks around the name do not matter. */
export function resolveTerminalTheme(value: unknown): TerminalThemePreset {
  // The type check keeps trim from being called on a number, null or whatever else the settings
  // may hold.
  const name = typeof value === 'string' ? value.trim() : '';
  // " tokyo night " is trimmed, misses the exact map and is found in the lower-case one as Tokyo
  // Night. An unknown name such as "Dracula" misses both and gives Ayu Light, so the caller gets a
  // preset in each case.
  return (
    EXACT_THEME_MAP.get(name) ??
    NORMALIZED_THEME_MAP.get(name.toLowerCase()) ??
    TERMINAL_THEME_PRESETS[DEFAULT_TERMINAL_THEME_ID]
  );
}

/**
 * Must stand above PRESETS and the maps, which read it while the module loads.
 */
export const TERMINAL_THEME_PRESETS: Readonly<Record<TerminalThemeId, TerminalThemePreset>> = {
  'Ayu Light': {
    id: 'Ayu Light',
    label: 'Ayu Light',
    appearance: 'light',
    palette: {
      background: '#fbfbfb',
      foreground: '#24292e',
      cursor: '#1f7fc4',
      cursorAccent: '#fbfbfb',
      selectionBackground: 'rgba(31, 127, 196, 0.20)',
      black: '#24292e',
      red: '#c93030',
      green: '#397d18',
      yellow: '#b8560a',
      blue: '#1f7fc4',
      magenta: '#7a42b8',
      cyan: '#158078',
      white: '#eef0f2',
      brightBlack: '#636c76',
      brightRed: '#d93838',
      brightGreen: '#448f1d',
      brightYellow: '#cf6511',
      brightBlue: '#258ad4',
      brightMagenta: '#8c52cc',
      brightCyan: '#1b948b',
      brightWhite: '#ffffff',
    },
  },
  'One Light': {
    id: 'One Light',
    label: 'One Light',
    appearance: 'light',
    palette: {
      background: '#fafafa',
      foreground: '#383a42',
      cursor: '#526fff',
      cursorAccent: '#fafafa',
      selectionBackground: 'rgba(82, 111, 255, 0.18)',
      black: '#383a42',
      red: '#e45649',
      green: '#50a14f',
      yellow: '#c18401',
      blue: '#4078f2',
      magenta: '#a626a4',
      cyan: '#0184bc',
      white: '#e5e5e6',
      brightBlack: '#696c77',
      brightRed: '#ca1243',
      brightGreen: '#408c3f',
      brightYellow: '#986801',
      brightBlue: '#2e64d9',
      brightMagenta: '#8a1f88',
      brightCyan: '#016f9e',
      brightWhite: '#ffffff',
    },
  },
  'Solarized Light': {
    id: 'Solarized Light',
    label: 'Solarized Light',
    appearance: 'light',
    palette: {
      background: '#fdf6e3',
      foreground: '#586e75',
      cursor: '#268bd2',
      cursorAccent: '#fdf6e3',
      selectionBackground: 'rgba(38, 139, 210, 0.20)',
      black: '#073642',
      red: '#dc322f',
      green: '#859900',
      yellow: '#b58900',
      blue: '#268bd2',
      magenta: '#d33682',
      cyan: '#2aa198',
      white: '#eee8d5',
      brightBlack: '#657b83',
      brightRed: '#cb4b16',
      brightGreen: '#586e75',
      brightYellow: '#839496',
      brightBlue: '#268bd2',
      brightMagenta: '#6c71c4',
      brightCyan: '#2aa198',
      brightWhite: '#fdf6e3',
    },
  },
  'Ayu Dark': {
    id: 'Ayu Dark',
    label: 'Ayu Dark',
    appearance: 'dark',
    palette: {
      background: '#0b0e14',
      foreground: '#bfbdb6',
      cursor: '#e6b450',
      cursorAccent: '#0b0e14',
      selectionBackground: 'rgba(64, 159, 255, 0.24)',
      black: '#11151c',
      red: '#ea6c73',
      green: '#7fd962',
      yellow: '#f9af4f',
      blue: '#53bdfa',
      magenta: '#cda1fa',
      cyan: '#90e1c6',
      white: '#c7c7c7',
      brightBlack: '#686868',
      brightRed: '#f07178',
      brightGreen: '#aad94c',
      brightYellow: '#ffb454',
      brightBlue: '#59c2ff',
      brightMagenta: '#d2a6ff',
      brightCyan: '#95e6cb',
      brightWhite: '#ffffff',
    },
  },
  'Ayu Mirage': {
    id: 'Ayu Mirage',
    label: 'Ayu Mirage',
    appearance: 'dark',
    palette: {
      background: '#1f2430',
      foreground: '#cccac2',
      cursor: '#ffcc66',
      cursorAccent: '#1f2430',
      selectionBackground: 'rgba(115, 208, 255, 0.22)',
      black: '#191e2a',
      red: '#ed8274',
      green: '#a6cc70',
      yellow: '#fad07b',
      blue: '#6dcbfa',
      magenta: '#cfbafa',
      cyan: '#90e1c6',
      white: '#c7c7c7',
      brightBlack: '#686868',
      brightRed: '#f28779',
      brightGreen: '#bae67e',
      brightYellow: '#ffd580',
      brightBlue: '#73d0ff',
      brightMagenta: '#d4bfff',
      brightCyan: '#95e6cb',
      brightWhite: '#ffffff',
    },
  },
  'One Dark': {
    id: 'One Dark',
    label: 'One Dark',
    appearance: 'dark',
    palette: {
      background: '#282c34',
      foreground: '#abb2bf',
      cursor: '#528bff',
      cursorAccent: '#282c34',
      selectionBackground: 'rgba(82, 139, 255, 0.25)',
      black: '#282c34',
      red: '#e06c75',
      green: '#98c379',
      yellow: '#e5c07b',
      blue: '#61afef',
      magenta: '#c678dd',
      cyan: '#56b6c2',
      white: '#abb2bf',
      brightBlack: '#5c6370',
      brightRed: '#e88388',
      brightGreen: '#a8cc8c',
      brightYellow: '#ebcb8b',
      brightBlue: '#71bef2',
      brightMagenta: '#d291e4',
      brightCyan: '#66c2cd',
      brightWhite: '#ffffff',
    },
  },
  'Tokyo Night': {
    id: 'Tokyo Night',
    label: 'Tokyo Night',
    appearance: 'dark',
    palette: {
      background: '#1a1b26',
      foreground: '#c0caf5',
      cursor: '#c0caf5',
      cursorAccent: '#1a1b26',
      selectionBackground: 'rgba(122, 162, 247, 0.25)',
      black: '#15161e',
      red: '#f7768e',
      green: '#9ece6a',
      yellow: '#e0af68',
      blue: '#7aa2f7',
      magenta: '#bb9af7',
      cyan: '#7dcfff',
      white: '#a9b1d6',
      brightBlack: '#565f89',
      brightRed: '#ff899d',
      brightGreen: '#9fe044',
      brightYellow: '#faba4a',
      brightBlue: '#8db0ff',
      brightMagenta: '#c7a9ff',
      brightCyan: '#a4daff',
      brightWhite: '#c0caf5',
    },
  },
  'Catppuccin Mocha': {
    id: 'Catppuccin Mocha',
    label: 'Catppuccin Mocha',
    appearance: 'dark',
    palette: {
      background: '#1e1e2e',
      foreground: '#cdd6f4',
      cursor: '#f5e0dc',
      cursorAccent: '#1e1e2e',
      selectionBackground: 'rgba(137, 180, 250, 0.25)',
      black: '#45475a',
      red: '#f38ba8',
      green: '#a6e3a1',
      yellow: '#f9e2af',
      blue: '#89b4fa',
      magenta: '#f5c2e7',
      cyan: '#94e2d5',
      white: '#bac2de',
      brightBlack: '#585b70',
      brightRed: '#f38ba8',
      brightGreen: '#a6e3a1',
      brightYellow: '#f9e2af',
      brightBlue: '#89b4fa',
      brightMagenta: '#f5c2e7',
      brightCyan: '#94e2d5',
      brightWhite: '#a6adc8',
    },
  },
};

/**
 * The presets in the order of the id list, whatever the order of the table.
 */
const PRESETS = TERMINAL_THEME_IDS.map((id) => TERMINAL_THEME_PRESETS[id]);

/**
 * Keyed by plain string rather than by theme id, so that any text from the settings can be looked
 * up without a cast.
 */
export const EXACT_THEME_MAP: ReadonlyMap<string, TerminalThemePreset> = new Map(
  PRESETS.map((preset) => [preset.id, preset]),
);
/**
 * Holds the same preset objects under keys such as "ayu light"; a lookup must lower-case its text
 * first. Two ids that differ only in letter case would collide here, and the later one would win.
 */
export const NORMALIZED_THEME_MAP: ReadonlyMap<string, TerminalThemePreset> = new Map(
  PRESETS.map((preset) => [preset.id.toLowerCase(), preset]),
);
