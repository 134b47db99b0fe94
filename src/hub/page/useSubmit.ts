import { useState } from 'react';
import { errorText } from '../../shared/errorText';

/** One request of a dialog at a time: `submit` takes what answers why it was refused, or nothing. */
export function useSubmit() {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const submit = async (work: () => Promise<string | undefined>) => {
    setBusy(true);
    setError(undefined);
    // A file that the user has chosen may be gone by now.
    setError(await work().catch(errorText));
    setBusy(false);
  };
  return { isBusy, error, setError, submit };
}
