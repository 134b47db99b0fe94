/*
 * Describes as data how the parts of each picture move. A motion is a resting pose plus poses at
 * percents of an endless cycle, and the small builders below produce the patterns that recur.
 * `buildAnimationCss` lays a variant's entries over the shared ones and turns each into a style
 * rule and, if it has poses, keyframes. A part is found by its name alone, so the keys here have
 * to match the names used where body, face and props are drawn.
 */
import type { MascotVariantId } from './variants';

/** What is left out stays as at rest. `turn` is in degrees, clockwise; `size` scales both ways. */
export interface Pose {
  /**
   * In units of the drawing, to the right. The shift is applied outside the turn and the scale, so
   * neither bends its direction or changes its length.
   */
  x?: number;
  /**
   * Downwards, so a jump is negative.
   */
  y?: number;
  /**
   * Turns are blended as plain numbers: from 0 to 360 is one full turn, not standing still.
   */
  turn?: number;
  /**
   * Multiplied by `size`, as `tall` is: wide 1.2 at size 0.5 gives 0.6.
   */
  wide?: number;
  tall?: number;
  size?: number;
  /**
   * Replaces the resting value rather than multiplying it; 1 if neither the pose nor the rest
   * names it.
   */
  opacity?: number;
}

/**
 * Each pose in `at` is laid over `rest`, so an empty one means back at rest at that percent. Keep
 * the percents whole: JavaScript lists whole-number keys in rising order, and the search for
 * neighbouring poses in `inSteps` depends on it. A key such as 12.5 would be listed after 100.
 */
export interface Motion {
  /** How it stands without motion, and at both ends of a cycle unless `at` says otherwise. */
  rest?: Pose;
  /** Poses by percent of the cycle. */
  at?: Record<number, Pose>;
  /** The variant's own cycle unless given. */
  seconds?: number;
  /**
   * In seconds, and waited for once, not in every cycle. The part shows its first pose until then
   * and afterwards stays that much behind the others.
   */
  delay?: number;
  /**
   * Applies between each pose and the next, not over the whole cycle; ease-in-out if left out.
   * With 'step-end' a pose holds until the next one is due, without blending.
   */
  easing?: 'linear' | 'ease-out' | 'step-end';
  /**
   * A point in the drawing's coordinates. If left out, the shared motion of the same name supplies
   * it, and failing that the part turns and scales about the centre of its own box.
   */
  pivot?: string;
}

/** By the name of the part. */
export type Motions = Record<string, Motion>;

/**
 * The middle of the block's outline, which spans about 24 to 105 across and 30 to 106 down.
 */
const BLOCK_CENTRE = '64px 68px';

/**
 * A variant's entry replaces the whole motion here except the pivot. One that names an arm without
 * `rest` therefore loses the 35 degrees, and an empty `led` stops the pulse. The root's pivot lies
 * near the feet, so a squash presses the figure towards the ground rather than lifting it.
 */
export const SHARED_MOTIONS: Motions = {
  root: { pivot: '62px 116px' },
  body: { pivot: BLOCK_CENTRE },
  'arm-l': { pivot: '27px 73px', rest: { turn: 35 } },
  'arm-r': { pivot: '102px 69px', rest: { turn: -35 } },
  'leg-l': { pivot: '43px 102px' },
  'leg-r': { pivot: '71px 102px' },
  shadow: {},
  led: { seconds: 1.6, at: { 50: { opacity: 0.45 } } },
};

const HIDDEN: Pose = { opacity: 0 };
const SHOWN: Pose = { opacity: 1 };
/**
 * For a figure in the air: the higher it is, the smaller and paler its shadow.
 */
const FAR_SHADOW: Pose = { size: 0.6, opacity: 0.5 };

/** Keeps the volume: what gets flatter gets wider. */
const squash = (tall: number, more: Pose = {}): Pose => ({ tall, wide: 1 + (1 - tall) * 0.7, ...more });

/** Both arms alike, by how far they are turned out. */
function arms(rest: number, at: Record<number, number> = {}): Motions {
  // An arm hangs down from its pivot, so a clockwise turn swings the left one outwards and the
  // right one inwards. The sign evens this out: arms(135, { 10: 100 }) gives the left arm 135 and
  // 100, the right one -135 and -100.
  const arm = (side: number): Motion => ({
    rest: { turn: side * rest },
    at: Object.fromEntries(Object.entries(at).map(([percent, turn]) => [percent, { turn: side * turn }])),
  });
  // No pivots here; the arms keep the shared ones.
  return { 'arm-l': arm(1), 'arm-r': arm(-1) };
}

