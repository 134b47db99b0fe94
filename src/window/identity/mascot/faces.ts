/*
 * Puts together eyes, mouth and cheeks for each variant as SVG text. The pieces are constants
 * built once and shared between variants, since they hold no scope; only a face with moving pieces
 * wraps them in named groups. `oval` gives path data, so two of them can be joined into one path,
 * while the other helpers give finished elements.
 */
import { COLORS, type Drawing, dot, filled, outlined, oval, part } from './shapes';
import type { MascotVariantId } from './variants';

export const buildFaceMarkup = (id: MascotVariantId, scope: string) => FACES[id](scope);

const eye = (x: number, y = 67) => outlined(oval(x, y, 3.3), COLORS.ink);
const cheeks = (color: string) => filled(oval(36, 77, 5.5, 3.5) + oval(80, 77, 5.5, 3.5), color);

/**
 * The eyes lie 13 to either side of x 58, the middle of the block's front, which runs from 24 to
 * 92.
 */
const ROUND_EYES = eye(45) + eye(71);
const BRIGHT_EYES =
  outlined(oval(45, 66, 4.2) + oval(71, 66, 4.2), COLORS.ink) +
  dot(46.8, 64, 2, COLORS.white) +
  dot(72.8, 64, 2, COLORS.white);
/**
 * y grows downwards, so the control point at -9 bends these eyes upwards, while the +6 of the
 * closed ones bends them down.
 */
const ARCHED_EYES = outlined('M39 68q6-9 12 0M65 68q6-9 12 0');
const CLOSED_EYES = outlined('M39 67q6 6 12 0M65 67q6 6 12 0');
const SQUEEZED_EYES = outlined('M40 61l10 5-10 5M76 61l-10 5 10 5');
const X_EYES = outlined('M40 61l10 10m0-10-10 10M66 61l10 10m0-10-10 10');

const SMILE = outlined('M50 79q8 8 16 0');
const FLAT_MOUTH = outlined('M52 82h12');
const WAVY_MOUTH = outlined('M46 83q2.5-4 5 0t5 0 5 0 5 0');
const ROUND_MOUTH = outlined(oval(57, 83, 3.6));
const OPEN_SMILE =
  outlined('M50 76h16q0 11-8 11t-8-11Z', COLORS.ink) + filled(oval(58, 84, 4.5, 2.6), COLORS.pink);
/**
 * The tongue comes after the mouth, or the dark fill would hide it.
 */
const YAWN = outlined(oval(57, 84, 7, 9.5), COLORS.ink) + filled(oval(57, 89.5, 5, 3.6), COLORS.pink);

const AWAKE = ROUND_EYES + SMILE;
const bright = () => BRIGHT_EYES + SMILE;
const happy = () => cheeks(COLORS.pink) + ARCHED_EYES + OPEN_SMILE;

/**
 * Written out as a path because it needs a see-through fill and a thinner line. Its motion swells
 * it from a point by its upper right edge, so it grows away from the mouth.
 */
const SNOT_BUBBLE =
  `<path d="${oval(40, 83, 9)}" fill="${COLORS.water}" fill-opacity=".7" stroke="${COLORS.blue}" stroke-width="1.6"/>` +
  dot(37, 79.5, 2, COLORS.white);

/** It stands left of the crack. */
const SHOCKED =
  `<path d="${oval(37, 65, 7, 8) + oval(54, 65, 7, 8)}" fill="${COLORS.white}" stroke-width="2.6"/>` +
  dot(38, 65, 2.2, COLORS.ink) +
  dot(53, 65, 2.2, COLORS.ink) +
  outlined(oval(46, 86, 4, 5.5), COLORS.ink);

const FACES: Record<MascotVariantId, Drawing> = {
  // Only the eyes are in the group: a blink squeezes it to a tenth of its height, and the mouth
  // must not follow.
  idle: (scope) => part(scope, 'blink', ROUND_EYES) + SMILE,
  'idle-yawn': (scope) => part(scope, 'eyes-awake', AWAKE) + part(scope, 'eyes-yawn', ARCHED_EYES + YAWN),
  running: () => eye(44) + outlined('M75 62l-9 5 9 5') + SMILE,
  'running-trip': (scope) => part(scope, 'face-run', AWAKE) + part(scope, 'face-dizzy', X_EYES + WAVY_MOUTH),
  // The eyes glide 5 to each side while the mouth stays.
  waiting: (scope) => part(scope, 'glance', ROUND_EYES) + FLAT_MOUTH,
  'waiting-asleep': (scope) => CLOSED_EYES + ROUND_MOUTH + part(scope, 'bubble', SNOT_BUBBLE),
  // Eyes 8 higher than usual and a little to the right look up towards the dots.
  thinking: () => eye(49, 59) + eye(74, 59) + outlined('M54 80l11-3'),
  'thinking-overheat': () => cheeks(COLORS.red) + SQUEEZED_EYES + WAVY_MOUTH,
  success: happy,
  'success-flip': happy,
  fail: () => X_EYES + outlined('M49 86q8-8 16 0'),
  'fail-crumble': () => SHOCKED,
  deploying: bright,
  'deploying-bonk': (scope) =>
    part(scope, 'face-launch', AWAKE) + part(scope, 'face-bonked', SQUEEZED_EYES + ROUND_MOUTH),
  'approval-required': () => ROUND_EYES + FLAT_MOUTH,
  syncing: bright,
  reconnecting: bright,
  offline: () => outlined('M39 68h11M66 68h11') + FLAT_MOUTH,
};
