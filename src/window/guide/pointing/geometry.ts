import { visibleBoxOf } from '../../../ui';

// Where a control is, as the rectangle that a ring is drawn on.

/** In pixels of the window's viewport. */
export interface MeasuredTarget {
  x: number;
  y: number;
  width: number;
  height: number;
  borderRadius: number;
  /** Null for a control of the hub page. */
  el: Element | null;
  fromIframe: boolean;
  /** What the hub page was asked for. */
  iframeSelector?: string;
}

/** How a control is found. One of the hub page has a place in the window too, for when the page cannot be asked. */
export interface Anchor {
  targetSelector: string;
  fallbackSelector?: string;
  iframeSelector?: string;
}

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

const SMALLEST = 6;
const SPOTLIGHT_PAD = 6;

const COMPARED = ['el', 'x', 'y', 'width', 'height', 'borderRadius', 'fromIframe', 'iframeSelector'] as const;

export function sameMeasuredTarget(one: MeasuredTarget | null, other: MeasuredTarget | null): boolean {
  return one && other ? COMPARED.every((field) => one[field] === other[field]) : one === other;
}

/** The first match that is large enough: both docks carry the same markers, and a hidden view keeps its own. */
export function resolveVisibleElement({ targetSelector, fallbackSelector }: Anchor): Element | null {
  const find = (selector?: string) =>
    allOf(selector).find(
      (one) =>
        one.checkVisibility({ visibilityProperty: true }) && isLargeEnough(one.getBoundingClientRect()),
    );
  return find(targetSelector) ?? find(fallbackSelector) ?? null;
}

function allOf(selector: string | undefined): Element[] {
  try {
    return selector ? [...document.querySelectorAll(selector)] : [];
  } catch {
    // Not a selector.
    return [];
  }
}

const isLargeEnough = ({ width, height }: Box) => width >= SMALLEST && height >= SMALLEST;

export function measureElementWithPadding(el: Element | null): MeasuredTarget | null {
  if (!el) return null;
  const corner = Number.parseFloat(getComputedStyle(el).borderTopLeftRadius || '4');
  const borderRadius = Number.isFinite(corner) ? Math.max(4, Math.min(8, Math.round(corner + 2))) : 4;
  return clampRectToViewport(visibleBoxOf(el), { borderRadius, el, fromIframe: false });
}

/** Pads what can be seen of a control and keeps that within the window; null when too little can be seen. */
export function clampRectToViewport(
  box: Box,
  facts: Omit<MeasuredTarget, 'x' | 'y' | 'width' | 'height'>,
): MeasuredTarget | null {
  if (!isLargeEnough(box)) return null;
  const x = Math.max(0, Math.round(box.left - SPOTLIGHT_PAD));
  const y = Math.max(0, Math.round(box.top - SPOTLIGHT_PAD));
  const right = Math.min(innerWidth, Math.round(box.left + box.width + SPOTLIGHT_PAD));
  const bottom = Math.min(innerHeight, Math.round(box.top + box.height + SPOTLIGHT_PAD));
  return { x, y, width: right - x, height: bottom - y, ...facts };
}

/** Scrolls no further than needed, so an element that can be seen stays where it is. */
export function bringIntoView(element: Element, how: 'smooth' | 'instant'): void {
  const behavior = matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : how;
  element.scrollIntoView({ behavior, block: 'nearest', inline: 'nearest' });
}
