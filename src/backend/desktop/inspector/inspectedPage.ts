import type { BridgeCommand } from '../../../shared/inspectorMessages';
import { isJsonObject, parseJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { BRIDGE_SOURCE } from '../bridge/script';
import { CdpConnection } from './devtools/connection';
import { CdpError } from './devtools/webSocketClient';

const DESKTOP_INSPECTOR_BINDING_NAME = '__kestInspectorEmit';
const SOURCE = `window.__KEST_DESKTOP_INSPECTOR__ = true;\n${BRIDGE_SOURCE}`;
/** A page that is still loading gets a moment to draw itself. */
const VIEWPORT = `new Promise((resolve) => {
  if (document.readyState === 'complete') return resolve();
  addEventListener('load', () => setTimeout(resolve, 100));
  setTimeout(resolve, 3000);
}).then(() => ({ x: scrollX, y: scrollY, width: innerWidth, height: innerHeight, scale: 1 / (devicePixelRatio || 1) }))`;

export const ignore = () => undefined;

export function connectToPage(
  page: JsonObject,
  onReport: (report: JsonObject) => void,
): Promise<CdpConnection> {
  return CdpConnection.open(trimmed(page.webSocketDebuggerUrl), (method, { name, payload }) => {
    if (method === 'Runtime.bindingCalled' && name === DESKTOP_INSPECTOR_BINDING_NAME)
      onReport(parseJsonObject(trimmed(payload)) ?? {});
  });
}

/** Puts the element picker into the page's document, and into all its later ones. */
export async function installBridge(page: CdpConnection, source = SOURCE): Promise<void> {
  await page.call('Runtime.enable');
  await page.call('Page.enable');
  await page.call('Runtime.addBinding', { name: DESKTOP_INSPECTOR_BINDING_NAME });
  await page.call('Page.addScriptToEvaluateOnNewDocument', { source });
  await page.call('Runtime.evaluate', { expression: source });
}

export function tell(page: CdpConnection, command: BridgeCommand, timeoutMs?: number): Promise<unknown> {
  const expression = `window.__kestInspectorCommand?.(${JSON.stringify(command)})`;
  return page.call('Runtime.evaluate', { expression }, timeoutMs);
}

export const bringToFront = (page: CdpConnection) => page.call('Page.bringToFront', {}, 3000);

/** What the window shows, in CSS pixels and without the picker's hint. */
export async function screenshotPng(page: CdpConnection): Promise<Buffer> {
  const probe = await page
    .call('Runtime.evaluate', { expression: VIEWPORT, returnByValue: true, awaitPromise: true }, 4000)
    .catch(ignore);
  const viewport = isJsonObject(probe?.result) ? probe.result.value : undefined;
  const clip = isJsonObject(viewport) && viewport.width && viewport.height ? viewport : undefined;
  await tell(page, { type: 'kest-inspector:show-hint', visible: false }, 4000).catch(ignore);
  try {
    const { data } = await page.call('Page.captureScreenshot', { format: 'png', clip }, 12_000);
    if (typeof data !== 'string' || data === '')
      throw new CdpError('The application returned an empty screenshot.');
    return Buffer.from(data, 'base64');
  } finally {
    tell(page, { type: 'kest-inspector:show-hint', visible: true }).catch(ignore);
  }
}

const ENTITIES: Record<string, string> = {
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#x27;': "'",
  '&#39;': "'",
  '&amp;': '&',
};

/** The list of pages gives their titles as markup. */
export function describePage({ id, title, url }: JsonObject) {
  const plain = trimmed(title).replace(/&[#\w]+;/g, (entity) => ENTITIES[entity] ?? entity);
  return { id: String(id), title: plain.slice(0, 160), url: trimmed(url).slice(0, 300) };
}
