/**
 * Defines the icon's variants with their colours and badges, and maps loose input onto them: a
 * name to a variant and a pixel size to a level of detail. Both mappings end in a default, so
 * drawing code can index its tables without checks.
 */
export type AppIconVariant = 'base' | 'arm' | 'desktop' | 'board-creator' | 'server';
export type BadgeStyle = 'led' | 'chip' | 'window' | 'pcb' | 'server';

export interface IconPalette {
  bg0: string;
  bg1: string;
  /**
   * Opacity, from 0 to 1, of the white line just inside the tile's edge.
   */
  bevelOpacity: number;
  led0: string;
  led1: string;
  badgeStyle: BadgeStyle;
}

export const PALETTES: Record<AppIconVariant, IconPalette> = {
  base: {
    bg0: '#2aa8e2',
    bg1: '#145f98',
    bevelOpacity: 0.22,
    led0: '#8cf0ff',
    led1: '#1fb6ff',
    badgeStyle: 'led',
  },
  arm: {
    bg0: '#ec7a1c',
    bg1: '#9c3b06',
    bevelOpacity: 0.24,
    led0: '#ffe596',
    led1: '#ffae2b',
    badgeStyle: 'chip',
  },
  desktop: {
    bg0: '#228be6',
    bg1: '#0e4775',
    bevelOpacity: 0.24,
    led0: '#98f2ff',
    led1: '#2ec7e6',
    badgeStyle: 'window',
  },
  'board-creator': {
    bg0: '#2b8a3e',
    bg1: '#134e27',
    bevelOpacity: 0.24,
    led0: '#ffec8b',
    led1: '#eab308',
    badgeStyle: 'pcb',
  },
  server: {
    bg0: '#6741d9',
    bg1: '#2c1a6e',
    bevelOpacity: 0.24,
    led0: '#8ffae0',
    led1: '#20c997',
    badgeStyle: 'server',
  },
};

/** The variant that a persona or a product glyph names. */
export function resolveCanonicalVariant(name: string | undefined): AppIconVariant {
  // The prefix is required: "pelm-server" gives "server", while a bare "server", an unknown name
  // or undefined matches nothing and ends as "base".
  const [, line] = /^(?:kest|pelm)-(arm|desktop|board-creator|server)$/.exec(name ?? '') ?? [];
  return isVariant(line) ? line : 'base';
}

const isVariant = (line: string | undefined): line is AppIconVariant =>
  line !== undefined && Object.hasOwn(PALETTES, line);

/** Which of three drawings a size is made for. */
export type AppIconOpticalTier = '16' | '32' | 'full';

/**
 * Both limits are inclusive: 20 gives '16', 21 to 36 give '32', and 37 gives 'full'.
 */
export function resolvePelmAppOpticalTier(size: number): AppIconOpticalTier {
  if (size <= 20) return '16';
  return size <= 36 ? '32' : 'full';
}
