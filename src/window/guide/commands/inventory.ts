/*
 * Collects the controls that are visible in the window and in the hub page, and leads from a
 * reference back to its control. `inspectVisibleControls` supplies the scans from which
 * `listControls` chooses; the hub page is asked by message and its descriptions are kept in
 * `iframeControlMeta`. `resolveLiveControlTarget` later draws on that map, on `liveControls` or on
 * the document, depending on the reference's prefix.
 */
import type { GuideUiScope } from '../../../shared/guide/commands';
import type { VisibleControl } from '../../../shared/hubMessages';
import { clampText, describeControl, isElementVisibleForInspection, LiveControls } from '../../../ui';
import type { HubLink } from '../../hub/hubLink';
import { newRequestId } from '../pointing/measuring';
import { findTopmostOpenModalDialog, isOpenModalDialog } from '../pointing/modalStack';
import { type ControlList, listControls, MAX_VISIBLE_CONTROLS } from './controlLists';

// The controls that the user sees right now, and the way back to each from its reference.

const HUB_WAIT_MS = 350;
/**
 * Room for the last three full replies, at the 80 controls asked for each time.
 */
const MAX_HUB_CONTROLS = 250;

const liveControls = new LiveControls('ui');
const iframeControlMeta = new Map<string, VisibleControl>();

export function inspectVisibleControls(hub: HubLink, scope: GuideUiScope = 'auto', query = '') {
  const modal = findTopmostOpenModalDialog();
  const scan = (root: Element, limit: number, isListed?: (element: Element) => boolean): ControlList => {
    const name = scopeName(root);
    return { scope: name, ...liveControls.scan(root, { scope: name, query, limit, isListed }) };
  };
  return listControls(scope, {
    modal: modal ? () => scan(modal, MAX_VISIBLE_CONTROLS) : undefined,
    // The body also contains the dialogs, so whatever belongs to an open modal one is kept out of
    // the workbench list.
    workbench: (limit) => scan(document.body, limit, (element) => rootOf(element) === document.body),
    hub: () => scanIframeVisibleControls(hub, query),
  });
}

function rootOf(element: Element): Element {
  const dialog = element.closest('dialog[open]');
  return isOpenModalDialog(dialog) ? dialog : document.body;
}

/**
 * A dialog with the test id "about" becomes "dialog:about"; one without test id, id or label
 * becomes "dialog:modal".
 */
function scopeName(root: Element): string {
  if (root === document.body) return 'workbench';
  const name = root.getAttribute('data-testid') || root.id || clampText(root.getAttribute('aria-label'), 40);
  return `dialog:${name || 'modal'}`;
}

function scanIframeVisibleControls(hub: HubLink, query: string): Promise<ControlList | undefined> {
  if (!hub.shownFrame()) return Promise.resolve(undefined);
  const requestId = newRequestId('uiscan');
  const end = new AbortController();
  return new Promise((resolve) => {
    // When the time is up, `settle` runs without a list, and the hub page counts as not answering.
    const timer = setTimeout(settle, HUB_WAIT_MS);
    function settle(list?: ControlList): void {
      clearTimeout(timer);
      // Ends the listening too, so a reply after the timeout is no longer heard.
      end.abort();
      resolve(list);
    }
    // Listening begins before the question is posted, and the request id sorts out replies to
    // other scans.
    hub.listen((notice) => {
      if (notice.type !== 'kest:guide-scan-controls-result' || notice.requestId !== requestId) return;
      const controls = Array.isArray(notice.controls) ? notice.controls : [];
      remember(controls);
      settle({ controls, scope: notice.scope || 'iframe', truncated: Boolean(notice.truncated) });
    }, end.signal);
    hub.postToStudioHub({ type: 'kest:guide-scan-controls', requestId, query, limit: MAX_VISIBLE_CONTROLS });
  });
}

function remember(controls: VisibleControl[]): void {
  for (const control of controls) iframeControlMeta.set(control.ref, control);
  // A map keeps its insertion order, so the earliest go first: of 260 references the first 10 are
  // deleted, and with 250 or fewer the slice is empty.
  for (const ref of [...iframeControlMeta.keys()].slice(0, -MAX_HUB_CONTROLS)) iframeControlMeta.delete(ref);
}

export interface LiveControlTarget {
  /** Of a control of the window. Whether one of the hub page still exists, only that page knows. */
  element?: Element;
  meta?: Pick<VisibleControl, 'label' | 'section' | 'scope'>;
}

export function resolveLiveControlTarget(ref: string): LiveControlTarget {
  // Comes without an element, and without meta if the reference was not in a remembered reply.
  if (ref.startsWith('iframe:')) return { meta: iframeControlMeta.get(ref) };
  const element = ref.startsWith('testid:')
    ? findMarked(ref.slice('testid:'.length))
    : liveControls.find(ref);
  if (!element) return {};
  const root = rootOf(element);
  return { element, meta: describeControl(element, root, scopeName(root)) };
}

/** One in the dialog on top comes before one behind it. */
function findMarked(id: string): Element | undefined {
  // Escaped because a quote or backslash in the id would otherwise break the selector, and
  // `querySelectorAll` would throw.
  const value = CSS.escape(id);
  const marked = document.querySelectorAll(`[data-testid="${value}"], [data-tour-target="${value}"]`);
  const candidates = [...marked].filter(isElementVisibleForInspection);
  const modal = findTopmostOpenModalDialog();
  // Without a modal dialog nothing matches, and the first visible one in document order is taken.
  return candidates.find((element) => modal?.contains(element)) ?? candidates[0];
}
