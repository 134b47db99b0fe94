import type { PtyStatus } from '../../shared/terminals/records';
import { classNames } from '../classNames';
import { StatusGlyph } from './StatusGlyph';
import { STATUS_META, STATUS_NEEDS_USER } from './statusMeta';
import './TerminalStatus.css';
import { tooltip } from '../layers/tooltip';

interface TerminalStatusProps {
  status: PtyStatus;
  /** A quiet shell counts as running or as waiting for input: nothing moves for that. */
  isShell?: boolean;
  compact?: boolean;
}

/** The state of a terminal: glyph and word on its tint, or the glyph alone where many stand together. */
export function TerminalStatus({ status, isShell = false, compact = false }: TerminalStatusProps) {
  const { label: name, tone } = STATUS_META[status];
  const label = name();
  return (
    <span
      role="img"
      aria-label={label}
      data-status={status}
      {...tooltip(label)}
      className={classNames(
        'ui-status',
        compact ? 'ui-status--compact' : `ui-status--${tone}`,
        compact && STATUS_NEEDS_USER.has(status) && 'ui-status--needs-user',
        isShell && 'ui-status--shell',
      )}
    >
      <StatusGlyph status={status} size={compact ? 16 : 14} />
      {!compact && label}
    </span>
  );
}
