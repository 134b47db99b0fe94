/*
 * Builds on the browser's own `details` element, which keeps the open state, so no React state is
 * needed.
 */
import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import './Disclosure.css';

interface DisclosureProps {
  title: ReactNode;
  className?: string;
  /**
   * Called each time it opens, not when it closes, with the element itself, so that the caller can
   * work on what has unfolded.
   */
  onOpen?: (disclosure: HTMLDetailsElement) => void;
  children: ReactNode;
}

/** A line that unfolds what most readers can do without. It starts closed. */
export function Disclosure({ title, className, onOpen, children }: DisclosureProps) {
  return (
    <details
      className={classNames('ui-disclosure', className)}
      onToggle={({ currentTarget }) => currentTarget.open && onOpen?.(currentTarget)}
    >
      <summary>
        <ChevronRight aria-hidden="true" />
        {title}
      </summary>
      <div className="ui-disclosure-body">{children}</div>
    </details>
  );
}
