/**
 * Works out where a floating box goes from rectangles alone: the alignment gives the left edge,
 * the free room picks the side, and both are then kept within the margins.
 */
export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

export type Alignment = 'start' | 'center' | 'end';

const GAP = 4;
const MARGIN = 8;

/** Where a floating box stands: below its anchor, above it when there is more room, always on the screen. */
export function placeBeside(
  anchor: Box,
  size: { width: number; height: number },
  screen: { width: number; height: number },
  align: Alignment = 'start',
): { left: number; top: number } {
  const free = anchor.width - size.width;
  const left = anchor.left + { start: 0, center: free / 2, end: free }[align];
  const below = anchor.top + anchor.height + GAP;
  const roomBelow = screen.height - MARGIN - below;
  const roomAbove = anchor.top - GAP - MARGIN;
  // Below wins whenever the box fits there, even with more room above. Otherwise the roomier side
  // does.
  const top = size.height <= roomBelow || roomBelow >= roomAbove ? below : anchor.top - GAP - size.height;
  return {
    left: within(left, screen.width - MARGIN - size.width),
    top: within(top, screen.height - MARGIN - size.height),
  };
}

/**
 * The margin is applied last, so a box too large for the screen starts at 8 and runs over the far
 * edge.
 */
const within = (value: number, limit: number) => Math.round(Math.max(MARGIN, Math.min(value, limit)));
