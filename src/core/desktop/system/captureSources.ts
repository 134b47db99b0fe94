/*
 * Lists monitors and windows as things that can be captured, with ids such as `screen:1` that keep
 * the two kinds apart. No picture is taken until `capture` is called, which turns the native image
 * into raw pixels and then a thumbnail.
 */
import type { Image, Monitor, Window } from 'node-screenshots';
import type { Capturable } from '../types';
import { type Picture, thumbnail } from './thumbnail';

export async function captureSources(): Promise<Capturable[]> {
  // A native module that few starts need.
  const { Monitor, Window } = await import('node-screenshots');
  return [
    ...Monitor.all().map((screen) => describe(`screen:${screen.id()}`, screen.name(), screen)),
    ...Window.all().map((window) => describe(`window:${window.id()}`, window.title(), window)),
  ];
}

function describe(id: string, name: string, source: Monitor | Window): Capturable {
  return {
    id,
    name,
    async capture(limit) {
      const image = await source.captureImage().catch(() => undefined);
      const picture = image && (await pixelsOf(image));
      // A capture that failed and one that is all black both end as undefined.
      return picture && !isBlack(picture) ? thumbnail(picture, limit) : undefined;
    },
  };
}

async function pixelsOf(image: Image) {
  return { width: image.width, height: image.height, pixels: await image.toRaw() };
}

/** That is all that X11 without a compositor keeps of a window behind another. */
function isBlack({ pixels }: Picture): boolean {
  // Each step of four is one pixel, whose fourth byte is ignored; no pixels at all count as black.
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at] || pixels[at + 1] || pixels[at + 2]) return false;
  }
  return true;
}
