import { Check } from 'lucide-react';
import {
  type ButtonHTMLAttributes,
  createContext,
  type ReactNode,
  type RefObject,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { classNames } from '../classNames';
import { IconButton, type IconButtonProps } from '../controls/Button';
import './Menu.css';
import { moveFocus } from '../controls/rovingFocus';
import { Popover, type PopoverProps } from './Popover';
import { tooltip as tooltipAttributes } from './tooltip';

const CloseMenu = createContext<() => void>(() => {});

export interface MenuProps extends PopoverProps {
  /** Accessible name. */
  label: string;
}

/** A list of entries beside the button that opened it. Mounted is open. */
export function Menu({ label, anchor, onClose, className, children, ...rest }: MenuProps) {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const first = list.current?.querySelector<HTMLElement>('[role^="menuitem"]:enabled');
    // Ringed only for who came by the keyboard. The browser would go by the field that had the focus before.
    (first ?? list.current)?.focus({ focusVisible: anchor.current?.matches(':focus-visible') });
  }, [anchor]);
  return (
    <Popover anchor={anchor} onClose={onClose} {...rest} className={classNames('ui-menu', className)}>
      <div
        ref={list}
        role="menu"
        aria-label={label}
        tabIndex={-1}
        onKeyDown={(event) => {
          // The focus moves on from the button that opened it.
          if (event.key === 'Tab') onClose();
          moveFocus(event, '[role^="menuitem"]');
        }}
      >
        <CloseMenu value={onClose}>{children}</CloseMenu>
      </div>
    </Popover>
  );
}

interface MenuItemProps extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'onSelect'> {
  icon?: ReactNode;
  /** A shortcut or an id at the right. */
  hint?: ReactNode;
  tooltip?: string;
  /** Makes it a choice that can be on or off; the menu then stays open. */
  checked?: boolean;
  onSelect: () => void;
}

export function MenuItem({
  icon,
  hint,
  tooltip,
  checked,
  onSelect,
  className,
  children,
  ...rest
}: MenuItemProps) {
  const close = useContext(CloseMenu);
  const isChoice = checked !== undefined;
  return (
    <button
      type="button"
      {...(isChoice ? { role: 'menuitemcheckbox', 'aria-checked': checked } : { role: 'menuitem' })}
      tabIndex={-1}
      {...tooltipAttributes(tooltip)}
      {...rest}
      className={classNames('ui-menu-item', className)}
      onClick={() => {
        if (!isChoice) close();
        onSelect();
      }}
    >
      <span className="ui-menu-icon">{checked ? <Check /> : icon}</span>
      <span className="ui-menu-name">{children}</span>
      {hint && <span className="ui-menu-hint">{hint}</span>}
    </button>
  );
}

export function MenuHeading({ children, tooltip }: { children: ReactNode; tooltip?: string }) {
  return (
    <div className="ui-menu-heading" {...tooltipAttributes(tooltip)}>
      {children}
    </div>
  );
}

export function MenuDivider() {
  return <hr className="ui-menu-divider" />;
}

interface MenuButtonProps extends Omit<IconButtonProps, 'ref' | 'onClick'> {
  align?: MenuProps['align'];
  menuClassName?: string;
  /** The entries; built only while the menu is open. */
  children: ReactNode;
}

/** An icon button with a menu of its own, such as the "more" button of a row. */
export function MenuButton({ align, menuClassName, children, ...button }: MenuButtonProps) {
  const anchor: RefObject<HTMLButtonElement | null> = useRef(null);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <IconButton
        {...button}
        ref={anchor}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={(event) => {
          event.stopPropagation();
          setOpen(!isOpen);
        }}
      />
      {isOpen && (
        <Menu
          label={button.label}
          anchor={anchor}
          align={align}
          className={menuClassName}
          onClose={() => setOpen(false)}
          onClick={(event) => event.stopPropagation()}
        >
          {children}
        </Menu>
      )}
    </>
  );
}
