import type { HTMLAttributes, ReactNode } from 'react';
import './Chip.css';
import { classNames } from '../classNames';
import { tooltip as tooltipAttributes } from '../layers/tooltip';

interface ChipProps extends HTMLAttributes<HTMLSpanElement> {
  icon: ReactNode;
  tooltip?: string;
}

/** A quiet fact with its icon, such as a branch or a folder. It is shown whole or not at all. */
export function Chip({ icon, tooltip, className, children, ...rest }: ChipProps) {
  return (
    <span {...tooltipAttributes(tooltip)} {...rest} className={classNames('ui-chip', className)}>
      {icon}
      {children}
    </span>
  );
}
