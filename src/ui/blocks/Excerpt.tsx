import { classNames } from '../classNames';
import './Excerpt.css';

/** Text as it stood in a terminal. Long lines wrap; a long text scrolls. */
export function Excerpt({ className, children }: { className?: string; children: string }) {
  return <pre className={classNames('ui-excerpt', className)}>{children}</pre>;
}
