import type { HubNotice } from '../../../shared/hubMessages';
import type { HubLink } from '../../hub/hubLink';
import { clampRectToViewport, type MeasuredTarget } from './geometry';

/** A view takes a while to settle, so a control is measured several times. */
export interface Pass {
  at: 'once' | 'frame' | number;
  scroll?: true;
}

export interface MeasuringPlan {
  /** Tells the questions of one layer from those of another. */
  idPrefix: string;
  passes: readonly Pass[];
  /** A control of the hub page: by its selector, or by the reference that the page gave it. */
  inHub?: { selector: string; ref?: string };
  measure(scroll: boolean): void;
  /** The answer to the latest question; null when the page has found nothing that can be seen. */
  onHubAnswer(target: MeasuredTarget | null, focused?: boolean): void;
}

/** Says when one control is to be measured, and asks the hub page for it. Its timers and listeners end together. */
export class Measuring {
  private readonly end = new AbortController();
  private readonly sizes = new ResizeObserver(() => this.soon());
  private watched: Element | null = null;
  private timers: ReturnType<typeof setTimeout>[] = [];
  private frame = 0;
  private requestId = '';

  constructor(
    private readonly hub: HubLink,
    private readonly plan: MeasuringPlan,
  ) {}

  start(): void {
    const { signal } = this.end;
    addEventListener('resize', this.soon, { signal });
    addEventListener('scroll', this.soon, { signal, capture: true, passive: true });
    if (this.plan.inHub) this.hub.listen((notice) => this.hear(notice), signal);
    this.runPasses();
  }

  stop(): void {
    this.end.abort();
    this.sizes.disconnect();
    this.timers.forEach(clearTimeout);
    cancelAnimationFrame(this.frame);
  }

  /** Measures in the next frame, however often it is asked for. */
  readonly soon = (): void => {
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.plan.measure(false);
    });
  };

  /** A control also moves when what holds it changes its size, as when the sidebar or the chat opens. */
  watch(element: Element | null): void {
    if (!element || element === this.watched) return;
    this.watched = element;
    this.sizes.disconnect();
    for (let part: Element | null = element; part; part = part.parentElement) this.sizes.observe(part);
  }

  /** False when the control is none of the hub page's, or the page is not shown. */
  askHub(scrollIntoView: boolean, focus = false): boolean {
    const { inHub, idPrefix } = this.plan;
    const frame = inHub && this.hub.shownFrame();
    this.requestId = frame ? newRequestId(idPrefix) : '';
    if (!frame) return false;
    this.watch(frame);
    if (focus) frame.focus();
    this.hub.postToStudioHub({
      type: 'kest:tour-measure-request',
      requestId: this.requestId,
      ...inHub,
      scrollIntoView,
      ...(focus && { focus }),
    });
    return true;
  }

  private runPasses(): void {
    this.timers.forEach(clearTimeout);
    this.timers = [];
    for (const { at, scroll = false } of this.plan.passes) {
      if (at === 'once') this.plan.measure(scroll);
      else if (at === 'frame') this.soon();
      else this.timers.push(setTimeout(() => this.plan.measure(scroll), at));
    }
  }

  private hear(notice: HubNotice): void {
    if (notice.type === 'torvane:hub-scroll') this.soon();
    // A page that was still loading has missed the questions.
    if (notice.type === 'torvane:hub-ready') this.runPasses();
    if (notice.type === 'kest:tour-measure-rect' && this.requestId && notice.requestId === this.requestId) {
      this.plan.onHubAnswer(this.inWindow(notice), notice.focused);
    }
  }

  private inWindow({ rect }: Extract<HubNotice, { type: 'kest:tour-measure-rect' }>): MeasuredTarget | null {
    const frame = this.hub.shownFrame()?.getBoundingClientRect();
    if (!rect || !frame) return null;
    const { left = 0, top = 0, width = 0, height = 0, radius } = rect;
    const iframeSelector = this.plan.inHub?.selector || this.plan.inHub?.ref;
    return clampRectToViewport(
      { left: frame.left + left, top: frame.top + top, width, height },
      { borderRadius: radius || 6, el: null, fromIframe: true, iframeSelector },
    );
  }
}

export const newRequestId = (prefix: string): string =>
  `${prefix}_${Date.now()}_${Math.random().toString(36).slice(2, 7)}`;
