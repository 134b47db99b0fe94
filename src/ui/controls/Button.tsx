import type { ButtonHTMLAttributes, ReactNode, Ref } from 'react';
import './Button.css';
import { classNames } from '../classNames';
import { tooltip as tooltipAttributes } from '../layers/tooltip';
import { Spinner } from '../marks/StatusGlyph';

/**
 * "primary" once a view or dialog, last on the right. "answer" answers a waiting agent where its question
 * stands in full. "delete" is the final confirmation of something that cannot be undone.
 */
export type ButtonLook = 'default' | 'primary' | 'plain' | 'answer' | 'danger' | 'delete';

export interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  look?: ButtonLook;
  /** "large" is for the one action of an empty page. */
  size?: 'small' | 'normal' | 'large';
  icon?: ReactNode;
  /** Shows the ring of dots in place of the icon and takes no presses. */
  busy?: boolean;
  tooltip?: string;
  shortcut?: string;
  ref?: Ref<HTMLButtonElement>;
}

export function Button(props: ButtonProps) {
  const {
    look = 'default',
    size = 'normal',
    icon,
    busy,
    tooltip,
    shortcut,
    className,
    children,
    ...rest
  } = props;
  return (
    <button
      type="button"
      aria-busy={busy || undefined}
      {...tooltipAttributes(tooltip, shortcut)}
      {...rest}
      disabled={rest.disabled || busy}
      className={classNames('ui-button', `ui-button--${look}`, `ui-button--${size}`, className)}
    >
      {busy ? <Spinner size={14} /> : icon}
      {children}
    </button>
  );
}

export interface IconButtonProps extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'children'> {
  /** The accessible name, and the tooltip unless that says more. */
  label: string;
  icon: ReactNode;
  /** "row" is for the quiet tools of a row. */
  size?: 'row' | 'normal';
  tooltip?: string;
  shortcut?: string;
  busy?: boolean;
  ref?: Ref<HTMLButtonElement>;
}

export function IconButton(props: IconButtonProps) {
  const { label, icon, size = 'normal', tooltip = label, shortcut, busy, className, ...rest } = props;
  return (
    <button
      type="button"
      aria-label={label}
      aria-busy={busy || undefined}
      {...tooltipAttributes(tooltip, shortcut)}
      {...rest}
      disabled={rest.disabled || busy}
      className={classNames('ui-icon-button', `ui-icon-button--${size}`, className)}
    >
      {busy ? <Spinner size={14} /> : icon}
    </button>
  );
}
