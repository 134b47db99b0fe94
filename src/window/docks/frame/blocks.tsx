import type { ReactNode } from 'react';
import { classNames, Message, type Tone, tooltip } from '../../../ui';
import './blocks.css';

/** The first row of a panel. It wraps in its order; `end` keeps to the right. Its buttons are small ones. */
export function ToolRow({ end, children }: { end?: ReactNode; children: ReactNode }) {
  return (
    <div className="dock-tools">
      {children}
      {end && <div className="dock-tools-end">{end}</div>}
    </div>
  );
}

/** What has gone wrong, under the tool row. A long text scrolls. */
export function PanelError({ actions, children }: { actions?: ReactNode; children: ReactNode }) {
  return (
    <Message tone="err" className="dock-error" actions={actions}>
      {children}
    </Message>
  );
}

interface ColumnsProps {
  /** How two columns share a wide dock: alike, more for the second, or a second one of fixed width. */
  share?: 'even' | 'wide-second' | 'narrow-second';
  className?: string;
  children: ReactNode;
}

/** The rest of a panel: two sheets side by side, in a narrow dock one above the other. */
export function Columns({ share = 'even', className, children }: ColumnsProps) {
  return <div className={classNames('dock-columns', `dock-columns--${share}`, className)}>{children}</div>;
}

interface SheetHeadProps {
  title?: ReactNode;
  /** The title is written in capitals. */
  capitals?: boolean;
  /** Quiet words after the title. */
  note?: ReactNode;
  /** Quiet words at the right, shown whole or not at all. */
  aside?: ReactNode;
  /** At the right of the head. */
  tools?: ReactNode;
}

interface SheetProps extends SheetHeadProps {
  className?: string;
  children: ReactNode;
}

/** Paper on the dock's ground. Its head stands, its body scrolls. */
export function Sheet({ className, children, ...head }: SheetProps) {
  return (
    <div className={classNames('dock-sheet', className)}>
      {(head.title || head.tools) && <SheetHead {...head} />}
      <div className="dock-sheet-body">{children}</div>
    </div>
  );
}

/** A sheet that holds several lists has one in each `section` of its body. */
export function SheetHead({ title, capitals, note, aside, tools }: SheetHeadProps) {
  return (
    <div className="dock-sheet-head">
      {title && (
        <h3
          className={classNames(capitals && 'dock-capitals')}
          {...tooltip(typeof title === 'string' ? title : undefined)}
        >
          {title}
        </h3>
      )}
      {note && <span className="dock-sheet-note">{note}</span>}
      {aside && (
        <div className="dock-sheet-aside">
          <span>{aside}</span>
        </div>
      )}
      {tools && <div className="dock-sheet-tools">{tools}</div>}
    </div>
  );
}

/** A part of a sheet's body; parts are divided by lines. */
export function SheetPart({
  title,
  className,
  children,
}: Pick<SheetProps, 'title' | 'className' | 'children'>) {
  return (
    <div className={classNames('dock-part', className)}>
      {title && <h4>{title}</h4>}
      {children}
    </div>
  );
}

/** What a sheet says while it has nothing to show. */
export function SheetNote({ children }: { children: ReactNode }) {
  return <p className="dock-note">{children}</p>;
}

/** The state of a row, at its right end. */
export function StateWord({ tone, children }: { tone: Tone; children: ReactNode }) {
  return (
    <span className="dock-state" style={{ color: `var(--${tone})` }}>
      {children}
    </span>
  );
}

/** A backtrace, one frame a line. */
export function StackFrames({ frames }: { frames: readonly string[] }) {
  return (
    <ol className="dock-frames">
      {frames.map((frame, depth) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a frame is known by its depth, and its text may repeat
        <li key={depth}>
          <code>{frame}</code>
        </li>
      ))}
    </ol>
  );
}
