// What the mascot's drawings are made of. All measures are units of a square of 128; a shape without a stroke of its
// own takes the picture's ink outline, which is heavier in a small picture.

export const COLORS = {
  ink: '#24292e',
  white: '#fff',
  mist: '#aab4be',
  blue: '#38a8e8',
  water: '#a5dcfa',
  gold: '#fbbf24',
  amber: '#f59e0b',
  red: '#e5484d',
  pink: '#fb9aa8',
  green: '#4ade80',
  violet: '#a78bfa',
};

/** A drawing whose named parts begin with the picture's scope. */
export type Drawing = (scope: string) => string;

export const part = (scope: string, name: string, content: string) =>
  `<g class="${scope}-${name}">${content}</g>`;

export const outlined = (path: string, fill = 'none') => `<path d="${path}" fill="${fill}"/>`;

export const filled = (path: string, fill: string) => `<path d="${path}" fill="${fill}" stroke="none"/>`;

export const line = (path: string, color: string, width = 3.5) =>
  `<path d="${path}" style="stroke:${color}" stroke-width="${width}"/>`;

export const oval = (x: number, y: number, rx: number, ry = rx) =>
  `M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0Z`;

export const dot = (x: number, y: number, radius: number, fill: string) => filled(oval(x, y, radius), fill);

/** Four points, with hollow flanks. */
export const star = (x: number, y: number, radius: number) =>
  `<path d="M${x} ${y - radius}Q${x} ${y} ${x + radius} ${y}Q${x} ${y} ${x} ${y + radius}Q${x} ${y} ${x - radius} ${y}Q${x} ${y} ${x} ${y - radius}Z" fill="${COLORS.gold}" stroke="${COLORS.amber}" stroke-width="2"/>`;
