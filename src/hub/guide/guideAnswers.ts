import type { HubNotice, HubRequest, MeasuredRect } from '../../shared/hubMessages';
import { focusTargetElement, isElementVisibleForInspection, LiveControls, visibleBoxOf } from '../../ui';

type Request<T extends HubRequest['type']> = Extract<HubRequest, { type: T }>;

const liveControls = new LiveControls('iframe');
/** The element that was measured last, or nothing while one is awaited. */
let watched: { element?: Element; changes: ResizeObserver | MutationObserver } | undefined;

/** Lists what a person can use here now: the controls of the open dialog, or else those of the page. */
export function answerScanRequest({
  requestId,
  query,
  limit,
}: Request<'kest:guide-scan-controls'>): HubNotice {
  const dialog = openDialog();
  const scope = dialog ? `iframe:dialog:${dialog.id}` : 'iframe';
  const found = liveControls.scan(dialog ?? document.body, { scope, query, limit });
  return { type: 'kest:guide-scan-controls-result', requestId, scope, ...found };
}

/** `onMoved` is called when the answer may have ceased to be true, as when a view comes up or a form gains a field. */
export function answerMeasureRequest(
  request: Request<'kest:tour-measure-request'>,
  onMoved: () => void,
): HubNotice {
  const { requestId, focus, scrollIntoView } = request;
  const element = findElement(request);
  if (!element) {
    awaitElement(request, onMoved);
    return { type: 'kest:tour-measure-rect', requestId, ...(focus && { focused: false }) };
  }
  watch(element, onMoved);
  if (scrollIntoView) element.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  const focused = focus && focusTargetElement(element);
  return { type: 'kest:tour-measure-rect', requestId, rect: rectOf(element), ...(focus && { focused }) };
}

const openDialog = () => [...document.querySelectorAll('dialog:modal')].at(-1);

/** What lies behind a dialog does not count: it would be ringed on that dialog. */
function findElement(request: Request<'kest:tour-measure-request'>): Element | undefined {
  const element = findAnywhere(request);
  return openDialog()?.contains(element ?? null) === false ? undefined : element;
}

function findAnywhere({ ref, selector }: Request<'kest:tour-measure-request'>): Element | undefined {
  if (ref) return liveControls.find(ref);
  try {
    const element = selector ? document.querySelector(selector) : null;
    return element && isElementVisibleForInspection(element) ? element : undefined;
  } catch {
    // Not a selector.
    return undefined;
  }
}

function watch(element: Element, onMoved: () => void): void {
  if (watched?.element === element) return;
  watched?.changes.disconnect();
  const changes = new ResizeObserver(onMoved);
  watched = { element, changes };
  for (let part: Element | null = element; part; part = part.parentElement) changes.observe(part);
}

function awaitElement(request: Request<'kest:tour-measure-request'>, onAppeared: () => void): void {
  watched?.changes.disconnect();
  const changes = new MutationObserver(() => {
    if (!findElement(request)) return;
    changes.disconnect();
    onAppeared();
  });
  watched = { changes };
  changes.observe(document.body, { subtree: true, childList: true, attributes: true });
}

function rectOf(element: Element): MeasuredRect {
  const radius = Number.parseFloat(getComputedStyle(element).borderTopLeftRadius);
  return { ...visibleBoxOf(element), ...(radius > 0 && { radius }) };
}
