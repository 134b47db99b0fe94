import {
  type HTMLAttributes,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import { classNames } from '../classNames';
import './Popover.css';
import { type Alignment, placeBeside } from './placeBeside';
import { useOutsidePress } from './useOutsidePress';

export interface PopoverProps extends Omit<HTMLAttributes<HTMLDivElement>, 'popover'> {
  /** What opened it: it stands beside this element. */
  anchor: RefObject<HTMLElement | null>;
  /** Called on Escape, on a press outside, and when the anchor scrolls away. Mounted is open. */
  onClose: () => void;
  align?: Alignment;
  /** A press inside this element leaves it open; the anchor unless given. */
  keepOpenWithin?: RefObject<Element | null>;
  children: ReactNode;
}

/** Floats above everything. When it goes with the focus inside, the focus returns to where it was before. */
export function Popover(props: PopoverProps) {
  const { anchor, onClose, align = 'start', keepOpenWithin = anchor, className, children, ...rest } = props;
  const box = useRef<HTMLDivElement>(null);
  useOutsidePress([box, keepOpenWithin], onClose);
  const focusedBefore = useRef(document.activeElement);
  useLayoutEffect(() => {
    const element = box.current;
    return () => {
      const before = focusedBefore.current;
      if (element?.contains(document.activeElement) && before instanceof HTMLElement) before.focus();
    };
  }, []);

  // The browser's top layer keeps it above dialogs, and no pane or list cuts it off.
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    element.showPopover();
    const place = () => {
      if (!anchor.current) return;
      const at = placeBeside(
        anchor.current.getBoundingClientRect(),
        { width: element.offsetWidth, height: element.offsetHeight },
        { width: window.innerWidth, height: window.innerHeight },
        align,
      );
      element.style.left = `${at.left}px`;
      element.style.top = `${at.top}px`;
    };
    place();
    const sizes = new ResizeObserver(place);
    sizes.observe(element);
    sizes.observe(document.documentElement);
    return () => sizes.disconnect();
  }, [anchor, align]);

  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => {
    const scrolled = ({ target }: Event) => {
      if (target instanceof Node && target.contains(anchor.current)) close.current();
    };
    window.addEventListener('scroll', scrolled, true);
    return () => window.removeEventListener('scroll', scrolled, true);
  }, [anchor]);

  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    onClose();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens to what its contents do
    <div
      ref={box}
      popover="manual"
      {...rest}
      className={classNames('ui-popover', className)}
      onKeyDown={(event) => {
        rest.onKeyDown?.(event);
        closeOnEscape(event);
      }}
    >
      {children}
    </div>
  );
}
