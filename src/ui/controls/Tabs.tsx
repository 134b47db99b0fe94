import type { KeyboardEvent, ReactNode } from 'react';
import { classNames } from '../classNames';
import { moveFocus } from './rovingFocus';
import './Tabs.css';
import { tooltip } from '../layers/tooltip';

export interface Tab<T extends string> {
  id: T;
  label: ReactNode;
  icon?: ReactNode;
  /** A tag or a count after the name. */
  tag?: ReactNode;
  tooltip?: string;
  elementId?: string;
}

interface TabsProps<T extends string> {
  /** Accessible name of the list. */
  label: string;
  tabs: readonly Tab<T>[];
  active: T;
  onSelect: (id: T) => void;
  /** Id of the element that shows the chosen tab. */
  panelId?: string;
  inDialog?: boolean;
  tourTarget?: string;
  className?: string;
}

export function Tabs<T extends string>(props: TabsProps<T>) {
  const { label, tabs, active, onSelect, panelId, inDialog, tourTarget, className } = props;
  return (
    <div
      role="tablist"
      aria-label={label}
      data-tour-target={tourTarget}
      className={classNames('ui-tabs', inDialog && 'ui-tabs--dialog', className)}
      onKeyDown={selectByKey}
    >
      {tabs.map((tab) => (
        <button
          key={tab.id}
          type="button"
          role="tab"
          id={tab.elementId}
          aria-selected={tab.id === active}
          aria-controls={tab.id === active ? panelId : undefined}
          tabIndex={tab.id === active ? 0 : -1}
          {...tooltip(tab.tooltip)}
          className="ui-tab"
          onClick={() => onSelect(tab.id)}
        >
          {tab.icon}
          {tab.label}
          {tab.tag}
        </button>
      ))}
    </div>
  );
}

/** The tabs stand side by side: up and down are left to what scrolls. */
function selectByKey(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') moveFocus(event, '[role="tab"]')?.click();
}
