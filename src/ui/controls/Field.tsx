/*
 * Gives text inputs, text areas and drop-down lists a common frame of label, control and a line
 * below. `Field` works out the ids and hands them as ties to a function that draws the control, so
 * that label and explanation point to the right element. The three labelled controls pass their
 * frame members to `Field` and the other attributes to the native element. The search field stands
 * apart, without frame or ties. Callers get the new value from `onChange`, not the event.
 */
import { ChevronDown, CircleAlert, Search, X } from 'lucide-react';
import {
  type InputHTMLAttributes,
  type ReactNode,
  type Ref,
  type SelectHTMLAttributes,
  type TextareaHTMLAttributes,
  useId,
} from 'react';
import { say } from '../../shared/language';
import { classNames } from '../classNames';
import { IconButton } from './Button';
import './Field.css';

/** What a labelled control shows around itself. */
export interface FieldFrame {
  label?: ReactNode;
  /** Why the value cannot be used; stands below the control. */
  error?: ReactNode;
  /** A quiet line below the control. */
  note?: ReactNode;
}

/** What ties a control to its label, note and error. */
export interface FieldTies {
  id: string;
  'aria-describedby'?: string;
  'aria-invalid'?: true;
}

interface FieldProps extends FieldFrame {
  id?: string;
  className?: string;
  /**
   * A function rather than an element, because the control has to put the ties on itself.
   */
  children: (ties: FieldTies) => ReactNode;
}

/** Label above, control, and below it the reason why its value is refused. */
export function Field({ label, error, note, id, className, children }: FieldProps) {
  // Called even if an `id` is given, since hooks must run on every render.
  const ownId = useId();
  const controlId = id ?? ownId;
  // An error displaces the note; once the error is gone, the note is back.
  const below = error || note;
  // With the id "branch" and an error, the control is described by "branch-below", the id of the
  // line under it. With neither error nor note that line is not drawn, so nothing may refer to it.
  const control = children({
    id: controlId,
    'aria-describedby': below ? `${controlId}-below` : undefined,
    'aria-invalid': error ? true : undefined,
  });
  return (
    <div className={classNames('ui-field', className)}>
      {label && (
        <label className="ui-field-label" htmlFor={controlId}>
          {label}
        </label>
      )}
      {control}
      {below && (
        <div id={`${controlId}-below`} className={error ? 'ui-field-error' : 'ui-field-note'}>
          {error && <CircleAlert />}
          <span>{below}</span>
        </div>
      )}
    </div>
  );
}

interface TextControl extends FieldFrame {
  onChange?: (value: string) => void;
  /** For paths, branches, commands and keys. */
  code?: boolean;
}

/**
 * Takes out the native handler, which gets an event, so that `onChange` can be declared anew with
 * a string.
 */
type WithoutChange<T> = Omit<T, 'onChange'>;

export type TextFieldProps = TextControl &
  WithoutChange<InputHTMLAttributes<HTMLInputElement>> & { ref?: Ref<HTMLInputElement> };

/**
 * `className` goes to the frame around the control, not to the input. `rest` may replace the type
 * and the autocomplete setting, but the ties come after it and win.
 */
export function TextField({ label, error, note, onChange, code, className, id, ...rest }: TextFieldProps) {
  return (
    <Field {...{ label, error, note, className, id }}>
      {(ties) => (
        <input
          type="text"
          // The browser's suggestions would cover what stands below, or the dialog's own.
          autoComplete="off"
          {...rest}
          {...ties}
          onChange={(event) => onChange?.(event.target.value)}
          className={classNames('ui-control', code && 'ui-control--code')}
        />
      )}
    </Field>
  );
}

export type TextAreaProps = TextControl &
  WithoutChange<TextareaHTMLAttributes<HTMLTextAreaElement>> & { ref?: Ref<HTMLTextAreaElement> };

/**
 * Three rows unless the caller sets `rows`, as `rest` follows the default.
 */
export function TextArea({ label, error, note, onChange, code, className, id, ...rest }: TextAreaProps) {
  return (
    <Field {...{ label, error, note, className, id }}>
      {(ties) => (
        <textarea
          rows={3}
          {...rest}
          {...ties}
          onChange={(event) => onChange?.(event.target.value)}
          className={classNames('ui-control ui-control--area', code && 'ui-control--code')}
        />
      )}
    </Field>
  );
}

export type ChoiceProps = FieldFrame &
  WithoutChange<SelectHTMLAttributes<HTMLSelectElement>> & {
    onChange?: (value: string) => void;
    ref?: Ref<HTMLSelectElement>;
  };

/** A drop-down list; its children are `option` and `optgroup` elements. */
export function Choice({ label, error, note, onChange, className, id, children, ...rest }: ChoiceProps) {
  // The arrow is an icon of its own beside the `select`, hidden from screen readers because the
  // list already announces itself.
  return (
    <Field {...{ label, error, note, className, id }}>
      {(ties) => (
        <span className="ui-choice">
          <select
            {...rest}
            {...ties}
            onChange={(event) => onChange?.(event.target.value)}
            className="ui-control"
          >
            {children}
          </select>
          <ChevronDown aria-hidden="true" />
        </span>
      )}
    </Field>
  );
}

export type SearchFieldProps = WithoutChange<InputHTMLAttributes<HTMLInputElement>> & {
  value: string;
  /**
   * Required, as is `value`: the field keeps no text itself and shows what the caller passes back.
   */
  onChange: (value: string) => void;
  ref?: Ref<HTMLInputElement>;
  /** Off where a cross that closes the search stands beside it. */
  clearable?: boolean;
  clearLabel?: string;
};

export function SearchField({
  value,
  onChange,
  clearable = true,
  clearLabel,
  className,
  ...rest
}: SearchFieldProps) {
  // The cross only reports an empty string; it vanishes when the caller passes that back as
  // `value`. There is no label here, so an accessible name has to come in through `rest`.
  return (
    <span className={classNames('ui-search', className)}>
      <Search aria-hidden="true" />
      <input
        type="text"
        autoComplete="off"
        {...rest}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        className="ui-control"
      />
      {clearable && value !== '' && (
        <IconButton size="row" label={clearLabel ?? say('Clear')} icon={<X />} onClick={() => onChange('')} />
      )}
    </span>
  );
}
