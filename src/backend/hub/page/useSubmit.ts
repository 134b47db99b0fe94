import { useState } from 'react';

/** One request of a dialog at a time: `submit` takes what answers why it was refused, or nothing. */
export function useSubmit() {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const submit = async (work: () => Promise<string | undefined>) => {
    setBusy(true);
    setError(undefined);
    setError(await work());
    setBusy(false);
  };
  return { isBusy, error, setError, submit };
}
