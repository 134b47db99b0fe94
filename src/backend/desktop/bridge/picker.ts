import type { BridgeReport } from '../../../shared/inspectorMessages';
import { describeElement } from './describe';
import { Box, Hint, isOverlay } from './overlays';

const PRESSES = ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'dblclick', 'auxclick', 'contextmenu'];
const FOLLOW_MS = 400;

/** Lets the user point at an element of the page and lock it with a click. */
export class Picker {
  private isPicking = false;
  private isHintAllowed = true;
  private hovered: Element | undefined;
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
    document.addEventListener('mousemove', ({ target }) => this.hover(inspectable(target)), true);
    document.addEventListener(
      'mouseout',
      ({ relatedTarget }) => relatedTarget || this.hover(undefined),
      true,
    );
    document.addEventListener('click', (event) => this.lock(this.take(event)), true);
    for (const press of PRESSES) document.addEventListener(press, (event) => this.take(event), true);
    document.addEventListener('keydown', ({ key }) => key === 'Escape' && this.escape(), true);
    window.addEventListener('scroll', () => this.draw(), true);
    window.addEventListener('resize', () => this.draw());
    // After a reload, picking is switched on before there is anything to draw on.
    document.addEventListener('DOMContentLoaded', () => this.draw());
    setInterval(() => this.follow(), FOLLOW_MS);
  }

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
    this.hoverBox.place(this.hovered === locked ? undefined : this.hovered);
    this.hint.show(this.isLive && this.isPicking && this.isHintAllowed, locked !== undefined);
    this.drawCursor();
  }

  private drawCursor(): void {
    const style = document.documentElement?.style;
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
    const selection = describeElement(element, this.defaultFile);
    this.locked = { element, selector: selection.selector };
    this.hovered = undefined;
    this.draw();
    this.send({ type: 'kest-inspector:selected', selection });
  }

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
    const current = element.isConnected ? element : lookUp(selector);
    if (current) this.locked = { element: current, selector };
    else this.release();
    this.draw();
  }

  private release(): void {
    this.clear();
    this.send({ type: 'kest-inspector:cleared' });
  }
}

function inspectable(target: EventTarget | null): Element | undefined {
  if (!(target instanceof Element) || !document.body || isOverlay(target)) return undefined;
  return target === document.body || target === document.documentElement ? undefined : target;
}

function lookUp(selector: string): Element | undefined {
  try {
    return inspectable(document.querySelector(selector));
  } catch {
    // Ids and class names stand in it unescaped.
    return undefined;
  }
}
