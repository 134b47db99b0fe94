/**
 * Names the product's glyphs and holds their SVG markup, drawn once on a 16-unit and once on a
 * 24-unit grid. Small helpers turn numbers into shapes, and each glyph is a sum of such strings,
 * put together when the module loads. Both tables are records over the names, so a new name
 * compiles only when it has a drawing on both grids. The icon component picks the table by size
 * and sets the string inside an svg element that supplies stroke colour, line width and an empty
 * fill.
 */
export type PelmIconName =
  | 'pelm-mascot'
  | 'pelm-wave'
  | 'pelm-thinking'
  | 'pelm-success'
  | 'pelm-alert'
  | 'pelm-sleep'
  | 'pelm-desktop'
  | 'pelm-arm'
  | 'pelm-server'
  | 'pelm-board-creator'
  | 'arm-board'
  | 'gpio-header'
  | 'jtag-probe'
  | 'serial-uart'
  | 'flash-chip'
  | 'cross-compile'
  | 'hardware-doctor'
  | 'autopilot-helm'
  | 'agent-swarm'
  | 'worktree-branch'
  | 'doc-library'
  | 'led-indicator'
  | 'can-bus'
  | 'safe-recovery';

// Lines take the stroke of the picture they stand in; small solid parts are filled and have none.

const line = (d: string) => `<path d="${d}"/>`;
/**
 * Centre and radius of an outline. The line straddles the radius, so at the component's default
 * width of 1.5 the picture reaches 0.75 further: ring(8, 3.6, 1.9) has its upper edge at 3.6 - 1.9
 * - 0.75 = 0.95. Leave that margin to the edge of the grid, or the line is cut off. The shape must
 * keep ending in "/>", because the solid helper looks for it.
 */
const ring = (x: number, y: number, r: number) => `<circle cx="${x}" cy="${y}" r="${r}"/>`;
/**
 * Takes the upper left corner, then width and height, then the corner radius, which SVG applies in
 * both directions when ry is missing. As with rings, half the line lies outside: box(2, 2.5, 12,
 * 11, 3) spans 2 to 14 across and, with a line of 1.5, paints from 1.25 to 14.75.
 */
const box = (x: number, y: number, width: number, height: number, rx: number) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${rx}"/>`;
/**
 * Adds its attributes before the closing "/>", and they win over the fill and stroke inherited
 * from the svg element. A string pattern replaces just the first match, so pass a single shape:
 * with two joined shapes the second would stay an outline. Having no stroke, a solid part keeps
 * its exact size whatever line width the icon is given.
 */
const solid = (shape: string) => shape.replace('/>', ' fill="currentColor" stroke="none"/>');
/**
 * A filled circle, exactly twice the radius wide: a radius of 0.95 gives 1.9 units, where a ring
 * of that radius with a line of 1.5 would take up 3.4.
 */
const dot = (x: number, y: number, r: number) => solid(ring(x, y, r));
/**
 * The first two numbers are the x positions of the two centres, not a centre and a distance;
 * height and radius are shared. To sit evenly in a face their mean must equal the middle of its
 * box: for 5.8 and 10.2 that is 8, the middle of a box from 2 to 14.
 */
const eyes = (left: number, right: number, y: number, r: number) => dot(left, y, r) + dot(right, y, r);

/**
 * Head and eyes without a mouth, which the glyph adds itself. The waving, thinking and alert
 * glyphs don't build on it, since their heads are moved or left open to make room for a sign
 * beside them; a change here does not reach them.
 */
const FACE_16 = box(2, 2.5, 12, 11, 3) + eyes(5.8, 10.2, 7, 0.95);

