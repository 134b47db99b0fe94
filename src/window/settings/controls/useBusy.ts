import { useState } from 'react';

/** Whether some work runs, and what runs it. */
export function useBusy(): [isBusy: boolean, run: (work: Promise<unknown>) => Promise<void>] {
  const [isBusy, setBusy] = useState(false);
  const run = async (work: Promise<unknown>) => {
    setBusy(true);
    await work.finally(() => setBusy(false));
  };
  return [isBusy, run];
}
