import type { AnimationEvent } from 'react';
import type { PtyStatus } from '../../shared/terminals/records';
import './StatusGlyph.css';

/** What a glyph can tell: the state of a terminal, or that a build, a gate or an alert failed. */
export type GlyphStatus = PtyStatus | 'failed';

/** One state as a picture of its own shape, in the colour of the text around it. */
export function StatusGlyph({ status, size = 16 }: { status: GlyphStatus; size?: number }) {
  return (
    <svg
      className="ui-glyph"
      data-glyph={status}
      width={size}
      height={size}
      viewBox="0 0 16 16"
      aria-hidden="true"
      onAnimationStart={stepWithOthers}
    >
      {glyphBody(status)}
    </svg>
  );
}

/** Glyphs that move without end do so in step, so that the window is drawn once for all of them. */
function stepWithOthers({ target }: AnimationEvent): void {
  if (!(target instanceof Element)) return;
  for (const animation of target.getAnimations()) {
    if (animation.effect?.getTiming().iterations === Infinity) animation.startTime = 0;
  }
}

/** The ring of dots, the only sign for work under way. */
export function Spinner({ size = 16 }: { size?: number }) {
  return <StatusGlyph status="running" size={size} />;
}

export function glyphBody(status: GlyphStatus) {
  switch (status) {
    case 'starting':
      return [3.4, 8, 12.6].map((x) => <circle key={x} className="ui-glyph-dot" cx={x} cy="8" r="1.4" />);
    case 'running':
      return <g className="ui-glyph-ring">{RING}</g>;
    case 'waiting_permission':
      return (
        <>
          {BUBBLE}
          <g className="ui-glyph-question">
            <path
              d="M6.75 5.6a1.25 1.25 0 0 1 2.5 0c0 .5-.24.79-.6 1.07-.39.3-.65.5-.65.93"
              strokeWidth="1.35"
            />
            <circle className="ui-glyph-dot" cx="8" cy="9.15" r="0.7" />
          </g>
        </>
      );
    case 'needs_attention':
      return (
        <g className="ui-glyph-exclamation">
          {BUBBLE}
          <path d="M8 4.5v2.7" />
          <circle className="ui-glyph-dot" cx="8" cy="9.15" r="0.75" />
        </g>
      );
    case 'waiting_input':
      return (
        <>
          {BUBBLE}
          <path d="m4.9 5.1 1.7 1.65L4.9 8.4" />
          <path className="ui-glyph-caret" d="M8.3 8.4h2.9" />
        </>
      );
    case 'completed':
      return (
        <>
          <circle cx="8" cy="8" r="6.25" />
          <path className="ui-glyph-check" d="m5 8.3 2.1 2.1L11.1 6" pathLength="1" />
        </>
      );
    case 'failed':
      return (
        <>
          <path d="M5.4 1.75h5.2l3.65 3.65v5.2l-3.65 3.65H5.4L1.75 10.6V5.4z" />
          <path d="m6.2 6.2 3.6 3.6m0-3.6-3.6 3.6" />
        </>
      );
    case 'unknown':
      return (
        <>
          <path d="M6 6a2 2 0 0 1 4 0c0 .8-.4 1.26-.95 1.7C8.4 8.2 8 8.5 8 9.2" />
          <circle className="ui-glyph-dot" cx="8" cy="11.7" r="0.85" />
        </>
      );
    case 'agent_exited':
    case 'exited':
      return <rect x="4" y="4" width="8" height="8" rx="1.5" />;
  }
}

const BUBBLE = (
  <path d="M4 2.25h8A2.25 2.25 0 0 1 14.25 4.5V9A2.25 2.25 0 0 1 12 11.25H7.5L4.5 14v-2.75H4A2.25 2.25 0 0 1 1.75 9V4.5A2.25 2.25 0 0 1 4 2.25z" />
);

const round = (value: number) => Math.round(value * 100) / 100;

const RING = Array.from({ length: 8 }, (_, index) => {
  const angle = (index * Math.PI) / 4;
  return (
    <circle
      key={angle}
      className="ui-glyph-dot"
      cx={round(8 + 5.6 * Math.sin(angle))}
      cy={round(8 - 5.6 * Math.cos(angle))}
      r="1.15"
      opacity={round(0.16 + (0.84 * index) / 7)}
    />
  );
});
