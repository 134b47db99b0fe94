import type { Session } from '../protocol/connection';
import { within } from '../timeLimit';
import type { Bounds } from '../types';

const LIMIT_MS = 10_000;

/** A PNG of a part of the page, in the screen's pixels but no wider than `maxWidth` of them. */
export async function capturePage(session: Session, area: Bounds, maxWidth = Number.POSITIVE_INFINITY) {
  const { result } = await session.send('Runtime.evaluate', { expression: 'devicePixelRatio' });
  const { cssVisualViewport } = await session.send('Page.getLayoutMetrics');
  const zoom = cssVisualViewport.zoom ?? 1;
  const clip = { x: area.x * zoom, y: area.y * zoom, width: area.width * zoom, height: area.height * zoom };
  const scale = Math.min(1, maxWidth / (area.width * Number(result.value)));
  const picture = session.send('Page.captureScreenshot', { clip: { ...clip, scale } });
  const png = Buffer.from((await within(LIMIT_MS, picture, 'The picture')).data, 'base64');
  return { png, width: png.readUInt32BE(16), height: png.readUInt32BE(20) };
}
