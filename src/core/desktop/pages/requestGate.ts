import type Protocol from 'devtools-protocol';
import type { Session } from '../protocol/connection';
import { within } from '../timeLimit';
import type { RequestInfo } from '../types';
import type { PageWindow } from './pageWindow';

const LOOPBACK_HOSTS = ['127.0.0.1', 'localhost', '[::1]'];
const WINDOW_LIMIT_MS = 10_000;

type Paused = Protocol.Fetch.RequestPausedEvent;

export interface RequestRules {
  /** The window that a frame belongs to, as soon as it is known. */
  windowOfFrame(frameId: string): Promise<PageWindow | undefined>;
  headers(request: RequestInfo): Record<string, string | null> | undefined;
  mayNavigate(url: string, window: PageWindow): boolean;
}

/** The browser pauses every document and every loopback request here; each one is answered. */
export async function openRequestGate(browser: Session, rules: RequestRules): Promise<void> {
  browser.on('Fetch.requestPaused', (paused) => {
    const { requestId } = paused;
    void answer(browser, paused, rules)
      .catch(() => browser.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }))
      .catch(() => {
        // It ended by itself in the meantime.
      });
  });
  await browser.send('Fetch.enable', {
    patterns: [
      { urlPattern: '*', resourceType: 'Document' },
      ...LOOPBACK_HOSTS.flatMap((host) => [
        { urlPattern: `http://${host}/*` },
        { urlPattern: `http://${host}:*` },
      ]),
    ],
  });
}

async function answer(browser: Session, paused: Paused, rules: RequestRules): Promise<void> {
  const { requestId, request, frameId } = paused;
  const window = await within(WINDOW_LIMIT_MS, rules.windowOfFrame(frameId), 'The window').catch(
    () => undefined,
  );
  if (window && paused.resourceType === 'Document' && frameId === window.id) {
    if (!(await mayLoad(request.url, window, rules))) {
      await browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
  }
  await browser.send('Fetch.continueRequest', { requestId, headers: changedHeaders(paused, window, rules) });
}

/** The first document was asked for by the application; it waits until the window is prepared. */
async function mayLoad(url: string, window: PageWindow, rules: RequestRules): Promise<boolean> {
  if (window.loading) return rules.mayNavigate(url, window);
  await within(WINDOW_LIMIT_MS, window.prepared, 'Preparing the page');
  window.loading = true;
  return true;
}

function changedHeaders(
  { request, frameId, resourceType }: Paused,
  window: PageWindow | undefined,
  rules: RequestRules,
): Protocol.Fetch.HeaderEntry[] | undefined {
  if (!isLoopback(request.url)) return;
  const changes = rules.headers({
    url: request.url,
    method: request.method,
    frame: window?.frame(frameId),
    isSubFrameDocument: resourceType === 'Document' && frameId !== window?.id,
    headers: request.headers,
  });
  return changes && replaceHeaders(request.headers, changes);
}

/** Names of headers count whatever their letter case. */
function replaceHeaders(
  headers: Record<string, string>,
  changes: Record<string, string | null>,
): Protocol.Fetch.HeaderEntry[] {
  const changed = new Set(Object.keys(changes).map((name) => name.toLowerCase()));
  const kept = Object.entries(headers).filter(([name]) => !changed.has(name.toLowerCase()));
  return [...kept, ...Object.entries(changes)].flatMap(([name, value]) =>
    value === null ? [] : [{ name, value }],
  );
}

function isLoopback(address: string): boolean {
  const { protocol, hostname } = new URL(address);
  return protocol === 'http:' && LOOPBACK_HOSTS.includes(hostname);
}
