import { MOTIONS, type Motion, type Pose, SHARED_MOTIONS } from './motions';
import type { MascotVariantId } from './variants';

/** What stands still for those who want less motion. Faces, and small things that come and go, play on. */
const CALMED_PARTS = [
  ...['root', 'arm-l', 'arm-r', 'leg-l', 'leg-r', 'led', 'shadow', 'blink', 'speed', 'bubble', 'orbit'],
  ...[
    'sparkle',
    'confetti',
    'sweat',
    'piece-top',
    'piece-left',
    'piece-right',
    'chev1',
    'chev2',
    'cue',
    'cue *',
  ],
];

const NEUTRAL: Required<Pose> = { x: 0, y: 0, turn: 0, wide: 1, tall: 1, size: 1, opacity: 1 };

type Frame = [percent: number, pose: Required<Pose>];

/**
 * The style rules of one picture. A variant's motion takes the place of the shared one, but keeps its pivot.
 * With `framesPerSecond` it moves by steps, like a flip book.
 */
export function buildAnimationCss(
  id: MascotVariantId,
  scope: string,
  durationSec: number,
  framesPerSecond?: number,
): string {
  const rules = Object.entries({ ...SHARED_MOTIONS, ...MOTIONS[id] }).map(([name, motion]) => {
    const { seconds = durationSec, pivot = SHARED_MOTIONS[name]?.pivot } = motion;
    const steps = framesPerSecond && Math.round(seconds * framesPerSecond);
    return buildRule(`${scope}-${name}`, { ...motion, seconds, pivot }, steps);
  });
  const calmed = CALMED_PARTS.map((name) => `.${scope}-${name}`).join();
  return `${rules.join('')}@media (prefers-reduced-motion:reduce){${calmed}{animation:none!important}}`;
}

function buildRule(name: string, motion: Motion, steps: number | undefined): string {
  const { at = {}, seconds, delay = 0, easing = 'ease-in-out', pivot } = motion;
  const rest = { ...NEUTRAL, ...motion.rest };
  const origin = pivot ? `transform-origin:${pivot}` : 'transform-box:fill-box;transform-origin:center';
  const still = `${origin};${poseCss(rest)}`;
  if (Object.keys(at).length === 0) return `.${name}{${still}}`;

  const keys = Object.entries({ 0: {}, 100: {}, ...at }).map(
    ([percent, pose]): Frame => [Number(percent), { ...rest, ...pose }],
  );
  const frames = steps && easing !== 'step-end' ? inSteps(keys, steps, easing !== 'linear') : keys;
  const keyframes = frames.map(([percent, pose]) => `${short(percent)}%{${poseCss(pose)}}`).join('');
  const animation = `${name} ${seconds}s ${steps ? 'step-end' : easing} ${delay}s infinite backwards var(--mascot-play,running)`;
  return `.${name}{${still};animation:${animation}}@keyframes ${name}{${keyframes}}`;
}

/** The poses at even moments of the cycle. */
function inSteps(keys: Frame[], steps: number, isEased: boolean): Frame[] {
  return Array.from({ length: steps }, (_, step) => {
    const percent = (100 * step) / steps;
    const [start, from] = keys.findLast(([key]) => key <= percent) ?? [0, NEUTRAL];
    const [end, to] = keys.find(([key]) => key > percent) ?? [100, NEUTRAL];
    const time = (percent - start) / (end - start);
    const share = isEased ? time * time * (3 - 2 * time) : time;
    const mix = (name: keyof Pose) => from[name] + (to[name] - from[name]) * share;
    return [
      percent,
      {
        x: mix('x'),
        y: mix('y'),
        turn: mix('turn'),
        wide: mix('wide'),
        tall: mix('tall'),
        size: mix('size'),
        opacity: mix('opacity'),
      },
    ];
  });
}

/** Always the same three functions: only then is a whole turn played as one. */
function poseCss({ x, y, turn, wide, tall, size, opacity }: Required<Pose>): string {
  const scale = [wide * size, tall * size].map(short).join();
  return `transform:translate(${short(x)}px,${short(y)}px) rotate(${short(turn)}deg) scale(${scale});opacity:${short(opacity)}`;
}

const short = (value: number) => Number(value.toFixed(3));
