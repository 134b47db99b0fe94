import type { ReactNode } from 'react';
import './Progress.css';
import { Spinner } from './StatusGlyph';

interface ProgressBarProps {
  /** How much is done; undefined while nobody knows how much there is. */
  value: number | undefined;
  /** How much there is. */
  of?: number;
  label: string;
}

export function ProgressBar({ value, of = 1, label }: ProgressBarProps) {
  const done = value === undefined ? undefined : Math.min(of, Math.max(0, value));
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={done}
      aria-valuemin={0}
      aria-valuemax={done === undefined ? undefined : of}
      className="ui-progress"
    >
      {done === undefined ? (
        <div key="open" className="ui-progress-open" />
      ) : (
        <div style={{ width: `${Math.round((done / of) * 100)}%` }} />
      )}
    </div>
  );
}

/** Says what is being done, once it takes longer than a moment. */
export function Working({ seconds, children }: { seconds?: number; children: ReactNode }) {
  return (
    <div role="status" className="ui-working">
      <Spinner size={14} />
      <span className="ui-working-text">{children}</span>
      {seconds !== undefined && (
        // A screen reader would read out every change.
        <span aria-hidden="true" className="ui-working-time">
          {seconds.toFixed(1)}s
        </span>
      )}
    </div>
  );
}

/** Grey lines in place of content whose shape is known; each number is a width in percent. */
export function Skeleton({ lines }: { lines: readonly number[] }) {
  return (
    <div aria-hidden="true" className="ui-skeleton">
      {lines.map((width, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines have no identity but their place
        <div key={index} style={{ width: `${width}%` }} />
      ))}
    </div>
  );
}
