import { useEffect, useEffectEvent } from 'react';

const GIVE_UP_MS = 100_000;

/**
 * One kind of request that a dock repeats. A browser opens six connections to the backend and no more, so polls that
 * pile up behind a silent board would keep a press on Stop waiting.
 */
export class Fetcher {
  private readonly open = new Set<{ subject: string }>();

  /** `subject` says what is asked about now; a request about something else holds no tick back. */
  constructor(
    private readonly request: (signal: AbortSignal) => Promise<void>,
    private readonly subject: () => string = () => '',
  ) {}

  /** For timers: does nothing while the last request is unanswered. */
  tick(): void {
    const subject = this.subject();
    if (![...this.open].some((open) => open.subject === subject)) void this.now();
  }

  /** After an action or a press. */
  async now(): Promise<void> {
    const open = { subject: this.subject() };
    const ending = new AbortController();
    const limit = setTimeout(() => ending.abort(), GIVE_UP_MS);
    this.open.add(open);
    try {
      await this.request(ending.signal);
    } finally {
      clearTimeout(limit);
      this.open.delete(open);
    }
  }
}

interface Schedule {
  isOn: boolean;
  /** Without it there is only the tick at the start. */
  periodMs?: number;
  /** The schedule starts anew, with a tick at once, when one of these changes. */
  restartOn?: readonly (string | number | boolean | null | undefined)[];
}

export function usePoll(tick: () => void, { isOn, periodMs, restartOn = [] }: Schedule): void {
  const tickNow = useEffectEvent(tick);
  const occasion = JSON.stringify(restartOn);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new occasion is a reason to start anew
  useEffect(() => {
    if (!isOn) return;
    tickNow();
    if (periodMs === undefined) return;
    const timer = setInterval(() => tickNow(), periodMs);
    return () => clearInterval(timer);
  }, [isOn, periodMs, occasion]);
}
