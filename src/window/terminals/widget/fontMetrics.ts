const canvas = new OffscreenCanvas(1, 1).getContext('2d');

/**
 * The widget multiplies the height that a font asks for; a line height is meant as a multiple of the font size.
 * Lines are never lower than the font asks for.
 */
export function widgetLineHeight(fontFamily: string, fontSize: number, lineHeight: number): number {
  if (!canvas) return lineHeight;
  canvas.font = `${fontSize}px ${fontFamily}`;
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = canvas.measureText('W');
  const natural = Math.ceil((fontBoundingBoxAscent + fontBoundingBoxDescent) * devicePixelRatio);
  const wanted = Math.round(fontSize * lineHeight * devicePixelRatio);
  // The widget rounds down, so a hair more keeps it from losing a pixel.
  return Math.max(1, (wanted + 0.01) / natural);
}

/** Settles once the fonts that terminals are drawn with can be measured. */
export async function loadTerminalFont(fontFamily: string): Promise<void> {
  await Promise.allSettled(['', 'bold '].map((weight) => document.fonts.load(`${weight}16px ${fontFamily}`)));
}
