import { type ReactNode, useState } from 'react';
import { Button, type ButtonProps, Message, Working } from '../../ui';
import type { Outcome } from './boardSetup';

type Task = () => Promise<Outcome>;

interface Work {
  isBusy: boolean;
  line: ReactNode;
  run: (text: string, task: Task) => Promise<void>;
}

/** One piece of work at a time, with a line that says what is being done and how it ended. */
export function useWork(): Work {
  const [working, setWorking] = useState<string>();
  const [outcome, setOutcome] = useState<Outcome>();
  const run = async (text: string, task: Task) => {
    setOutcome(undefined);
    setWorking(text);
    setOutcome(await task());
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

interface WorkButtonProps extends ButtonProps {
  work: Work;
  /** What the line says meanwhile. */
  doing: string;
  task: Task;
}

export function WorkButton({ work, doing, task, ...button }: WorkButtonProps) {
  return <Button size="small" {...button} disabled={work.isBusy} onClick={() => work.run(doing, task)} />;
}
