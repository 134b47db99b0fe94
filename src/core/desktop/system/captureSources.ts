import type { Image, Monitor, Window } from 'node-screenshots';
import type { Capturable } from '../types';
import { thumbnail } from './thumbnail';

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
      return image && thumbnail(await pixelsOf(image), limit);
    },
  };
}

async function pixelsOf(image: Image) {
  return { width: image.width, height: image.height, pixels: await image.toRaw() };
}
