import type { Image } from 'node-screenshots';
import type { CaptureSourceInfo } from '../types';
import { thumbnail } from './thumbnail';

interface Source {
  id: string;
  name: string;
  capture(): Promise<Image>;
}

/** Every screen and every window of the system, with a picture where it shows one. */
export async function captureSources(limit: { width: number; height: number }): Promise<CaptureSourceInfo[]> {
  // A native module that few starts need.
  const { Monitor, Window } = await import('node-screenshots');
  const sources: Source[] = [
    ...Monitor.all().map((screen) => ({
      id: `screen:${screen.id()}`,
      name: screen.name(),
      capture: () => screen.captureImage(),
    })),
    ...Window.all().map((window) => ({
      id: `window:${window.id()}`,
      name: window.title(),
      capture: () => window.captureImage(),
    })),
  ];
  return Promise.all(
    sources.map(async ({ id, name, capture }) => ({
      id,
      name,
      // A minimised window has nothing to show.
      thumbnail: await capture().then(
        (image) => shrink(image, limit),
        () => null,
      ),
    })),
  );
}

async function shrink(image: Image, limit: { width: number; height: number }) {
  return thumbnail({ width: image.width, height: image.height, pixels: await image.toRaw() }, limit);
}
