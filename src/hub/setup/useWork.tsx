import { type ReactNode, useState } from 'react';
import { Message, Working } from '../../ui';
import type { Outcome } from './boardSetup';

/** One piece of work at a time, with a line that says what is being done and how it ended. */
export function useWork(): {
  isBusy: boolean;
  line: ReactNode;
  run: (text: string, work: () => Promise<Outcome>) => Promise<void>;
} {
  const [working, setWorking] = useState<string>();
  const [outcome, setOutcome] = useState<Outcome>();
  const run = async (text: string, work: () => Promise<Outcome>) => {
    setOutcome(undefined);
    setWorking(text);
    setOutcome(await work());
    setWorking(undefined);
  };
  const line = working ? (
    <Working>{working}</Working>
  ) : (
    outcome && (
      <Message tone={outcome.ok ? 'ok' : 'err'} onDismiss={() => setOutcome(undefined)}>
        {outcome.text}
      </Message>
    )
  );
  return { isBusy: working !== undefined, line, run };
}
