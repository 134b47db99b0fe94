/*
 * Shows a picked element as a heading with a list of facts below. Empty strings are dropped like
 * null and undefined, and labels serve as React keys, so they must differ within one card.
 */
import type { ReactNode } from 'react';

interface SelectionCardProps {
  name: string;
  beside: ReactNode;
  /** Those without a value are left out. */
  facts: [label: string, value: string | null | undefined][];
}

/** The picked element. */
export function SelectionCard({ name, beside, facts }: SelectionCardProps) {
  return (
    <div className="inspect-selection">
      <header>
        <b>{name}</b>
        {beside}
      </header>
      <dl>
        {facts
          .filter(([, value]) => value)
          .map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>
                <code>{value}</code>
              </dd>
            </div>
          ))}
      </dl>
    </div>
  );
}
