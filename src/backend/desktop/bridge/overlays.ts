/*
 * Draws the picker's frames and its hint into the page itself. Elements are built at first use,
 * kept, and taken out or put back as needed, so callers may repeat a call at any time. Each
 * carries a mark by which the picking and snippet code leaves it out.
 */
import { membersOf, page } from './members';
import { shortLabel } from './naming';

const MARK = 'data-kest-overlay';
const ACCENT = '#2563eb';
/**
 * Without pointer-events:none the frame would be the target of the mouse in place of the element
 * under it.
 */
const FIXED = 'position:fixed;pointer-events:none;box-sizing:border-box;margin:0';
const LABEL = `background:${ACCENT};color:#fff;font:11px/18px system-ui,sans-serif;white-space:nowrap`;

export const isOverlay = (element: Element) => membersOf(element).hasAttribute(MARK);

/** A frame around an element, with its name and size. */
export class Box {
  private parts: { frame: HTMLElement; badge: HTMLElement } | undefined;

  constructor(private readonly line: 'dashed' | 'solid') {}

  place(element: Element | undefined): void {
    const rect = element && membersOf(element).getBoundingClientRect();
    // Covers elements that are not displayed and pages without a body yet. A line of 100x0 still
    // gets its frame.
    if (!element || !rect || (rect.width <= 0 && rect.height <= 0) || !page.body) {
      this.parts?.frame.remove();
      return;
    }
    this.parts ??= this.build();
    const { frame, badge } = this.parts;
    for (const side of ['left', 'top', 'width', 'height'] as const)
      frame.style[side] = `${Math.round(rect[side])}px`;
    badge.textContent = `${shortLabel(element)} (${Math.round(rect.width)}x${Math.round(rect.height)})`;
    // The badge sits above the frame. At a top of 21 it would leave the window, so it moves
    // inside.
    badge.style.top = rect.top < 22 ? '2px' : '-20px';
    // A page that redraws its body may have thrown the frame out; then it is put in again.
    if (!frame.isConnected) page.body.append(frame);
  }

  private build() {
    // One layer below the hint, which has the highest z-index. The ending 1a makes the fill about
    // a tenth opaque.
    const frame = overlay(
      `${FIXED};z-index:2147483646;outline:2px ${this.line} ${ACCENT};background:${ACCENT}1a`,
    );
    const badge = overlay(`position:absolute;left:0;padding:0 6px;border-radius:3px;${LABEL}`);
    frame.append(badge);
    return { frame, badge };
  }
}

/** Tells people in a program's own window why it does not react as usual. */
export class Hint {
  private pill: HTMLElement | undefined;

  show(isShown: boolean, hasSelection: boolean): void {
    if (!isShown || !page.body) {
      this.pill?.remove();
      return;
    }
    this.pill ??= overlay(
      `${FIXED};z-index:2147483647;top:8px;left:50%;transform:translateX(-50%);padding:3px 12px;border-radius:12px;${LABEL}`,
    );
    this.pill.textContent = hasSelection
      ? 'Kest · Selected — write your note in Kest · Esc to clear'
      : 'Kest · Select Component — click an element · Esc to exit';
    if (!this.pill.isConnected) page.body.append(this.pill);
  }
}

function overlay(style: string): HTMLElement {
  const element = page.createElement('div');
  element.setAttribute(MARK, '1');
  element.style.cssText = style;
  return element;
}