/**
 * Only the turn is set, so the part keeps its resting place, size and opacity throughout.
 */
const turns = (at: Record<number, number>) =>
  Object.fromEntries(Object.entries(at).map(([percent, turn]) => [percent, { turn }]));

/**
 * Both faces lie on top of each other and switch at the same percents without fading, so exactly
 * one is seen. With 25 and 72 the first shows up to 25, the second from there to 72, then the
 * first again. Both need the same cycle length, or they drift apart. At rest the first one shows.
 */
const twoFaces = (first: string, second: string, from: number, to: number): Motions => ({
  [first]: { easing: 'step-end', at: { [from]: HIDDEN, [to]: SHOWN } },
  [second]: { easing: 'step-end', rest: HIDDEN, at: { [from]: SHOWN, [to]: HIDDEN } },
});

/** Numbered parts that do the same, each a little later. */
const inTurn = (name: string, delays: number[], motion: Motion): Motions =>
  Object.fromEntries(delays.map((delay, place) => [`${name}${place + 1}`, { ...motion, delay }]));

/**
 * Grows in slightly too large, settles, then fades. pop(77, 99) has poses at 77, 82, 91 and 99.
 * The span has to be more than 13, or the settled pose at `to - 8` would fall on or before the
 * swollen one at `from + 5`.
 */
const pop = (from: number, to: number): Motion => ({
  rest: HIDDEN,
  at: { [from]: { size: 0.5 }, [from + 5]: { ...SHOWN, size: 1.1 }, [to - 8]: SHOWN, [to]: HIDDEN },
});

/**
 * Starts `from` below its place, passes through it at 40 and ends above when `to` is negative. It
 * is invisible at both ends, which hides the jump back to the start.
 */
const rising = (from: number, to: number): Record<number, Pose> => ({
  0: { y: from, size: 0.7, opacity: 0 },
  40: {},
  100: { y: to, size: 1.2, opacity: 0 },
});

/** Trembles, flies apart, hangs in the air and snaps back a little too far. */
const breaking = (x: number, y: number, turn: number, pivot: string): Motion => ({
  pivot,
  at: {
    12: {},
    16: { x: x / 5 },
    20: {},
    30: { x, y, turn },
    62: { x: x * 1.15, y: y * 1.15, turn: turn * 1.15 },
    72: { x: -x / 4, y: -y / 6, turn: -turn / 5 },
    80: {},
  },
});

/**
 * Two quick swings each way, then half a swing held from 40 to 76 while the figure lies in the
 * air, and straight again by 88. The legs get opposite signs, so one goes forward as the other
 * goes back.
 */
const stride = (turn: number): Motion => ({
  at: turns({ 7: turn, 14: -turn, 21: turn, 28: -turn, 40: turn / 2, 76: turn / 2, 88: 0 }),
});

/**
 * The ends of a cycle have to look alike, or the loop jumps. The flip ends at 360 degrees, which
 * looks the same as the 0 it starts from. A squash also widens: 0.88 tall gives 1 + 0.12 × 0.7 =
 * 1.084 wide. Poses of different parts are matched by percent, as with a shadow that shrinks when
 * the root leaves the ground, so shift them together. Giving one part its own `seconds` takes it
 * out of step with the rest.
 */