/** Every glyph on the 16-unit grid, for small sizes. */
export const PELM_ICON_PATHS_16: Record<PelmIconName, string> = {
  'pelm-mascot': FACE_16 + line('M6 10c1.1.9 2.9.9 4 0'),
  'pelm-wave':
    box(4.5, 4.5, 9.5, 9, 2.5) + eyes(7.6, 11, 8.2, 0.9) + line('M7.8 11c.9.7 2.1.7 3 0M4.5 9 2 6.2V3.5'),
  'pelm-thinking':
    box(2, 5, 10, 9, 2.5) +
    eyes(5.2, 8.8, 9, 0.9) +
    line('M5.5 11.6h3') +
    dot(12.2, 3.6, 1) +
    dot(14.4, 1.6, 0.8),
  'pelm-success':
    line('M8 13.5H5a3 3 0 0 1-3-3v-5a3 3 0 0 1 3-3h6a3 3 0 0 1 3 3V8M6 10h1.5m2.5 2.2 1.7 1.7L15 10.5') +
    eyes(5.8, 10.2, 6.6, 0.95),
  'pelm-alert':
    line('M10 13.5H4.5a2.5 2.5 0 0 1-2.5-2.5V5a2.5 2.5 0 0 1 2.5-2.5h5M5 10.2h3.5M13.5 3.5v5.5') +
    eyes(4.9, 8.9, 6.8, 0.95) +
    dot(13.5, 12, 0.95),
  'pelm-sleep':
    box(2, 5, 10, 9, 2.5) + line('M4.3 9.5c.5.5 1.3.5 1.8 0M8 9.5c.5.5 1.3.5 1.8 0M11.5 1.5h3l-3 3h3'),
  'pelm-desktop': box(1.8, 2.5, 12.4, 8.8, 1.8) + eyes(6, 10, 6.9, 0.95) + line('M8 11.3v2.5M5.5 13.8h5'),
  'pelm-arm':
    box(3.5, 3.5, 9, 9, 2) +
    eyes(6.5, 9.5, 8, 0.9) +
    line('M6 1.5v2M10 1.5v2M6 12.5v2M10 12.5v2M1.5 6h2M1.5 10h2M12.5 6h2M12.5 10h2'),
  'pelm-server':
    box(2, 2.2, 12, 5, 1.5) +
    box(2, 8.8, 12, 5, 1.5) +
    line('M4.8 4.7h3.5M4.8 11.3h3.5') +
    dot(11.3, 4.7, 0.9) +
    dot(11.3, 11.3, 0.9),
  'pelm-board-creator':
    box(2, 2, 12, 12, 2) + box(4.5, 4.5, 4, 4, 0.8) + ring(10.6, 10.6, 1.4) + line('M4.8 11.5h2M11.5 4.8v2'),
  'arm-board':
    box(2, 2.5, 12, 11, 1.8) + box(4.6, 5, 4.4, 4.4, 0.8) + line('M11.6 5.5v5') + dot(4.9, 11.3, 0.85),
  'gpio-header':
    box(4, 1.8, 8, 12.4, 1.5) + [4.6, 8, 11.4].map((y) => dot(6.5, y, 0.95) + dot(9.5, y, 0.95)).join(''),
  'jtag-probe': box(1.8, 4.8, 6.4, 6.4, 1.5) + line('M8.2 8h5.8M11.8 5.8 14 8l-2.2 2.2'),
  'serial-uart':
    box(1.5, 4, 2.6, 8, 1) +
    box(11.9, 4, 2.6, 8, 1) +
    line('M5.8 6.2h4.2M8.6 4.8 10 6.2 8.6 7.6M10.2 9.8H6M7.4 8.4 6 9.8l1.4 1.4'),
  'flash-chip':
    box(3.8, 2.5, 8.4, 11, 1.5) +
    line('M1.8 5.5h2M1.8 10.5h2M12.2 5.5h2M12.2 10.5h2M8.7 5 6.7 8.2h2.6L7.3 11.2'),
  'cross-compile':
    box(1.8, 2, 5.2, 5.2, 1.2) + box(9, 8.8, 5.2, 5.2, 1.2) + line('M7 4.6h4.6v4.2M2.5 9.7h3.8'),
  'hardware-doctor': box(1.8, 3, 12.4, 10, 1.8) + line('M1.8 8.3h3l1.5-2.8 2.6 5 1.5-2.2h3.8'),
  'autopilot-helm': ring(8, 8, 4.2) + ring(8, 8, 1.3) + line('M8 1.5v5.2M8 9.3v5.2M1.5 8h5.2M9.3 8h5.2'),
  'agent-swarm':
    ring(8, 3.6, 1.9) +
    ring(3.6, 11.8, 1.9) +
    ring(12.4, 11.8, 1.9) +
    line('M7.1 5.3 4.5 10.1M8.9 5.3l2.6 4.8M5.5 11.8h5'),
  'worktree-branch':
    ring(4, 3.4, 1.7) + ring(4, 12.6, 1.7) + box(10, 5.5, 4, 4, 1) + line('M4 5.1v5.8M4 9.5c0-1.3.7-2 2-2h4'),
  'doc-library': line(
    'M13 13.8H4.6A1.6 1.6 0 0 1 3 12.2V3.6A1.6 1.6 0 0 1 4.6 2H13zM3 12.2a1.6 1.6 0 0 1 1.6-1.6H13M6 5h4M6 7.6h2.7',
  ),
  'led-indicator': line(
    'M4.8 10V7.4a3.2 3.2 0 0 1 6.4 0V10M3.8 10h8.4M6.5 10v2.5M9.5 10v4.3M8 1.2v1.3M3.2 3l.9.9M12.8 3l-.9.9',
  ),
  'can-bus': line('M1.5 5h13M1.5 11h13M5 5v6M11 5v6') + dot(5, 5, 1.4) + dot(11, 11, 1.4),
  'safe-recovery': line(
    'M8 1.8 13 3.6v4c0 3-2 5.3-5 6.6-3-1.3-5-3.6-5-6.6v-4zM6 6.2a2.5 2.5 0 1 1-.4 2.5M5.8 4.7v1.7h1.7',
  ),
};

