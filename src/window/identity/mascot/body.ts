/*
 * Draws the figure as SVG text: limbs, block, face and lamp, or for one variant the block in three
 * pieces. Joining order is painting order, so the limbs come first and the block covers their
 * upper ends. Movable shapes carry a class made of the scope and a part name, which the motion
 * rules use to find them. Gradient fills use ids with the same scope, so the picture has to define
 * them under it.
 */
import { buildFaceMarkup } from './faces';
import { COLORS, filled, line, outlined, part } from './shapes';
import type { MascotVariantId, PelmMascotVariant } from './variants';

const SILHOUETTE =
  'M24 55q0-5.5 4-9.2l13-12q4-3.8 9-3.8h42a13 13 0 0 1 13 13v38q0 5.5-4 9.2l-13 12q-4 3.8-9 3.8H37a13 13 0 0 1-13-13Z';
const FRONT = 'M24 55a13 13 0 0 1 13-13h42a13 13 0 0 1 13 13v38a13 13 0 0 1-13 13H37a13 13 0 0 1-13-13Z';
/**
 * Its left edge, at about x 88, runs under the front, which reaches 92 and is painted later, so no
 * gap opens between them.
 */
const SIDE = 'M88.2 45.8l13-12A13 13 0 0 1 105 43v38q0 5.5-4 9.2l-13 12Z';

/** The figure. Its arms hang straight down, behind the block: a pose turns them out. */
export function buildBodyMarkup(id: MascotVariantId, scope: string, variant: PelmMascotVariant): string {
  const face = buildFaceMarkup(id, scope);
  const led = buildLed(scope, variant.ledColor);
  const legs = limb(scope, 'leg-l', 36, 96, 15, 22) + limb(scope, 'leg-r', 64, 96, 15, 22);
  // The legs stay outside the pieces and so stand still while the block breaks; each arm goes with
  // its half.
  if (id === 'fail-crumble') return part(scope, 'root', legs + buildPieces(scope, face, led));
  const block =
    filled(SILHOUETTE, COLORS.white) +
    filled(SIDE, `url(#${scope}-side)`) +
    outlined(FRONT, `url(#${scope}-${id === 'thinking-overheat' ? 'hot' : 'front'})`) +
    outlined(SILHOUETTE);
  return part(
    scope,
    'root',
    leftArm(scope) + rightArm(scope) + legs + part(scope, 'body', block + face + led),
  );
}

const buildLed = (scope: string, color: string) =>
  `<rect x="71" y="85" width="16" height="16" rx="4.5" fill="${COLORS.ink}" stroke="none"/>` +
  `<rect class="${scope}-led" x="73.8" y="87.8" width="10.4" height="10.4" rx="2" fill="${color}" stroke="none"/>`;

/**
 * Each limb turns about a point set in SHARED_MOTIONS, 6 below its top: the left arm's middle is
 * 20.5 + 6.5 = 27 and its top 67, hence the pivot 27, 73. Move a limb and its pivot together.
 */
const limb = (scope: string, name: string, x: number, y: number, width: number, length: number) =>
  `<rect class="${scope}-${name}" x="${x}" y="${y}" width="${width}" height="${length}" rx="${width / 2}" fill="${COLORS.white}"/>`;

const leftArm = (scope: string) => limb(scope, 'arm-l', 20.5, 67, 13, 33);
const rightArm = (scope: string) => limb(scope, 'arm-r', 95.5, 63, 13, 33);

/**
 * Continues a path from 66, 42 and ends at 66, 106, where both outer edges take over and lead back
 * to the start.
 */
const CRACK = 'L62 53l7 11-6 11 5 10-6 10 4 11';
const LID = 'M28 45.8l13-12q4-3.8 9-3.8h42q5.4 0 9.2 3.8l-13 12Z';
const LEFT_EDGE = 'H37a13 13 0 0 1-13-13V55a13 13 0 0 1 13-13h29';
const RIGHT_EDGE = 'H79a13 13 0 0 0 13-13V55a13 13 0 0 0-13-13H66';

/** The block in three pieces. Their broken edges show only while they are apart. */
function buildPieces(scope: string, face: string, led: string): string {
  const half = (edge: string) =>
    filled(`M66 42${CRACK}${edge}Z`, `url(#${scope}-front)`) +
    // Two fills that only touch would leave a hairline.
    line(`M66 42${CRACK}`, `url(#${scope}-front)`, 2) +
    outlined(`M66 106${edge}`) +
    part(scope, 'crack-edge', outlined(`M66 42${CRACK}`));
  const side = outlined(SIDE, `url(#${scope}-side)`);
  // The face is a second group named piece-left: it flies with the left half by the same rule, yet
  // is painted after the right half and the crack.
  return (
    part(scope, 'piece-top', outlined(LID, COLORS.white)) +
    part(scope, 'piece-left', leftArm(scope) + half(LEFT_EDGE)) +
    part(scope, 'piece-right', rightArm(scope) + side + half(RIGHT_EDGE) + led) +
    part(scope, 'crack-line', line(`M66 42${CRACK}`, COLORS.red)) +
    part(scope, 'piece-left', face)
  );
}
