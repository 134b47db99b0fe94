/**
 * Gives each colour key its set of four colours, and looks a set up by key.
 */
export interface AutopilotColorSpec {
  key: string;
  accent: string;
  tint: string;
  border: string;
  text: string;
}

/** The colours that tell goal runs apart; every run carries one key. */
export const AUTOPILOT_COLOR_PALETTE = [
  { key: 'indigo', accent: '#4b5cc4', tint: '#eef0fc', border: '#c5ccf0', text: '#37449c' },
  { key: 'teal', accent: '#0f766e', tint: '#e9f6f5', border: '#b2deda', text: '#0d5e57' },
  { key: 'plum', accent: '#7c3aed', tint: '#f3eeff', border: '#d4c2fa', text: '#5e27bc' },
  { key: 'cobalt', accent: '#1d6fa5', tint: '#ebf4fb', border: '#bad7ec', text: '#165580' },
  { key: 'bronze', accent: '#8c5a2b', tint: '#f7f1ea', border: '#dec7b0', text: '#6e4520' },
  { key: 'slate', accent: '#475569', tint: '#eef1f4', border: '#cbd5e1', text: '#334155' },
] as const satisfies AutopilotColorSpec[];

/**
 * Never fails: "teal" gives the second set, while a key that the palette lacks, such as "red" or
 * empty text, gives the first, indigo. Reordering the palette therefore changes the fallback.
 */
export function getAutopilotColorSpec(key: string): AutopilotColorSpec {
  return AUTOPILOT_COLOR_PALETTE.find((color) => color.key === key) ?? AUTOPILOT_COLOR_PALETTE[0];
}
