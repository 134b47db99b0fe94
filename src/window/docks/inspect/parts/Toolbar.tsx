import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { moveFocus, Tag } from '../../../../ui';
import { ToolRow } from '../../frame/blocks';
import './inspect.css';

interface ToolbarProps {
  label: string;
  /** What is shown, and how. */
  badge: string;
  /** For one that holds nothing but buttons: it is one stop for the Tab key, with the arrow keys inside. */
  isOneStop?: boolean;
  children: ReactNode;
}

export function Toolbar({ label, badge, isOneStop, children }: ToolbarProps) {
  const bar = useRef<HTMLDivElement>(null);
  const lastFocused = useRef<Element>(null);
  const placeStop = () => {
    if (!isOneStop) return;
    const buttons = [...(bar.current?.querySelectorAll<HTMLButtonElement>('button:enabled') ?? [])];
    const stop = buttons.find((button) => button === lastFocused.current) ?? buttons[0];
    for (const button of buttons) button.tabIndex = button === stop ? 0 : -1;
  };
  useLayoutEffect(placeStop);
  // Before the switches in it, which would keep the arrow keys to themselves.
  const moveOn = (event: KeyboardEvent<HTMLElement>) => {
    if (isOneStop && moveFocus(event, 'button')) event.stopPropagation();
  };
  return (
    <div
      ref={bar}
      role="toolbar"
      aria-label={label}
      className="inspect-toolbar"
      onKeyDownCapture={moveOn}
      onFocus={({ target }) => {
        lastFocused.current = target;
        placeStop();
      }}
    >
      <ToolRow
        end={
          <Tag tooltip={badge} className="inspect-badge">
            <span>{badge}</span>
          </Tag>
        }
      >
        {children}
      </ToolRow>
    </div>
  );
}
