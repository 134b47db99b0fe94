import { type InputHTMLAttributes, type ReactNode, type Ref, useEffect, useRef } from 'react';
import { classNames } from '../classNames';
import './Toggle.css';
import { tooltip as tooltipAttributes } from '../layers/tooltip';

interface ToggleProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'onChange' | 'type' | 'checked'> {
  checked: boolean;
  onChange: (checked: boolean) => void;
  tooltip?: string;
  /** The text beside it is part of the target; without one, give an `aria-label`. */
  children?: ReactNode;
}

export function TickBox({ mixed = false, ...toggle }: ToggleProps & { mixed?: boolean }) {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (input.current) input.current.indeterminate = mixed;
  }, [mixed]);
  return <Toggle kind="tick" type="checkbox" inputRef={input} {...toggle} />;
}

/** One of several inputs that share a `name`. */
export function Radio(toggle: ToggleProps) {
  return <Toggle kind="radio" type="radio" {...toggle} />;
}

/** Takes effect at once, where a tick box waits for the form. */
export function Switch(toggle: ToggleProps) {
  return <Toggle kind="switch" type="checkbox" role="switch" {...toggle} />;
}

interface ToggleParts extends ToggleProps {
  kind: 'tick' | 'radio' | 'switch';
  type: 'checkbox' | 'radio';
  inputRef?: Ref<HTMLInputElement>;
}

function Toggle({ kind, inputRef, onChange, tooltip, className, children, ...rest }: ToggleParts) {
  return (
    <label className={classNames('ui-toggle', className)} {...tooltipAttributes(tooltip)}>
      <input
        ref={inputRef}
        {...rest}
        onChange={(event) => onChange(event.target.checked)}
        className={`ui-${kind}`}
      />
      {children && <span>{children}</span>}
    </label>
  );
}
