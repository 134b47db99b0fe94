import type { MeasuredTarget } from './geometry';

export interface PopoverPosition {
  left: number;
  top: number;
  placement: 'right' | 'bottom' | 'top' | 'left' | 'center';
}

interface Size {
  width: number;
  height: number;
}

interface Card extends Size {
  /** What stands below the control stays free, even where the card then covers a part of the control. */
  keepsBelowFree?: boolean;
}

export interface Room extends Size {
  /** How much of the lower end the status bar takes. It is covered only where the control would be otherwise. */
  statusBar?: number;
  /** The left edge of the guide's chat, while it is shown. */
  chatLeft?: number;
}

/** To the window's edge, and to the control. */
export const CARD_MARGIN = 12;

/** Puts a card beside a control without covering it, and left of the chat where there is room. */
export function computePopoverPosition(
  target: Pick<MeasuredTarget, 'x' | 'y' | 'width' | 'height'> | null,
  card: Card,
  { width: windowWidth, height: windowHeight, statusBar = 0, chatLeft = 0 }: Room,
): PopoverPosition {
  const height = windowHeight - statusBar;
  const width = chatLeft > card.width + 32 ? Math.min(windowWidth, Math.floor(chatLeft)) : windowWidth;
  if (!target) {
    return {
      left: Math.max(CARD_MARGIN, Math.round((width - card.width) / 2)),
      top: Math.max(52, Math.round((height - card.height) / 2)),
      placement: 'center',
    };
  }
  const at = (placement: PopoverPosition['placement'], left: number, top: number) => ({
    left: within(left, width - card.width),
    top: within(top, height - card.height),
    placement,
  });
  const fits = (room: number, needed: number) => room >= needed + 2 * CARD_MARGIN;
  const right = target.x + target.width;
  const bottom = target.y + target.height;
  const centred = target.x + (target.width - card.width) / 2;
  if (target.width < 0.45 * width && fits(width - right, card.width)) {
    return at('right', right + CARD_MARGIN, target.y);
  }
  if (fits(height - bottom, card.height)) return at('bottom', centred, bottom + CARD_MARGIN);
  if (fits(target.y, card.height)) return at('top', centred, target.y - card.height - CARD_MARGIN);
  if (fits(target.x, card.width)) return at('left', target.x - card.width - CARD_MARGIN, target.y);
  if (fits(windowHeight - bottom, card.height))
    return { ...at('bottom', centred, bottom), top: bottom + CARD_MARGIN };
  const lowest = Math.min(height - 44, card.keepsBelowFree ? bottom : height);
  return at('bottom', width - card.width - 18, lowest - card.height);
}

const within = (value: number, free: number) =>
  Math.max(CARD_MARGIN, Math.min(Math.round(value), free - CARD_MARGIN));
