// Every variant of the mascot at the sizes in use. "?film" shows each as a strip of moments of its cycle.
import { createRoot } from 'react-dom/client';
import '../../../ui';
import { PelmMascotAnimated } from '../mascot/PelmMascotAnimated';
import { PELM_MASCOT_VARIANTS, type PelmMascotVariant } from '../mascot/variants';

/**
 * Fractions of one cycle, multiplied by the variant's own duration, so variants of different
 * length are caught at comparable points.
 */
const MOMENTS = [0.05, 0.2, 0.33, 0.42, 0.52, 0.65, 0.85];
/**
 * The parameter's presence decides, so "?film=0" turns the strip on as well.
 */
const isFilm = new URLSearchParams(location.search).has('film');

function Sizes({ variant: { state, isSecret } }: { variant: PelmMascotVariant }) {
  return (
    <div style={{ display: 'flex', alignItems: 'end', gap: 8 }}>
      <PelmMascotAnimated state={state} secret={isSecret} size={128} />
      <PelmMascotAnimated state={state} secret={isSecret} size={60} />
      <PelmMascotAnimated state={state} secret={isSecret} size={26} />
      <PelmMascotAnimated state={state} secret={isSecret} showTile />
    </div>
  );
}

/**
 * The ref runs once the span and its children are in the page, when their animations can be found.
 * For a cycle of 5 seconds the moment 0.2 holds the picture at 0.2 × 5 × 1000 = 1000 ms.
 */
function Film({ variant: { state, isSecret, durationSec } }: { variant: PelmMascotVariant }) {
  return MOMENTS.map((moment) => (
    <span
      key={moment}
      ref={(frame) => holdAt(frame, moment * durationSec * 1000)}
      style={{ marginRight: 14 }}
    >
      <PelmMascotAnimated state={state} secret={isSecret} size={88} />
    </span>
  ));
}

/**
 * React also calls a ref with null when it lets go of the element; the loop then runs over an
 * empty list. The subtree option is needed because the animations belong to elements inside the
 * span.
 */
function holdAt(frame: Element | null, ms: number): void {
  for (const animation of frame?.getAnimations({ subtree: true }) ?? []) {
    // Paused first, so that the time set next stays put and does not run on.
    animation.pause();
    animation.currentTime = ms;
  }
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <main
    style={{ display: 'flex', flexWrap: 'wrap', gap: '12px 14px', padding: 16, background: 'var(--paper)' }}
  >
    {PELM_MASCOT_VARIANTS.map((variant) => (
      <figure
        key={variant.id}
        data-testid={variant.id}
        style={{ width: isFilm ? undefined : 286, font: 'var(--type-note)' }}
      >
        {isFilm ? <Film variant={variant} /> : <Sizes variant={variant} />}
        <figcaption>
          {variant.labelEn} · {variant.labelZh}
        </figcaption>
      </figure>
    ))}
    <figure data-testid="playful">
      <PelmMascotAnimated state="idle" secretChance={0} size={60} interactive />
    </figure>
  </main>,
);
