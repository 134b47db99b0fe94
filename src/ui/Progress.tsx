import type { ReactNode } from 'react';
import './Progress.css';
import { Spinner } from './StatusGlyph';

/** How much of a job is done, from 0 to 1. */
export function ProgressBar({ value, label }: { value: number; label: string }) {
  const percent = Math.round(Math.min(1, Math.max(0, value)) * 100);
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
      aria-valuemin={0}
      aria-valuemax={100}
      className="ui-progress"
    >
      <div style={{ width: `${percent}%` }} />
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
