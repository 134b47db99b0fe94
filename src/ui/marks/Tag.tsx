import type { HTMLAttributes, ReactNode } from 'react';
import { classNames } from '../classNames';
import type { Tone } from './statusMeta';
import './Tag.css';
import { tooltip as tooltipAttributes } from '../layers/tooltip';

interface TagProps extends HTMLAttributes<HTMLSpanElement> {
  /** "outline" is for what a thing is, the tones for how it does. */
  tone?: Tone | 'accent' | 'outline';
  icon?: ReactNode;
  tooltip?: string;
}

/** A short word about the thing it stands beside; never a button. */
export function Tag({ tone = 'idle', icon, tooltip, className, children, ...rest }: TagProps) {
  return (
    <span
      {...tooltipAttributes(tooltip)}
      {...rest}
      className={classNames('ui-tag', `ui-tag--${tone}`, className)}
    >
      {icon}
      {children}
    </span>
  );
}

interface CountProps extends HTMLAttributes<HTMLSpanElement> {
  /** The things counted wait for the user. */
  waiting?: boolean;
}

export function Count({ waiting, className, ...rest }: CountProps) {
  return <span {...rest} className={classNames('ui-count', waiting && 'ui-count--waiting', className)} />;
}

/** A key or a chord, as it is written on the keyboard. */
export function KeyLabel({ children }: { children: ReactNode }) {
  return <kbd className="ui-key">{children}</kbd>;
}
