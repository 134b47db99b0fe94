import { Minus, Plus } from 'lucide-react';
import { useState } from 'react';
import { say } from '../../shared/language';
import './NumberField.css';
import { tooltip } from '../layers/tooltip';
import { useWhenGone } from '../useWhenGone';

interface NumberFieldProps {
  value: number;
  /** May resolve when the value is stored: until then the field shows it, and a next step starts from it. */
  onChange: (value: number) => unknown;
  min?: number;
  max?: number;
  step?: number;
  /** How many are kept. Adding 0.1 ten times must not end in 0.9999999999999999. */
  decimals?: number;
  /** Stands outside the frame, such as "px". */
  unit?: string;
  id?: string;
  disabled?: boolean;
  'aria-label'?: string;
}

/** Minus, value, plus. A typed value counts on Enter, or when the field is left or goes away; none is 0. */
export function NumberField(props: NumberFieldProps) {
  const {
    value,
    onChange,
    min = -Infinity,
    max = Infinity,
    step = 1,
    decimals = 10,
    unit,
    disabled,
    ...rest
  } = props;
  const [draft, setDraft] = useState<string | null>(null);
  const [asked, setAsked] = useState<{ value: number } | null>(null);
  const current = asked?.value ?? value;

  const change = async (next: number) => {
    setDraft(null);
    const within = Math.min(max, Math.max(min, Math.round(next * 10 ** decimals) / 10 ** decimals));
    if (!Number.isFinite(within) || within === current) return;
    const asking = { value: within };
    setAsked(asking);
    await onChange(within);
    setAsked((latest) => (latest === asking ? null : latest));
  };
  const stepTo = (direction: number) => change(Number(draft ?? current) + direction * step);
  const commit = () => {
    if (draft !== null) change(Number(draft));
  };
  useWhenGone(commit);

  return (
    <span className="ui-number">
      <span className="ui-number-frame">
        <button
          type="button"
          tabIndex={-1}
          aria-label={say('Decrease')}
          {...tooltip(say('Decrease by {p0}', { p0: step }))}
          disabled={disabled || current <= min}
          onClick={() => stepTo(-1)}
        >
          <Minus />
        </button>
        <input
          type="text"
          autoComplete="off"
          inputMode="decimal"
          role="spinbutton"
          aria-valuenow={current}
          {...rest}
          disabled={disabled}
          value={draft ?? String(current)}
          onChange={(event) => setDraft(event.target.value)}
          onBlur={commit}
          onKeyDown={(event) => {
            if (event.key === 'Enter') commit();
            if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
            event.preventDefault();
            stepTo(event.key === 'ArrowUp' ? 1 : -1);
          }}
        />
        <button
          type="button"
          tabIndex={-1}
          aria-label={say('Increase')}
          {...tooltip(say('Increase by {p0}', { p0: step }))}
          disabled={disabled || current >= max}
          onClick={() => stepTo(1)}
        >
          <Plus />
        </button>
      </span>
      {unit && <span className="ui-number-unit">{unit}</span>}
    </span>
  );
}
