import { classNames } from '../classNames';
import './Excerpt.css';

interface ExcerptProps {
  /** Shows the last few lines first, where a question has its options. */
  atEnd?: boolean;
  className?: string;
  children: string;
}

/** Text as it stood in a terminal. Long lines wrap; a long text scrolls. */
export function Excerpt({ atEnd, className, children }: ExcerptProps) {
  return <pre className={classNames('ui-excerpt', atEnd && 'ui-excerpt--at-end', className)}>{children}</pre>;
}
