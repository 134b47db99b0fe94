/*
 * Draws what surrounds the figure: stars, letters, clouds and status signs, looked up by variant
 * and returned as SVG text. A group's name ties it to the motion of the same name for that
 * variant, so both have to be renamed together. Shapes within one group move as one, while
 * numbered groups can each start at another moment.
 */
import { COLORS, type Drawing, dot, line, part, star } from './shapes';
import type { MascotVariantId } from './variants';

/** The props, which lie over the figure. */
export const buildExtrasMarkup = (id: MascotVariantId, scope: string) => EXTRAS[id](scope);

/**
 * These three can be set from the page's styles through the custom properties; the value after the
 * comma applies when a property is not set.
 */
const CUE_BLUE = 'var(--pelm-cue-blue,#1f7fc4)';
const CUE_MUTED = 'var(--pelm-cue-muted,#636c76)';
const CUE_BACKGROUND = 'var(--pelm-cue-background,#fbfbfb)';

/** Parts whose names count from 1. */
const numbered = (scope: string, name: string, shapes: string[]) =>
  shapes.map((shape, place) => part(scope, `${name}${place + 1}`, shape)).join('');

const letter = (text: string, x: number, y: number, size: number) =>
  `<text x="${x}" y="${y}" style="font:700 ${size}px monospace" fill="${COLORS.blue}" stroke="none">${text}</text>`;

/**
 * The opacity is on the group, not on the circles, so their overlaps do not show darker.
 */
const cloud = (x: number, y: number) =>
  `<g opacity=".55">${dot(x - 9, y + 2, 6, COLORS.mist)}${dot(x, y - 1, 8, COLORS.mist)}${dot(x + 9, y + 2, 6, COLORS.mist)}</g>`;

/**
 * Rises from y 25 to 9 in two bends; `t` mirrors the first one, which makes the S shape.
 */
const wisp = (x: number) => line(`M${x} 25q-5-4 0-8t0-8`, COLORS.mist);

/**
 * Turned about its own top left corner, so x and y stay the place of that corner at every angle.
 */
const scrap = (x: number, y: number, turn: number, color: string) =>
  `<rect x="${x}" y="${y}" width="9" height="5" rx="1.5" transform="rotate(${turn} ${x} ${y})" fill="${color}" stroke="none"/>`;

const CONFETTI =
  scrap(8, 36, 35, COLORS.red) +
  scrap(24, 19, -30, COLORS.gold) +
  scrap(52, 7, 60, COLORS.blue) +
  scrap(76, 13, -20, COLORS.green) +
  scrap(104, 12, 50, COLORS.violet) +
  scrap(114, 38, -50, COLORS.amber);

const SHIELD =
  `<path d="M68 3l11 3.5v7q0 8-11 12.5-11-4.5-11-12.5v-7Z" fill="${COLORS.amber}" stroke="#b8560a" stroke-width="2"/>` +
  line('M68 8.5v6', COLORS.white) +
  dot(68, 20, 2, COLORS.white);

/**
 * The second arrow is the first turned half round about 68, 14: 58.5 + 77.5 = 2 × 68 and 12 + 16 =
 * 2 × 14. The syncing motion turns about that same point, so the sign spins without wobbling.
 */
const CIRCLING_ARROWS = line(
  'M58.5 12a9.7 9.7 0 0 1 17.5-3.5m1-5v6h-6M77.5 16a9.7 9.7 0 0 1-17.5 3.5m-1 5v-6h6',
  CUE_BLUE,
  3,
);

/**
 * From the inner arc to the outer one; the delays of the reconnecting motion follow this order, so
 * the signal spreads outwards.
 */
const SIGNAL_ARCS = ['M63 18q5-4.5 10 0', 'M58 13q10-8.5 20 0', 'M53 8q15-12 30 0'];

/**
 * The stroke is drawn twice, first 7 wide in the background colour and then 3 wide, which leaves a
 * gap of 2 on each side where it crosses the plug.
 */
