import { X } from 'lucide-react';
import { type ComponentProps, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { classNames, IconButton } from '../../../ui';
import { PelmIcon } from '../../identity/glyphs/PelmIcon';
import type { PelmIconName } from '../../identity/glyphs/paths';
import type { MeasuredTarget } from './geometry';
import { CARD_MARGIN, computePopoverPosition, type Room } from './placement';
import './pointing.css';

// The ring and the card of tour, hint, panel overview and highlight.

interface RingProps extends ComponentProps<'div'> {
  target: MeasuredTarget;
  /** "tour" stands on the dimmed window, "hint" is the thin one. */
  look: 'highlight' | 'tour' | 'hint';
}

export function Ring({ target, look, ...rest }: RingProps) {
  const { x: left, y: top, width, height, borderRadius } = target;
  return (
    <div
      {...rest}
      className={classNames('guide-ring', `guide-ring--${look}`, rest.className)}
      style={{ left, top, width, height, borderRadius }}
    />
  );
}

interface GuideCardProps extends ComponentProps<'div'> {
  glyph: PelmIconName;
  badge: string;
  /** After the badge; cut short when long. */
  head?: ReactNode;
  closeLabel: string;
  closeTestId?: string;
  onClose: () => void;
  /** Stands still between head and body. */
  lead?: ReactNode;
  footerStart?: ReactNode;
  footer: ReactNode;
}

/** Its children are the body, which scrolls: an `h3`, paragraphs and whatever else. */
export function GuideCard(props: GuideCardProps) {
  const { glyph, badge, head, closeLabel, closeTestId, onClose, lead, footerStart, footer, ...rest } = props;
  return (
    <div {...rest} className={classNames('guide-card', rest.className)}>
      <header className="guide-card-head">
        <PelmIcon name={glyph} size={14} />
        <span className="guide-card-badge">{badge}</span>
        <span className="guide-card-topic">{head}</span>
        <IconButton label={closeLabel} icon={<X />} data-testid={closeTestId} onClick={onClose} />
      </header>
      {lead}
      <div className="guide-card-body">{props.children}</div>
      <footer className="guide-card-footer">
        <span>{footerStart}</span>
        <span>{footer}</span>
      </footer>
    </div>
  );
}

/**
 * Places a card beside a control, or in the middle without one. The answer is spread onto a `GuideCard` that is
 * drawn for as long as the caller is.
 */
export function useCardPlace(target: MeasuredTarget | null, widest: number, keepsBelowFree = false) {
  const ref = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState(0);
  const [room, setRoom] = useState(readRoom);
  useLayoutEffect(() => {
    const card = ref.current;
    if (!card) return;
    const read = () => {
      const drawn = Math.ceil(card.getBoundingClientRect().height);
      setHeight((held) => (Math.abs(drawn - held) > 1 ? drawn : held));
      const now = readRoom();
      setRoom((held) => (JSON.stringify(held) === JSON.stringify(now) ? held : now));
    };
    read();
    const sizes = new ResizeObserver(read);
    // The stage makes room when the chat opens.
    for (const part of [card, document.body, ...document.querySelectorAll('main')]) sizes.observe(part);
    return () => sizes.disconnect();
  }, []);
  const width = Math.min(widest, room.width - 2 * CARD_MARGIN);
  const { left, top, placement } = computePopoverPosition(target, { width, height, keepsBelowFree }, room);
  return { ref, className: `placement-${placement}`, style: { left, top, width } };
}

function readRoom(): Room {
  const chat = document.getElementById('pelmGuidePanel')?.getBoundingClientRect();
  // It says who waits for an answer.
  const statusBar = document.querySelector('.status-bar')?.getBoundingClientRect().height;
  return {
    width: innerWidth,
    height: innerHeight,
    statusBar,
    chatLeft: chat?.width ? chat.left : undefined,
  };
}
