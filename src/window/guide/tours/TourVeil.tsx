/*
 * Lays up to four dark pieces around the target, so the gap between them leaves the real control
 * open to presses unless a guard is put over it.
 */
import type { CSSProperties } from 'react';
import type { MeasuredTarget } from '../pointing/geometry';
import { Ring } from '../pointing/Spotlight';

interface TourVeilProps {
  target: MeasuredTarget | null;
  /** The control is only shown: presses do not reach it. */
  isGuarded: boolean;
  onClick: () => void;
}

/** Dims the window around a control, or all of it. */
export function TourVeil({ target, isGuarded, onClick }: TourVeilProps) {
  // Without a target one piece covers everything. It keeps the key 'above', so the backdrop's test
  // id is there in both cases.
  const pieces = Object.entries(target ? piecesAround(target) : { above: { inset: 0 } });
  return (
    <>
      {pieces.map(([side, style]) => (
        <div
          key={side}
          className="tour-veil"
          style={style}
          aria-hidden="true"
          data-testid={side === 'above' ? 'guides-spotlight-backdrop' : undefined}
          onClick={onClick}
        />
      ))}
      {target && isGuarded && (
        <div
          className="tour-guard"
          style={{ left: target.x, top: target.y, width: target.width, height: target.height }}
          aria-hidden="true"
          onMouseDown={(event) => event.preventDefault()}
        />
      )}
      {target && <Ring target={target} look="tour" data-testid="guides-spotlight-ring" />}
    </>
  );
}

/**
 * For a target at x 100, y 50, 200 wide and 30 high, the pieces end at y 50 and x 100 and begin
 * again at x 300 and y 80.
 */
function piecesAround({ x, y, width, height }: MeasuredTarget): Record<string, CSSProperties> {
  return {
    above: { inset: '0 0 auto', height: y },
    left: { left: 0, top: y, width: x, height },
    right: { left: x + width, top: y, right: 0, height },
    below: { inset: `${y + height}px 0 0` },
  };
}
