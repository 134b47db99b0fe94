import type Protocol from 'devtools-protocol';
import { isLoopbackHostName, LOOPBACK_HOST_NAMES } from '../../../shared/loopback';
import type { Session } from '../protocol/connection';
import type { RequestInfo } from '../types';
import type { PageWindow } from './pageWindow';

type Paused = Protocol.Fetch.RequestPausedEvent;

export interface RequestRules {
  blankPage: string;
  /** The window that a frame belongs to, as soon as it is known. */
  windowOfFrame(frameId: string): Promise<PageWindow | undefined>;
  headers(request: RequestInfo): Record<string, string | null> | undefined;
  mayNavigate(url: string, window: PageWindow): boolean;
}

/** A server of files does not say how long they hold: a page that is loaded again would show them as they were. */
const ASKS_ANEW = { 'Cache-Control': 'max-age=0' };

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
      ...LOOPBACK_HOST_NAMES.flatMap((host) => [
        { urlPattern: `http://${host}/*` },
        { urlPattern: `http://${host}:*` },
      ]),
    ],
  });
}

async function answer(browser: Session, paused: Paused, rules: RequestRules): Promise<void> {
  const { requestId, request, frameId, resourceType } = paused;
  const window = request.url === rules.blankPage ? undefined : await rules.windowOfFrame(frameId);
  const leaves = resourceType === 'Document' && frameId === window?.id && !window.isBlank;
  if (leaves && !rules.mayNavigate(request.url, window)) {
    await browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  } else {
    await browser.send('Fetch.continueRequest', {
      requestId,
      headers: changedHeaders(paused, window, rules),
    });
  }
}

function changedHeaders(
  { request, frameId, resourceType }: Paused,
  window: PageWindow | undefined,
  rules: RequestRules,
): Protocol.Fetch.HeaderEntry[] | undefined {
  if (!isLoopback(request.url)) return;
  const frame = window?.frame(frameId);
  const isSubFrameDocument = resourceType === 'Document' && frameId !== window?.id;
  const changes = rules.headers({
    url: request.url,
    method: request.method,
    frame,
    isSubFrameDocument,
    headers: request.headers,
  });
  // Another address would first be asked whether it allows such a header.
  const isOwn = isSubFrameDocument || frame?.url.startsWith(`${new URL(request.url).origin}/`);
  const headers = isOwn && !frame?.isMain ? { ...ASKS_ANEW, ...request.headers } : request.headers;
  return changes && replaceHeaders(headers, changes);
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
  return protocol === 'http:' && isLoopbackHostName(hostname);
}
