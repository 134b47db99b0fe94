/*
 * Searches for the control of one highlight request, in the window or in the hub page, and keeps
 * its measured place up to date. `search` sets up a `Measuring` whose passes call `measure`; the
 * result comes from `measureInWindow` or, when the hub page was asked, from `takeHubAnswer`. Both
 * end in `hold`, which shows the target and reports success. If nothing has been reported when the
 * timer runs out, `giveUp` reports the failure.
 */
import type { GuideUiCommandResult } from '../../../shared/guide/commands';
import { getUiComponentDoc } from '../../../shared/guide/uiCatalog';
import type { UiComponentDoc } from '../../../shared/guide/uiDocs';
import { focusTargetElement } from '../../../ui';
import { type HubLink, hubModalStateAtom } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import { hasTerminalFocus } from '../../terminals/terminalFocus';
import type { GuideHighlightRequest } from '../layers';
import {
  bringIntoView,
  type MeasuredTarget,
  measureElementWithPadding,
  resolveVisibleElement,
} from '../pointing/geometry';
import { Measuring, type Pass } from '../pointing/measuring';
import { findTopmostOpenModalDialog } from '../pointing/modalStack';
import { type LiveControlTarget, resolveLiveControlTarget } from './inventory';

/**
 * Later than the last pass of either list, at 520, so that all of them have had their turn before
 * a failure is reported.
 */
const GIVE_UP_MS = 1400;

/** A component's view has yet to come up; a live control is there already. */
const COMPONENT_PASSES: Pass[] = [{ at: 60, scroll: true }, { at: 220, scroll: true }, { at: 520 }];
const LIVE_PASSES: Pass[] = [{ at: 10, scroll: true }, { at: 120, scroll: true }, { at: 320 }];

export interface Highlighted {
  target: MeasuredTarget;
  /** What is known of a live control. */
  meta: LiveControlTarget['meta'];
}

/** Finds the control of one highlight, follows it, and gives the guide its one answer. */
export class Highlighting {
  private readonly component: UiComponentDoc | null;
  private measuring: Measuring | undefined;
  private giveUpTimer: ReturnType<typeof setTimeout> | undefined;
  private stopFollowingHub: (() => void) | undefined;
  private meta: LiveControlTarget['meta'];
  /**
   * True until the focus has been tried once; later measurements must not pull the keyboard back
   * from the user.
   */
  private isFocusDue: boolean;
  /**
   * Outlives a restarted search: `hold` runs at every measurement, but the request gets one
   * answer.
   */
  private hasReported = false;

  constructor(
    private readonly window: WindowContext,
    private readonly hub: HubLink,
    private readonly request: GuideHighlightRequest,
    private readonly show: (highlighted: Highlighted | null) => void,
  ) {
    this.component = getUiComponentDoc(request.componentId, window.persona);
    this.isFocusDue = request.focus === true;
  }

  start(): void {
    // A dialog that opens or closes in the hub page can change what is visible, so the search
    // begins anew.
    this.stopFollowingHub = this.window.store.sub(hubModalStateAtom, () => this.search());
    this.search();
  }

  stop(): void {
    this.stopFollowingHub?.();
    this.endSearch();
  }

  measureSoon(): void {
    this.measuring?.soon();
  }

  private search(): void {
    const { requestId, componentId } = this.request;
    const selector = this.component?.iframeSelector;
    const liveInHub = componentId.startsWith('iframe:') ? { selector: '', ref: componentId } : undefined;
    // Ends the former search first, so that only one set of passes and one timer are running.
    this.endSearch();
    this.show(null);
    this.measuring = new Measuring(this.hub, {
      idPrefix: `pi_${requestId}`,
      passes: this.component ? COMPONENT_PASSES : LIVE_PASSES,
      inHub: selector ? { selector } : liveInHub,
      measure: (scroll) => this.measure(scroll),
      onHubAnswer: (target, focused) => this.takeHubAnswer(target, focused),
    });
    this.measuring.start();
    this.giveUpTimer = setTimeout(() => this.giveUp(), GIVE_UP_MS);
  }

  private endSearch(): void {
    this.measuring?.stop();
    clearTimeout(this.giveUpTimer);
  }

  private measure(scroll: boolean): void {
    // Looked up even when the hub page is going to answer, because this also refreshes `meta`.
    const element = this.findInWindow();
    if (!this.measuring?.askHub(scroll, this.isFocusDue)) this.measureInWindow(element, scroll);
  }

  private findInWindow(): Element | null {
    if (this.component) return resolveVisibleElement(this.component);
    const { element, meta } = resolveLiveControlTarget(this.request.componentId);
    // Keeps the last known description when the control can no longer be found.
    this.meta = meta ?? this.meta;
    return element ?? null;
  }

  private measureInWindow(element: Element | null, scroll: boolean): void {
    // A request for focus scrolls at once, since the control is focused and measured again right
    // after; a smooth scroll would still be moving.
    const glides = this.component && !this.request.focus;
    if (element && scroll) bringIntoView(element, glides ? 'smooth' : 'instant');
    this.measuring?.watch(element);
    const target = measureElementWithPadding(element);
    if (!element || !target || !this.isFocusDue) {
      this.hold(target);
      return;
    }
    // Spent before the attempt, whether or not the focus is then taken.
    this.isFocusDue = false;
    // What is typed into a terminal would press the control.
    const focused = !hasTerminalFocus() && focusTargetElement(element);
    // Taking the focus may have scrolled it.
    this.hold(measureElementWithPadding(element) ?? target, focused);
  }

  private takeHubAnswer(target: MeasuredTarget | null, focusedInPage: boolean | undefined): void {
    // While the hub page has the focus, the window's active element is its frame. The page's own
    // word does not count if the keyboard is elsewhere or a modal dialog lies on top.
    const hasKeyboard = !findTopmostOpenModalDialog() && document.activeElement === this.hub.shownFrame();
    const focused = focusedInPage && hasKeyboard;
    // Undefined means that the page said nothing about focus, so it stays due; a plain false
    // counts as tried.
    if (target && focused !== undefined) this.isFocusDue = false;
    // When the page has no target, an element of the window takes its place if there is one.
    this.hold(target ?? measureElementWithPadding(this.findInWindow()), focused);
  }

  private hold(target: MeasuredTarget | null, focused?: boolean): void {
    this.show(target && { target, meta: this.meta });
    // Nothing found yet is no failure: the ring goes, and the timer decides about the answer.
    if (!target) return;
    const { x, y, width, height } = target;
    const panelId = this.knownPanelId() ?? (target.fromIframe ? 'iframe' : 'live-ui');
    this.report({ ok: true, panelId, visible: true, focused, rect: { x, y, width, height } });
  }

  private giveUp(): void {
    // A view that came up late has left the ring on a stand-in.
    this.measureSoon();
    // After an earlier success only the new measurement above was wanted.
    if (this.hasReported) return;
    // A last try without scrolling. If it finds the component, `hold` reports success and the
    // failure below is ignored.
    if (this.component) this.measureInWindow(this.findInWindow(), false);
    const error = `Component "${this.request.componentId}" is currently not visible in the active layout.`;
    this.report({ ok: false, panelId: this.knownPanelId(), visible: false, error });
  }

  private knownPanelId(): string | undefined {
    return this.component?.panelId ?? this.meta?.scope;
  }

  private report(result: Omit<GuideUiCommandResult, 'requestId' | 'componentId'>): void {
    if (this.hasReported) return;
    this.hasReported = true;
    const { requestId, componentId } = this.request;
    this.window.core.ackGuideUiCommand({ requestId, componentId, ...result });
  }
}
