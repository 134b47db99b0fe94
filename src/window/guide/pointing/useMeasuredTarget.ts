import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { type HubLink, hubModalStateAtom } from '../../hub/hubLink';
import {
  type Anchor,
  bringIntoView,
  type MeasuredTarget,
  measureElementWithPadding,
  resolveVisibleElement,
  sameMeasuredTarget,
} from './geometry';
import { Measuring, type Pass } from './measuring';

interface Schedule {
  idPrefix: string;
  passes: readonly Pass[];
  /** Scrolls a control of the window into view; those of the hub page always are. */
  scrollsWindow: boolean;
  /** The ring glides from one control to the next, instead of appearing anew. */
  glides: boolean;
}

const SCHEDULES = {
  tour: {
    idPrefix: 'tour',
    passes: [
      { at: 'once', scroll: true },
      { at: 'frame' },
      { at: 120, scroll: true },
      { at: 380 },
      { at: 700 },
    ],
    scrollsWindow: true,
    glides: true,
  },
  hint: {
    idPrefix: 'hint',
    passes: [{ at: 'once', scroll: true }, { at: 160 }, { at: 450 }, { at: 850 }],
    scrollsWindow: false,
    glides: false,
  },
  overview: {
    idPrefix: 'pov',
    passes: [{ at: 'once', scroll: true }, { at: 120 }],
    scrollsWindow: true,
    glides: true,
  },
} satisfies Record<string, Schedule>;

interface Options {
  /** Another key starts the schedule anew, also for the same control. */
  key?: string | number;
  /** While the hub page can be asked, no place in the window stands in for its control. */
  hubOnly?: boolean;
}

/** Where a control of the window or of the hub page is, kept up to date; null while it cannot be found. */
export function useMeasuredTarget(
  hub: HubLink,
  anchor: Anchor | null | undefined,
  layer: keyof typeof SCHEDULES,
  { key, hubOnly = false }: Options = {},
): MeasuredTarget | null {
  const [target, setTarget] = useState<MeasuredTarget | null>(null);
  const { mode } = useAtomValue(hubModalStateAtom);
  const { targetSelector, fallbackSelector, iframeSelector } = anchor ?? {};

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key and the hub's dialog start the schedule anew
  useEffect(() => {
    const { idPrefix, passes, scrollsWindow, glides } = SCHEDULES[layer];
    if (targetSelector === undefined || !glides) setTarget(null);
    if (targetSelector === undefined) return;
    const inWindow = () => resolveVisibleElement({ targetSelector, fallbackSelector });
    const standIn = () => (hubOnly ? null : measureElementWithPadding(inWindow()));
    const hold = (next: MeasuredTarget | null) => setTarget((held) => newer(held, next));

    const measuring = new Measuring(hub, {
      idPrefix,
      passes,
      inHub: iframeSelector ? { selector: iframeSelector } : undefined,
      measure(scroll) {
        if (measuring.askHub(scroll)) {
          const meanwhile = standIn();
          setTarget((held) => (held?.iframeSelector === iframeSelector ? held : newer(held, meanwhile)));
          return;
        }
        const element = inWindow();
        if (element && scroll && scrollsWindow) bringIntoView(element, 'smooth');
        measuring.watch(element);
        hold(measureElementWithPadding(element));
      },
      onHubAnswer: (answered) => hold(answered ?? standIn()),
    });
    measuring.start();
    return () => measuring.stop();
  }, [hub, layer, targetSelector, fallbackSelector, iframeSelector, hubOnly, key, mode]);

  return anchor ? target : null;
}

const newer = (held: MeasuredTarget | null, next: MeasuredTarget | null) =>
  sameMeasuredTarget(held, next) ? held : next;
