import type { PageReceiver, Parcel } from './port';

/** Runs in a worker, which the page has started for this. */
export function openCourier(): Pick<PageReceiver, 'stream'> {
  const waiting = new Map<number, () => void>();
  let nextId = 1;
  addEventListener('message', ({ data }: MessageEvent<number>) => {
    waiting.get(data)?.();
    waiting.delete(data);
  });
  return {
    stream(...text) {
      const parcel: Parcel = { id: nextId++, text };
      postMessage(parcel);
      return new Promise((taken) => waiting.set(parcel.id, taken));
    },
  };
}
