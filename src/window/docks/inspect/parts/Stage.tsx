import { useAtomValue } from 'jotai';
import { type ReactNode, useState } from 'react';
import { Message } from '../../../../ui';
import { Sheet } from '../../frame/blocks';
import { LogView } from '../../frame/LogView';
import type { InspectTab } from '../inspectTab';

interface StageProps {
  /** The window that is shown. */
  title?: string;
  note?: ReactNode;
  tools?: ReactNode;
  /** Stands at the foot. */
  warning?: ReactNode;
  children: ReactNode;
}

/** The sheet on which a project's interface is shown. */
export function Stage({ title, note, tools, warning, children }: StageProps) {
  const heading = title && (
    <>
      <i className="inspect-dot" />
      {title}
    </>
  );
  return (
    <Sheet className="inspect-stage" title={heading} note={note} tools={tools}>
      <div className="inspect-picture">{children}</div>
      {warning}
    </Sheet>
  );
}

/** What the program's window showed when the tab last asked. */
export function LiveSnapshot({ tab, description }: { tab: InspectTab; description: string }) {
  const { snapshotNonce } = useAtomValue(tab.viewAtom);
  const [isBroken, setBroken] = useState(false);
  return (
    <img
      src={tab.addressOf('/api/apps/desktop-inspector/screenshot', { v: String(snapshotNonce) })}
      alt={description}
      style={{ visibility: isBroken ? 'hidden' : undefined }}
      onLoad={() => setBroken(false)}
      onError={() => setBroken(true)}
    />
  );
}

interface StageNoticeProps {
  heading: string;
  text?: string;
  errors?: (string | undefined)[];
  log?: string;
  /** The buttons that lead on. */
  children?: ReactNode;
}

/** In place of an interface that is not there to be shown. */
export function StageNotice({ heading, text, errors = [], log, children }: StageNoticeProps) {
  return (
    <div className="inspect-notice">
      <h4>{heading}</h4>
      {text && <p>{text}</p>}
      {[...new Set(errors)].filter(Boolean).map((error) => (
        <Message key={error} tone="err">
          {error}
        </Message>
      ))}
      {children && <div className="inspect-notice-buttons">{children}</div>}
      {log && <LogView text={log} empty="" />}
    </div>
  );
}

/** A button's words, and the command that it runs where that is known. */
export const withCommand = (words: string, command: string | undefined) =>
  command ? `${words} (${command})` : words;
