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

/** The style rules of one picture. A variant's motion takes the place of the shared one, but keeps its pivot. */
export function buildAnimationCss(id: MascotVariantId, scope: string, durationSec: number): string {
  const rules = Object.entries({ ...SHARED_MOTIONS, ...MOTIONS[id] }).map(([name, motion]) =>
    buildRule(`${scope}-${name}`, { seconds: durationSec, pivot: SHARED_MOTIONS[name]?.pivot, ...motion }),
  );
  const calmed = CALMED_PARTS.map((name) => `.${scope}-${name}`).join();
  return `${rules.join('')}@media (prefers-reduced-motion:reduce){${calmed}{animation:none!important}}`;
}

function buildRule(name: string, motion: Motion): string {
  const { rest = {}, at = {}, seconds, delay = 0, easing = 'ease-in-out', pivot } = motion;
  const origin = pivot ? `transform-origin:${pivot}` : 'transform-box:fill-box;transform-origin:center';
  const still = `${origin};${poseCss(rest)}`;
  if (Object.keys(at).length === 0) return `.${name}{${still}}`;
  const frames = Object.entries({ 0: {}, 100: {}, ...at }).map(
    ([percent, pose]) => `${percent}%{${poseCss({ ...rest, ...pose })}}`,
  );
  const animation = `${name} ${seconds}s ${easing} ${delay}s infinite backwards var(--mascot-play,running)`;
  return `.${name}{${still};animation:${animation}}@keyframes ${name}{${frames.join('')}}`;
}

/** Always the same three functions: only then is a whole turn played as one. */
function poseCss({ x = 0, y = 0, turn = 0, wide = 1, tall = 1, size = 1, opacity = 1 }: Pose): string {
  const scale = [wide * size, tall * size].map(short).join();
  return `transform:translate(${short(x)}px,${short(y)}px) rotate(${short(turn)}deg) scale(${scale});opacity:${opacity}`;
}

const short = (value: number) => Number(value.toFixed(3));
