import { type ReactNode, type UIEvent, useLayoutEffect, useRef } from 'react';
import { SheetNote } from './blocks';

/** As the only child of a sheet. Give it a `key` when it shows another log, so that it starts at the end again. */
export function LogView({ text, empty }: { text: string; empty: ReactNode }) {
  return text ? <FollowingLog text={text} /> : <SheetNote>{empty}</SheetNote>;
}

/** Stays at the newest line until the reader scrolls up. */
function FollowingLog({ text }: { text: string }) {
  const log = useRef<HTMLPreElement>(null);
  const lastEnd = useRef(0);
  const follows = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: new text moves the end
  useLayoutEffect(() => {
    const element = log.current;
    if (!element) return;
    const follow = () => {
      if (!follows.current) return;
      element.scrollTop = element.scrollHeight;
      lastEnd.current = element.scrollTop;
    };
    follow();
    const size = new ResizeObserver(follow);
    size.observe(element);
    return () => size.disconnect();
  }, [text]);

  // The event of our own scrolling comes late, when the end may have moved again.
  const notePlace = ({ currentTarget: { scrollTop, scrollHeight, clientHeight } }: UIEvent) => {
    follows.current =
      scrollTop + clientHeight >= scrollHeight - 4 || (follows.current && scrollTop >= lastEnd.current);
  };
  return (
    <pre ref={log} className="dock-log" onScroll={notePlace}>
      {text}
    </pre>
  );
}