// The mascot seen from above and from the right: front, top and side.
const BLOCK_24 = box(3, 7, 13, 13, 3) + line('M4.5 7.4 7.8 4H18a2.5 2.5 0 0 1 2.5 2.5v9.8L15.6 19.5');
/**
 * The block with eyes on its front, again without a mouth. The eyes are centred on the front and
 * not on the whole picture: 7.2 and 11.8 average 9.5, the middle of the front box from 3 to 16,
 * while the drawn side extends to 20.5. The mouth added by the mascot glyph runs from 7.5 to 11.5
 * and shares that middle, so moving the front means moving all three.
 */
const FACE_24 = BLOCK_24 + eyes(7.2, 11.8, 12.3, 1.1);

/** Every glyph on the 24-unit grid, for larger sizes. */
export const PELM_ICON_PATHS: Record<PelmIconName, string> = {
  'pelm-mascot': FACE_24 + line('M7.5 15.5c1.2 1 2.8 1 4 0') + solid(box(13.6, 16, 4, 4, 0.8)),
  'pelm-wave':
    box(6, 6.5, 10, 10, 2.5) +
    line(
      'M7.2 6.7 9.6 4h7.9A1.5 1.5 0 0 1 19 5.5v7.7l-3.3 2.6M9.2 13.2c1 .8 2.4.8 3.4 0M6 12 2.8 8.5V5M19 11l2.2 3.5M9 16.5V20M13.5 16.5V20',
    ) +
    eyes(9, 12.8, 10.6, 1),
  'pelm-thinking':
    box(3, 9, 13, 12, 3) +
    eyes(7.2, 11.8, 14.2, 1.1) +
    line('M7.5 17.5h4') +
    ring(16.2, 6.8, 1) +
    ring(18.7, 4.6, 1.2) +
    ring(21.2, 2.4, 0.9),
  'pelm-success':
    line('M10 19H6a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3h9a3 3 0 0 1 3 3v3M7.5 13c.9.8 2 1 3 .7') +
    eyes(7.8, 13.2, 9.3, 1.1) +
    ring(17, 17, 4.5) +
    line('m15.1 17.1 1.4 1.4 2.6-2.8'),
  'pelm-alert':
    line(
      'M10 19H6a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3h9a3 3 0 0 1 3 3v2.5M7.5 13.5h3M17 12.5l4.8 8.5h-9.6zM17 15.5v2.2',
    ) +
    eyes(7.8, 13.2, 9.3, 1.1) +
    dot(17, 19.3, 0.8),
  'pelm-sleep':
    box(3, 8, 13, 13, 3) +
    line('M6 13.5c.7.7 1.9.7 2.6 0M10.4 13.5c.7.7 1.9.7 2.6 0M8.7 17h1.6M16.5 2.5h4.5l-4.5 4.5h4.5'),
  'pelm-desktop':
    box(2.5, 3.5, 19, 13, 2.5) +
    line('M2.5 7h19M12 16.5v4M8 20.5h8') +
    box(8, 9, 8, 5, 1.3) +
    eyes(10.4, 13.6, 11.5, 0.9),
  'pelm-arm':
    box(5, 5, 14, 14, 3) +
    eyes(9.3, 14.7, 11, 1.1) +
    line(
      'M10 14.5c1.2 1 2.8 1 4 0M8 2v3M12 2v3M16 2v3M8 19v3M12 19v3M16 19v3M2 8h3M2 12h3M2 16h3M19 8h3M19 12h3M19 16h3',
    ),
  'pelm-server':
    box(3, 3, 18, 7.5, 2) +
    box(3, 13.5, 18, 7.5, 2) +
    line('M6.5 6.8h6M6.5 17.3h6M12 10.5v3') +
    dot(17.3, 6.8, 1.2) +
    dot(17.3, 17.3, 1.2),
  'pelm-board-creator':
    box(3, 3, 18, 18, 2.5) +
    box(6.5, 6.5, 6, 6, 1) +
    ring(16, 16, 2) +
    line('M6.5 16h2M6.5 18.5h2M16 6.5v2M18.5 6.5v2M12.5 10.5H16V14'),
  'arm-board':
    box(2.5, 4, 19, 16, 2.5) +
    box(6.5, 7.5, 6.5, 6.5, 1) +
    line('M18.3 7v1.5M18.3 10.3v1.5M18.3 13.6v1.5M18.3 16.9v.4M13 10.8h2.5') +
    dot(6.5, 17, 1.1),
  'gpio-header':
    box(6, 2, 12, 20, 2) +
    solid(box(8.3, 4.3, 2.4, 2.4, 0.3)) +
    ring(14.5, 5.5, 1.2) +
    ring(9.5, 9.8, 1.2) +
    ring(14.5, 9.8, 1.2) +
    ring(9.5, 14.1, 1.2) +
    dot(14.5, 14.1, 1.3) +
    dot(9.5, 18.4, 1.3) +
    ring(14.5, 18.4, 1.2),
  'jtag-probe': box(2.5, 7, 9.5, 10, 2) + line('M12 12h9M17.8 8.8 21 12l-3.2 3.2M5.5 10v4M8.8 10v4'),
  'serial-uart':
    box(2, 6, 4, 12, 1.3) +
    box(18, 6, 4, 12, 1.3) +
    line('M8.5 9.5h7M13.3 7.3l2.2 2.2-2.2 2.2M15.5 14.8h-7M10.7 12.6l-2.2 2.2L10.7 17'),
  'flash-chip':
    box(5.5, 3.5, 13, 17, 2) + line('M2.5 8h3M2.5 16h3M18.5 8h3M18.5 16h3M13 7.5 10 12.2h4L11 16.8'),
  'cross-compile':
    box(2.5, 3, 8, 8, 1.5) +
    box(13.5, 13, 8, 8, 1.5) +
    line('M10.5 7h7v5.5M15.2 10.3l2.3 2.2 2.3-2.2M3.5 14.5h6'),
  'hardware-doctor':
    box(2.5, 4, 19, 16, 2.5) +
    line('M2.5 13h4.7l2.3-4.3 4 8 2.3-3.7h5.7') +
    dot(5.7, 7.2, 0.9) +
    dot(8.7, 7.2, 0.9),
  'autopilot-helm':
    ring(12, 12, 6.2) + ring(12, 12, 2) + line('M12 2v8M12 14v8M2 12h8M14 12h8M5 5l5.6 5.6M13.4 13.4 19 19'),
  'agent-swarm':
    ring(12, 5.2, 2.8) +
    ring(5.2, 18, 2.8) +
    ring(18.8, 18, 2.8) +
    line('M10.7 7.7 6.5 15.5M13.3 7.7l4.2 7.8M8 18h8'),
  'worktree-branch':
    ring(6, 5, 2.5) + ring(6, 19, 2.5) + box(15, 8.5, 6, 6, 1.3) + line('M6 7.5v9M6 14.5c0-2 1-3 3-3h6'),
  'doc-library': line(
    'M19.5 21H6.8a2.3 2.3 0 0 1-2.3-2.3V5.3A2.3 2.3 0 0 1 6.8 3h12.7zM4.5 18.7a2.3 2.3 0 0 1 2.3-2.3h12.7M8.5 6.8h7M8.5 9.7h7M8.5 12.6h4.5',
  ),
  'led-indicator': line(
    'M7.5 15v-4a4.5 4.5 0 0 1 9 0v4M5.8 15h12.4M10 15v4M14 15v6.5M12 2v2M5 4.5l1.4 1.4M19 4.5l-1.4 1.4',
  ),
  'can-bus': line('M2 8h20M2 16h20M8 8v8M16 8v8') + dot(8, 8, 2) + dot(16, 16, 2),
  'safe-recovery': line(
    'M12 2.5 19.5 5.2v6c0 4.6-3 8.2-7.5 10.3-4.5-2.1-7.5-5.7-7.5-10.3v-6zM9 9.3a3.9 3.9 0 1 1-.7 3.8M8.7 6.9v2.6h2.6',
  ),
};
