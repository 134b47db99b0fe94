/*
 * Draws notices in two forms that share styles and icons: one that stays where the caller puts it,
 * and one that asks to go after a time. Neither removes itself: both call `onDismiss`, and the
 * owner must then stop rendering them.
 */
import { CircleCheck, Info, OctagonX, TriangleAlert, X } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { say } from '../../shared/language';
import { classNames } from '../classNames';
import { IconButton } from '../controls/Button';
import './Message.css';

export type MessageTone = 'ok' | 'err' | 'ask' | 'run';

interface MessageProps {
  tone: MessageTone;
  /**
   * Without it there is no cross.
   */
  onDismiss?: () => void;
  /** Buttons that help, after the text. */
  actions?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** Says what happened where it happened: under the field, in the dialog, above the list. */
export function Message({ tone, onDismiss, actions, className, children }: MessageProps) {
  // An alert is read out at once, while a status waits until the screen reader is idle.
  return (
    <div
      role={tone === 'err' ? 'alert' : 'status'}
      className={classNames('ui-message', `ui-message--${tone}`, className)}
    >
      {ICONS[tone]}
      <div className="ui-message-text">{children}</div>
      {actions}
      {onDismiss && <IconButton size="row" label={say('Dismiss')} icon={<X />} onClick={onDismiss} />}
    </div>
  );
}

const ICONS: Record<MessageTone, ReactNode> = {
  ok: <CircleCheck aria-hidden="true" />,
  err: <OctagonX aria-hidden="true" />,
  ask: <TriangleAlert aria-hidden="true" />,
  run: <Info aria-hidden="true" />,
};

const TOAST_MS = 4000;

/** Tells of a success that needs nothing; goes by itself, but never from under the pointer. */
export function Toast({ onDismiss, children }: { onDismiss: () => void; children: ReactNode }) {
  const [isHeld, setHeld] = useState(false);
  // Holds the newest callback, so that a parent passing a new function on each render does not
  // restart the timer.
  const dismiss = useRef(onDismiss);
  dismiss.current = onDismiss;
  // Entering with the pointer cancels the timer; leaving starts the full 4000 ms again, not the
  // remainder.
  useEffect(() => {
    if (isHeld) return;
    const timer = setTimeout(() => dismiss.current(), TOAST_MS);
    return () => clearTimeout(timer);
  }, [isHeld]);
  return (
    <div
      role="status"
      className="ui-message ui-toast"
      onPointerEnter={() => setHeld(true)}
      onPointerLeave={() => setHeld(false)}
    >
      {ICONS.ok}
      <div className="ui-message-text">{children}</div>
      <IconButton size="row" label={say('Dismiss')} icon={<X />} onClick={onDismiss} />
    </div>
  );
}
