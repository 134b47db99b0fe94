/*
 * Follows the mouse while picking is on, and locks the element that is clicked. Commands and page
 * events change a few fields, and draw brings the boxes, the hint and the cursor in line with
 * them. A click is taken from the page, described, locked and then reported. A timer keeps the
 * locked element in view of the code when the page moves or replaces it.
 */
import { type BridgeReport, PICKING_MARK } from '../../../shared/inspectorMessages';
import { describeElement } from './describe';
import { membersOf, page } from './members';
import { Box, Hint, isOverlay } from './overlays';
import { quietly } from './quietly';

/**
 * The click has its own listener, as it alone locks. These are just kept from the page.
 */
const PRESSES = [
  'pointerdown',
  'pointerup',
  'mousedown',
  'mouseup',
  'dblclick',
  'auxclick',
  'contextmenu',
] as const;
const FOLLOW_MS = 400;

/** Lets the user point at an element of the page and lock it with a click. */
export class Picker {
  private isPicking = false;
  private isHintAllowed = true;
  private hovered: Element | undefined;
  /**
   * The selector is kept from the time of the click, since an element that has left the page can
   * no longer be given one.
   */
  private locked: { element: Element; selector: string } | undefined;
  /** The page's own, while the crosshair stands in its place. */
  private ownCursor: string | undefined;
  private readonly hoverBox = new Box('dashed');
  private readonly selectionBox = new Box('solid');
  private readonly hint = new Hint();

  constructor(
    private readonly isLive: boolean,
    private readonly defaultFile: string,
    private readonly send: (report: BridgeReport) => void,
  ) {
    listen('mousemove', ({ target }) => this.hover(inspectable(target)));
    // Without a related target the pointer has left the window, so nothing is hovered any more.
    listen('mouseout', ({ relatedTarget }) => relatedTarget || this.hover(undefined));
    listen('click', (event) => this.lock(this.take(event)));
    for (const press of PRESSES) listen(press, (event) => this.take(event));
    listen('keydown', ({ key }) => key === 'Escape' && this.escape());
    listen('scroll', () => this.draw());
    window.addEventListener('resize', () => quietly(() => this.draw()));
    // After a reload, picking is switched on before there is anything to draw on.
    listen('DOMContentLoaded', () => this.draw());
    // Layout can change without a scroll or resize event, so the boxes are also placed anew at
    // this pace.
    setInterval(() => quietly(() => this.follow()), FOLLOW_MS);
  }

  /**
   * A locked element stays locked when picking is switched on or off.
   */
  setPicking(isOn: boolean): void {
    this.isPicking = isOn;
    this.hovered = undefined;
    this.draw();
  }

  allowHint(isAllowed: boolean): void {
    this.isHintAllowed = isAllowed;
    this.draw();
  }

  clear(): void {
    this.locked = undefined;
    this.hovered = undefined;
    this.draw();
  }

  draw(): void {
    const locked = this.locked?.element;
    this.selectionBox.place(locked);
    // The locked element has its solid frame already and gets no dashed one on top.
    this.hoverBox.place(this.hovered === locked ? undefined : this.hovered);
    this.hint.show(this.isLive && this.isPicking && this.isHintAllowed, locked !== undefined);
    page.documentElement?.toggleAttribute(PICKING_MARK, this.isPicking);
    this.drawCursor();
  }

  private drawCursor(): void {
    const style = page.documentElement?.style;
    // Goes on only when picking was switched since the last call. An empty cursor is a valid one
    // to keep, so the test is against undefined. With "wait" on the page, switching on stores
    // "wait" and sets the crosshair; switching off puts "wait" back.
    if (!style || this.isPicking === (this.ownCursor !== undefined)) return;
    const before = style.cursor;
    style.cursor = this.ownCursor ?? 'crosshair';
    this.ownCursor = this.isPicking ? before : undefined;
  }

  private hover(element: Element | undefined): void {
    if (!this.isPicking) return;
    this.hovered = element;
    this.hoverBox.place(element === this.locked?.element ? undefined : element);
  }

  /** While picking, the page must not react to the press that selects. */
  private take(event: Event): Element | undefined {
    const element = this.isPicking ? inspectable(event.target) : undefined;
    if (element) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
    return element;
  }

  private lock(element: Element | undefined): void {
    if (!element) return;
    // Comes before any change of state: if the description fails, the earlier selection stays and
    // nothing is sent.
    const selection = describeElement(element, this.defaultFile);
    this.locked = { element, selector: selection.selector };
    this.hovered = undefined;
    this.draw();
    this.send({ type: 'kest-inspector:selected', selection });
  }

  /**
   * The first Escape gives up the selection and the next one ends picking. Outside a live window
   * that second step is not taken here.
   */
  private escape(): void {
    if (this.locked) {
      this.release();
    } else if (this.isLive && this.isPicking) {
      this.setPicking(false);
      this.send({ type: 'kest-inspector:picking-left', enabled: false });
    }
  }

  /** A page that draws itself again replaces the element by an equal one. */
  private follow(): void {
    if (!this.locked) return;
    const { element, selector } = this.locked;
    // The same element is kept while it is in the page, even if its selector would now find
    // another.
    const current = membersOf(element).isConnected ? element : lookUp(selector);
    // With no equal element left, the selection is dropped and reported as cleared.
    if (current) this.locked = { element: current, selector };
    else this.release();
    this.draw();
  }

  private release(): void {
    this.clear();
    this.send({ type: 'kest-inspector:cleared' });
  }
}

/** Before the page's own listeners. */
function listen<Kind extends keyof DocumentEventMap>(
  kind: Kind,
  react: (event: DocumentEventMap[Kind]) => void,
): void {
  page.addEventListener(kind, (event) => quietly(() => react(event)), true);
}

function inspectable(target: EventTarget | null): Element | undefined {
  // Overlays, the body and the root cannot be picked. For take this also means that a press on
  // them reaches the page as usual.
  if (!(target instanceof Element) || !page.body || isOverlay(target)) return undefined;
  return target === page.body || target === page.documentElement ? undefined : target;
}

function lookUp(selector: string): Element | undefined {
  try {
    return inspectable(page.querySelector(selector));
  } catch {
    // Ids and class names stand in it unescaped.
    return undefined;
  }
}
