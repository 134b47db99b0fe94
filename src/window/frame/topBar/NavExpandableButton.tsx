/*
 * Draws an icon button that unfolds its label and shows a description once the pointer has rested
 * on it for NAV_HOVER_DWELL_MS. Pointer and mouse events start or cancel one timer in
 * useRestingPointer, and the flag it returns drives both the data attributes for the stylesheet
 * and the tooltip. For right-aligned buttons useTopLayer also lifts the tooltip into the browser's
 * top layer. A click, the pointer leaving, Escape or suppressExpand folds it again.
 */
import { type ReactNode, type Ref, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '../../../ui';
import './NavExpandableButton.css';

/** How long the pointer rests on a button before it shows its name. */
export const NAV_HOVER_DWELL_MS = 500;

export interface NavExpandableButtonProps {
  icon: ReactNode;
  /**
   * Drawn inside an aria-hidden span, so callers give the accessible name through aria-label.
   */
  label: string;
  description: string;
  shortcut?: string;
  /**
   * 'right' also makes the tooltip a manual popover; 'left' and 'center' leave it an ordinary span
   * placed by its class.
   */
  tooltipAlign: 'left' | 'center' | 'right';
  className?: string;
  active?: boolean;
  /** Keeps the button folded, such as while its menu is open. */
  suppressExpand?: boolean;
  /** Stands after the label, also while folded. */
  badge?: ReactNode;
  expandedTrailing?: ReactNode;
  onClick: () => void;
  'aria-label'?: string;
  'aria-current'?: 'page';
  'aria-pressed'?: boolean;
  'aria-expanded'?: boolean;
  'aria-haspopup'?: 'menu';
  'aria-controls'?: string;
  dataTestId?: string;
  dataTourTarget?: string;
  dataPersona?: string;
  ref?: Ref<HTMLButtonElement>;
}

/** A button of the top bar: an icon that unfolds its name when the pointer rests on it. */
export function NavExpandableButton(props: NavExpandableButtonProps) {
  const { icon, label, description, shortcut, tooltipAlign, className, active, suppressExpand, badge } =
    props;
  const { expandedTrailing, onClick, dataTestId, dataTourTarget, dataPersona, ...rest } = props;
  const { isUnfolded, rest: startRest, fold } = useRestingPointer(suppressExpand === true);
  const tooltipId = useId();
  // Must use the same test as the popover attribute below, since showPopover throws on an element
  // without that attribute.
  const hanging = useTopLayer(isUnfolded && tooltipAlign === 'right');
  return (
    <button
      type="button"
      aria-label={rest['aria-label']}
      aria-current={rest['aria-current']}
      aria-pressed={rest['aria-pressed']}
      aria-expanded={rest['aria-expanded']}
      aria-haspopup={rest['aria-haspopup']}
      aria-controls={rest['aria-controls']}
      aria-describedby={tooltipId}
      ref={props.ref}
      className={classNames('nav-expandable-btn', active && 'active', className)}
      data-nav-expanded={isUnfolded}
      data-nav-tooltip-align={tooltipAlign}
      data-testid={dataTestId}
      data-tour-target={dataTourTarget}
      data-persona={dataPersona}
      onPointerEnter={(event) => {
        // A touch has no resting pointer. For a mouse both enter events fire, and the guard in the
        // hook makes them one timer.
        if (event.pointerType !== 'touch') startRest();
      }}
      onMouseEnter={startRest}
      onPointerLeave={fold}
      onMouseLeave={fold}
      onClick={() => {
        // Fold before the action runs, which also cancels a pending timer; otherwise the name
        // could unfold half a second after the press. The pointer must leave and enter again to
        // restart the wait.
        fold();
        onClick();
      }}
    >
      {icon}
      <span className="nav-expandable-label" aria-hidden="true">
        <span>
          {label}
          {expandedTrailing}
        </span>
      </span>
      {badge}
      <span
        ref={hanging}
        id={tooltipId}
        role="tooltip"
        popover={tooltipAlign === 'right' ? 'manual' : undefined}
        className={`nav-hover-desc nav-hover-desc--${tooltipAlign}`}
        data-nav-desc-visible={isUnfolded}
      >
        {description}
        {shortcut && <kbd>{shortcut}</kbd>}
      </span>
    </button>
  );
}

/** The guide's panel lies over what hangs below the bar's right end. */
function useTopLayer(isShown: boolean): Ref<HTMLSpanElement> {
  const ref = useRef<HTMLSpanElement>(null);
  // A layout effect, so the position is set before the browser paints the popover.
  useLayoutEffect(() => {
    const element = ref.current;
    // The tooltip must stay a direct child of the button, whose edges it is measured from.
    const button = element?.parentElement?.getBoundingClientRect();
    if (!isShown || !element || !button) return;
    element.style.top = `${button.bottom + 6}px`;
    // The distance from the viewport's right edge: with innerWidth 1200 and button.right 1180 this
    // gives 20px. It is measured once per showing.
    element.style.right = `${innerWidth - button.right}px`;
    element.showPopover();
    return () => element.hidePopover();
  }, [isShown]);
  return ref;
}

function useRestingPointer(isSuppressed: boolean) {
  const [isUnfolded, setUnfolded] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout> | null>(null);

  const cancel = () => {
    if (timer.current !== null) clearTimeout(timer.current);
    timer.current = null;
  };
  const fold = () => {
    cancel();
    setUnfolded(false);
  };
  const rest = () => {
    // A second call while the timer runs keeps the first deadline instead of restarting it.
    if (isSuppressed || isUnfolded || timer.current !== null) return;
    timer.current = setTimeout(() => {
      // Without this reset the guard above would take the finished timer for a running one and
      // refuse later rests.
      timer.current = null;
      setUnfolded(true);
    }, NAV_HOVER_DWELL_MS);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: folding only touches the timer and the state
  useEffect(() => {
    // Clears the stored state too, so the button does not spring open again when the suppression
    // ends.
    if (isSuppressed) fold();
    // Also runs on unmount, so no timer outlives the button.
    return cancel;
  }, [isSuppressed]);

  useEffect(() => {
    if (!isUnfolded) return;
    const foldOnEscape = (event: KeyboardEvent) => {
      if (event.key === 'Escape') setUnfolded(false);
    };
    // Listens in the capture phase, so a handler further down that stops the event cannot keep the
    // name unfolded.
    window.addEventListener('keydown', foldOnEscape, true);
    return () => window.removeEventListener('keydown', foldOnEscape, true);
  }, [isUnfolded]);

  // Masks the state in the very render in which suppression begins; the effect that folds it runs
  // after that.
  return { isUnfolded: isUnfolded && !isSuppressed, rest, fold };
}