const PULLED_PLUG =
  line(
    'M42 14h7M59 8v12h-4a6 6 0 0 1 0-12ZM59 11h4M59 17h4M77 8v12h4a6 6 0 0 0 0-12ZM87 14h7',
    CUE_MUTED,
    3,
  ) +
  line('M74 3l-9 22', CUE_BACKGROUND, 7) +
  line('M74 3l-9 22', CUE_MUTED, 3);

const EXTRAS: Record<MascotVariantId, Drawing> = {
  idle: () => '',
  'idle-yawn': (scope) => part(scope, 'spark', star(113, 24, 11)),
  running: (scope) => part(scope, 'speed', line('M108 42h13M112 54h13M108 100h14', COLORS.mist)),
  'running-trip': (scope) =>
    part(scope, 'puff', cloud(20, 113) + cloud(106, 113)) +
    part(scope, 'stars', star(42, 20, 7) + star(72, 20, 7)),
  // Gives dot1 to dot3, one for each of the three delays in the waiting motion. A fourth dot would
  // need a fourth delay to move.
  waiting: (scope) =>
    numbered(
      scope,
      'dot',
      [52, 68, 84].map((x) => dot(x, 17, 4.5, COLORS.amber)),
    ),
  'waiting-asleep': (scope) =>
    numbered(scope, 'z', [letter('z', 84, 30, 16), letter('Z', 96, 26, 20), letter('Z', 109, 24, 25)]),
  thinking: (scope) =>
    part(
      scope,
      'orbit',
      dot(70, 20, 3, COLORS.blue) + dot(82, 15, 4.5, COLORS.blue) + dot(98, 11, 6.5, COLORS.blue),
    ),
  'thinking-overheat': (scope) =>
    numbered(scope, 'steam', [48, 64, 80].map(wisp)) + part(scope, 'steam-puff', cloud(103, 17)),
  success: (scope) =>
    part(scope, 'sparkle', star(15, 27, 10) + star(117, 17, 8) + dot(30, 12, 3, COLORS.gold)),
  'success-flip': (scope) => part(scope, 'confetti', CONFETTI),
  fail: (scope) =>
    part(
      scope,
      'sweat',
      `<path d="M115 27q7 10 7 14a7 7 0 0 1-14 0q0-4 7-14Z" fill="${COLORS.water}" stroke="${COLORS.blue}" stroke-width="2"/>`,
    ),
  'fail-crumble': (scope) =>
    part(scope, 'crack-flash', line('M20 27l-9-9M64 10V2M111 23l9-9', COLORS.red, 4)),
  // The arrows fit under the figure because its motion holds it 12 to 20 above its usual place.
  deploying: (scope) =>
    numbered(
      scope,
      'chev',
      [117, 125].map((y) => line(`M48 ${y}l10-6 10 6`, COLORS.blue, 4)),
    ),
  'deploying-bonk': (scope) =>
    line('M8 3h112', COLORS.mist) +
    part(scope, 'bonk-stars', star(11, 17, 8) + star(64, 14, 7) + star(118, 16, 8)),
  'approval-required': (scope) => part(scope, 'cue', SHIELD),
  syncing: (scope) => part(scope, 'cue', CIRCLING_ARROWS),
  // Each arc has two classes, a common one and a numbered one, and the numbered one carries the
  // delayed motion. The dot below the arcs has neither and keeps its full strength.
  reconnecting: (scope) =>
    part(
      scope,
      'cue',
      SIGNAL_ARCS.map(
        (arc, place) =>
          `<g class="${scope}-signal ${scope}-signal${place + 1}">${line(arc, CUE_BLUE, 3)}</g>`,
      ).join('') + line('M68 23.5v0', CUE_BLUE, 5),
    ),
  offline: (scope) => part(scope, 'cue', PULLED_PLUG),
};
