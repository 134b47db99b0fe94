/*
 * Draws a row of buttons in which the one holding the chosen value is pressed. The choice belongs
 * to the caller: a click only reports a segment's value through onChange, and the pressed look
 * follows once the caller passes that value back in. Arrow keys, Home and End go to moveFocus,
 * which moves the focus and leaves the choice alone.
 */
import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import { moveFocus } from './rovingFocus';
import './SegmentedSwitch.css';
import { tooltip } from '../layers/tooltip';

export interface Segment<T extends string> {
  /**
   * Serves as the React key too, so no two segments of a group may share it.
   */
  value: T;
  /** The visible text; also the accessible name of a segment that shows only its icon. */
  label: string;
  icon?: ReactNode;
  tooltip?: string;
  disabled?: boolean;
  elementId?: string;
  testId?: string;
}

interface SegmentedSwitchProps<T extends string> {
  /** Accessible name of the group. */
  label: string;
  segments: readonly Segment<T>[];
  value: T;
  onChange: (value: T) => void;
  /** In tool rows. */
  small?: boolean;
  iconsOnly?: boolean;
  tourTarget?: string;
  className?: string;
}

/** Two to four choices that exclude each other. */
export function SegmentedSwitch<T extends string>(props: SegmentedSwitchProps<T>) {
  const { label, segments, value, onChange, small, iconsOnly, tourTarget, className } = props;
  // The segment that gets tabIndex 0 while the others get -1. When the value matches no segment,
  // the first one takes the stop; otherwise each button would have -1 and the Tab key would pass
  // the group by. An empty list gives undefined.
  const stop = segments.some((segment) => segment.value === value) ? value : segments[0]?.value;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own layout
    <div
      role="group"
      aria-label={label}
      data-tour-target={tourTarget}
      className={classNames('ui-segments', small && 'ui-segments--small', className)}
      onKeyDown={(event) => moveFocus(event, 'button')}
    >
      {segments.map((segment) => (
        <button
          key={segment.value}
          type="button"
          id={segment.elementId}
          aria-pressed={segment.value === value}
          aria-label={iconsOnly ? segment.label : undefined}
          disabled={segment.disabled}
          data-testid={segment.testId}
          tabIndex={segment.value === stop ? 0 : -1}
          {...tooltip(segment.tooltip ?? (iconsOnly ? segment.label : undefined))}
          className={classNames(
            'ui-segment',
            iconsOnly && 'ui-segment--icon',
            segment.value === value && 'active',
          )}
          onClick={() => onChange(segment.value)}
        >
          {segment.icon}
          {!iconsOnly && segment.label}
        </button>
      ))}
    </div>
  );
}
