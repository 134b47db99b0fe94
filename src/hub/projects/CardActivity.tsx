/*
 * Shows one activity on a project card: a running clock while it works, then a message that can be
 * dismissed, with the output if there is some. The clock counts from the moment WorkingSince is
 * mounted, and its timer ends when that is unmounted.
 */
import { useEffect, useState } from 'react';
import { CardPart, Message, Working } from '../../ui';
import type { Activity } from '../page/state';

/** What is being done with the project, or how it ended and what the programs wrote. */
export function CardActivity({ activity, onDismiss }: { activity: Activity; onDismiss: () => void }) {
  if (activity.state === 'working') {
    return (
      <CardPart>
        <WorkingSince>{activity.text}</WorkingSince>
      </CardPart>
    );
  }
  const { state, text, output } = activity;
  return (
    <CardPart className="card-result">
      <Message tone={state === 'done' ? 'ok' : 'err'} onDismiss={onDismiss}>
        {text}
      </Message>
      {output && <Output text={output} />}
    </CardPart>
  );
}

function WorkingSince({ children }: { children: string }) {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    // Each tick measures against this start instead of adding up, so late ticks, as in a hidden
    // tab, do not make the clock run slow.
    const start = Date.now();
    const timer = setInterval(() => setSeconds((Date.now() - start) / 1000), 100);
    return () => clearInterval(timer);
  }, []);
  return <Working seconds={seconds}>{children}</Working>;
}

function Output({ text }: { text: string }) {
  return (
    <pre ref={scrollToEnd} className="card-output">
      {text}
    </pre>
  );
}

/** The newest line comes first into sight. */
function scrollToEnd(log: HTMLPreElement | null) {
  // React passes null when the element goes. As a ref that stays the same function, this runs on
  // mount and not on each render, so it does not undo the reader's own scrolling.
  if (log) log.scrollTop = log.scrollHeight;
}
