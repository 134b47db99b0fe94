import type { HubNotice, HubRequest, MeasuredRect } from '../../shared/hubMessages';
import { focusTargetElement, isElementVisibleForInspection, LiveControls, visibleBoxOf } from '../../ui';

type Request<T extends HubRequest['type']> = Extract<HubRequest, { type: T }>;

const liveControls = new LiveControls('iframe');

/** Lists what a person can use here now: the controls of the open dialog, or else those of the page. */
export function answerScanRequest({
  requestId,
  query,
  limit,
}: Request<'kest:guide-scan-controls'>): HubNotice {
  const dialog = [...document.querySelectorAll('dialog:modal')].at(-1);
  const scope = dialog ? `iframe:dialog:${dialog.id}` : 'iframe';
  const found = liveControls.scan(dialog ?? document.body, { scope, query, limit });
  return { type: 'kest:guide-scan-controls-result', requestId, scope, ...found };
}

export function answerMeasureRequest(request: Request<'kest:tour-measure-request'>): HubNotice {
  const { requestId, focus, scrollIntoView } = request;
  const element = findElement(request);
  if (!element) return { type: 'kest:tour-measure-rect', requestId, ...(focus && { focused: false }) };
  if (scrollIntoView) element.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  const focused = focus && focusTargetElement(element);
  return { type: 'kest:tour-measure-rect', requestId, rect: rectOf(element), ...(focus && { focused }) };
}

function findElement({ ref, selector }: Request<'kest:tour-measure-request'>): Element | undefined {
  if (ref) return liveControls.find(ref);
  try {
    const element = selector ? document.querySelector(selector) : null;
    return element && isElementVisibleForInspection(element) ? element : undefined;
  } catch {
    // Not a selector.
    return undefined;
  }
}

function rectOf(element: Element): MeasuredRect {
  const radius = Number.parseFloat(getComputedStyle(element).borderTopLeftRadius);
  return { ...visibleBoxOf(element), ...(radius > 0 && { radius }) };
}