export const MOTIONS: Record<MascotVariantId, Motions> = {
  idle: {
    root: { at: { 50: squash(1.035, { y: -2 }) } },
    'arm-l': { rest: { turn: 132 }, at: turns({ 55: 132, 62: 98, 69: 140, 76: 98, 83: 140, 90: 98 }) },
    shadow: { at: { 50: { wide: 0.88, opacity: 0.7 } } },
    blink: { seconds: 3.8, at: { 44: {}, 47: { tall: 0.1 }, 50: {} } },
  },
  'idle-yawn': {
    root: {
      at: {
        18: squash(0.96),
        38: squash(1.17),
        62: squash(1.2, { turn: 3 }),
        73: squash(0.86),
        82: squash(1.05, { y: -6 }),
        91: {},
      },
    },
    ...arms(35, { 18: 28, 38: 145, 62: 152, 73: 40, 82: 65 }),
    ...twoFaces('eyes-awake', 'eyes-yawn', 25, 72),
    spark: pop(77, 99),
  },
  running: {
    root: {
      rest: squash(0.95, { turn: -7 }),
      at: { 25: squash(1.05, { y: -6, turn: -10 }), 50: {}, 75: squash(1.05, { y: -6, turn: -10 }) },
    },
    'arm-l': { rest: { turn: 105 }, at: turns({ 50: 20 }) },
    'arm-r': { rest: { turn: -20 }, at: turns({ 50: -95 }) },
    'leg-l': { rest: { turn: -35 }, at: turns({ 50: 40 }) },
    'leg-r': { rest: { turn: 35 }, at: turns({ 50: -40 }) },
    speed: { easing: 'linear', at: { 0: { x: -4, opacity: 0 }, 25: {}, 100: { x: 7, opacity: 0 } } },
    shadow: { at: { 25: { wide: 0.8 }, 50: { wide: 1.05 }, 75: { wide: 0.8 } } },
  },
  'running-trip': {
    root: {
      rest: { turn: -7 },
      at: {
        7: { y: -6 },
        14: {},
        21: { y: -6 },
        28: {},
        34: { x: 24, y: -32, turn: -50 },
        40: { x: 46, y: -31, turn: -90, wide: 0.86, tall: 1.06 },
        45: { x: 46, y: -42, turn: -86 },
        50: { x: 46, y: -36, turn: -90 },
        76: { x: 46, y: -36, turn: -90 },
        86: { y: -10, turn: 8 },
        93: squash(0.92, { turn: 0 }),
      },
    },
    ...arms(50, { 7: 90, 14: 30, 21: 90, 28: 30, 35: 150, 42: 175, 76: 175, 88: 70 }),
    'leg-l': stride(38),
    'leg-r': stride(-38),
    ...twoFaces('face-run', 'face-dizzy', 35, 80),
    puff: pop(38, 58),
    stars: {
      rest: HIDDEN,
      easing: 'linear',
      at: { 42: {}, 46: { ...SHOWN, turn: 20 }, 74: { ...SHOWN, turn: 160 }, 78: { turn: 180 } },
    },
  },
  waiting: {
    root: { at: turns({ 0: -2, 50: 2, 100: -2 }) },
    'leg-r': { seconds: 0.65, at: { 50: { y: -3, turn: -22 } } },
    glance: { at: { 10: {}, 20: { x: -5 }, 42: { x: -5 }, 55: { x: 5 }, 80: { x: 5 }, 90: {} } },
    ...inTurn('dot', [0, 0.2, 0.4], {
      seconds: 1.35,
      rest: { opacity: 0.45 },
      at: { 30: { y: -6, ...SHOWN }, 60: {} },
    }),
  },
  'waiting-asleep': {
    root: { rest: { turn: -5 }, at: { 50: squash(0.94, { turn: -9 }) } },
    ...arms(20),
    bubble: { pivot: '50px 78px', rest: { size: 0.6 }, at: { 50: { size: 1.3 } } },
    ...inTurn('z', [0, 0.6, 1.2], { seconds: 2.4, easing: 'linear', at: rising(5, -7) }),
  },
  thinking: {
    root: { rest: { y: -2, turn: -2 }, at: { 50: { y: -6, turn: 2 } } },
    'arm-r': { rest: { turn: -142 }, at: turns({ 20: -158, 35: -142, 50: -158, 65: -142 }) },
    orbit: { rest: { opacity: 0.6, size: 0.9 }, at: { 50: { y: -4, size: 1.05, ...SHOWN } } },
    shadow: { rest: FAR_SHADOW },
  },
  'thinking-overheat': {
    root: { seconds: 0.28, at: { 25: { x: -1.5, turn: -1 }, 75: { x: 1.5, turn: 1 } } },
    ...arms(70),
    ...inTurn('steam', [0, 0.3, 0.6], { seconds: 1.1, easing: 'linear', at: rising(5, -7) }),
    'steam-puff': { seconds: 1.4, easing: 'linear', at: rising(6, -7) },
  },
  success: {
    root: {
      at: {
        10: squash(0.88),
        32: squash(1.06, { y: -18 }),
        50: squash(0.88),
        66: squash(1.03, { y: -8 }),
        80: squash(0.94),
      },
    },
    ...arms(135, { 10: 100, 32: 150, 50: 105, 66: 145, 80: 115 }),
    sparkle: { at: { 50: { size: 0.88, opacity: 0.35 } } },
    shadow: { at: { 10: {}, 32: FAR_SHADOW, 50: {}, 66: { size: 0.85 }, 80: {} } },
  },
  'success-flip': {
    // It turns about its centre, so a squash has to be moved down to keep the feet on the ground.
    root: {
      pivot: BLOCK_CENTRE,
      at: {
        14: squash(0.8, { y: 10 }),
        22: squash(1.08, { y: -10, turn: 15 }),
        42: { y: -14, turn: 350, size: 0.92 },
        50: squash(0.72, { y: 14, turn: 360 }),
        62: squash(1.06, { y: -9, turn: 360 }),
        72: squash(0.95, { y: 2, turn: 360 }),
        80: { turn: 360 },
        100: { turn: 360 },
      },
    },
    ...arms(135, { 14: 30, 22: 150, 42: 150, 50: 90, 62: 150 }),
    confetti: {
      easing: 'ease-out',
      at: {
        0: HIDDEN,
        50: { y: 24, size: 0.4, opacity: 0 },
        62: {},
        80: { y: 8 },
        100: { y: 22, opacity: 0 },
      },
    },
    shadow: {
      at: { 14: {}, 24: FAR_SHADOW, 42: FAR_SHADOW, 50: { wide: 1.15 }, 62: { size: 0.85 }, 72: {} },
    },
  },
  fail: {
    root: {
      rest: squash(0.95, { y: 1 }),
      at: { 8: { x: -2.5 }, 18: { x: 2.5 }, 28: { x: -2 }, 38: { x: 2 }, 48: { x: -1 }, 58: {} },
    },
    ...arms(16),
    sweat: { at: { 0: { y: -5, opacity: 0 }, 25: {}, 100: { y: 20, opacity: 0 } } },
    led: { seconds: 0.55, easing: 'step-end', at: { 50: { opacity: 0.2 } } },
  },
  'fail-crumble': {
    'piece-top': breaking(2, -13, -9, '64px 40px'),
    'piece-left': breaking(-5, 1, -10, '45px 106px'),
    'piece-right': breaking(4, 1, 9, '80px 106px'),
    'crack-line': {
      pivot: '66px 42px',
      rest: HIDDEN,
      at: {
        4: { tall: 0 },
        16: SHOWN,
        22: SHOWN,
        30: { opacity: 0.5 },
        62: { opacity: 0.5 },
        72: SHOWN,
        88: HIDDEN,
      },
    },
    'crack-edge': { rest: HIDDEN, easing: 'step-end', at: { 21: SHOWN, 70: HIDDEN } },
    'crack-flash': pop(22, 50),
  },
  deploying: {
    root: { rest: { y: -12 }, at: { 50: { y: -20 } } },
    ...arms(25, { 50: 45 }),
    ...inTurn('chev', [0, 0.35], { seconds: 1.2, easing: 'linear', at: rising(2, -8) }),
    shadow: { rest: FAR_SHADOW },
  },
  'deploying-bonk': {
    root: {
      at: {
        18: squash(0.78),
        24: squash(0.76),
        29: squash(1.12, { y: -14 }),
        33: squash(0.58, { y: -61 }),
        46: squash(0.64, { y: -56 }),
        57: { y: -22, turn: -9 },
        68: { y: -14, turn: 8 },
        78: { y: -5, turn: -5 },
        86: squash(0.92),
        94: {},
      },
    },
    ...arms(35, { 24: 70, 29: 12, 33: 45, 46: 45, 57: 135, 68: 100, 78: 135, 88: 35 }),
    ...twoFaces('face-launch', 'face-bonked', 31, 83),
    'bonk-stars': pop(30, 58),
    shadow: { at: { 24: { wide: 1.1 }, 33: FAR_SHADOW, 50: FAR_SHADOW, 86: {} } },
  },
  'approval-required': { cue: { at: { 12: { y: -3 }, 26: {} } } },
  syncing: { cue: { pivot: '68px 14px', easing: 'linear', at: turns({ 100: 360 }) } },
  reconnecting: inTurn('signal', [0, 0.17, 0.34], {
    at: { 0: { opacity: 0.25 }, 35: {}, 70: { opacity: 0.25 }, 100: { opacity: 0.25 } },
  }),
  offline: { root: { at: { 50: squash(0.96, { y: 1 }) } }, ...arms(16), led: {} },
};
