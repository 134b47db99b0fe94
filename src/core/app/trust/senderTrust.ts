import { pathToFileURL } from 'node:url';
import { isLoopbackHostName } from '../../../shared/loopback';
import type { AppPage } from './appPage';

/** A frame of a window, as far as trust depends on it. */
export interface FrameFacts {
  /** The window is one of the open persona windows. */
  knownWindow: boolean;
  isMainFrame: boolean;
  frameUrl: string;
  mainFrameUrl: string;
}

export interface BackendRequestFacts extends FrameFacts {
  isDirectChildOfMainFrame: boolean;
  isSubFrameDocument: boolean;
  url: string;
  origin?: string;
}

/** What a frame of the application page may load from the backend with the token. */
const SAFE_EMBED_SUBFRAME_PATHS = new Set(['/', '/index.html', '/api/apps/gui-preview']);

export function isSafeExternalHttpUrl(value: unknown): value is string {
  if (typeof value !== 'string' || /[\0\r\n]/.test(value)) return false;
  const url = parseUrl(value.trim());
  return url?.protocol === 'http:' || url?.protocol === 'https:';
}

/** Whether an address is a page of the application. The packaged page is known by its file, whatever its query. */
export function isAllowedAppNavigationUrl(target: string, page: AppPage): boolean {
  const url = parseUrl(target);
  if (!url) return false;
  if (page.developmentUrl && url.origin === normalizeOrigin(page.developmentUrl)) return true;
  return url.protocol === 'file:' && url.host === '' && url.pathname === pathToFileURL(page.file).pathname;
}

/** Only the main frame of a persona window that shows the application's page may use the core. */
export function isTrustedIpcSender(sender: FrameFacts, page: AppPage): boolean {
  return (
    sender.knownWindow &&
    sender.isMainFrame &&
    isAllowedAppNavigationUrl(sender.frameUrl, page) &&
    isAllowedAppNavigationUrl(sender.mainFrameUrl, page)
  );
}

/**
 * The token goes with what the application page itself asks of the backend, and with the loading of the hub
 * page or a preview into a frame of that page. What such a frame asks for never carries it.
 */
export function shouldAttachLocalBackendToken(
  request: BackendRequestFacts,
  page: AppPage,
  backend: { token: string; port: number },
): boolean {
  const url = parseUrl(request.url);
  if (!backend.token || !request.knownWindow || !url) return false;
  if (url.protocol !== 'http:' || !isLoopbackHostName(url.hostname)) return false;
  if (Number(url.port || 80) !== backend.port) return false;
  if (!isAllowedAppNavigationUrl(request.mainFrameUrl, page)) return false;
  const allowedFrame = request.isSubFrameDocument
    ? request.isDirectChildOfMainFrame && SAFE_EMBED_SUBFRAME_PATHS.has(url.pathname)
    : request.isMainFrame && isAllowedAppNavigationUrl(request.frameUrl, page);
  return allowedFrame && isOwnOrigin(request, page);
}

function isOwnOrigin({ origin, mainFrameUrl }: BackendRequestFacts, page: AppPage): boolean {
  if (origin === undefined) return true;
  // A file page has no origin of its own: the browser writes "null".
  if (origin.trim() === 'null') return mainFrameUrl.startsWith('file://');
  const own = page.developmentUrl && normalizeOrigin(page.developmentUrl);
  return own !== undefined && own !== '' && normalizeOrigin(origin) === own;
}

export function normalizeOrigin(url: string): string | undefined {
  return parseUrl(url)?.origin;
}

function parseUrl(text: string): URL | undefined {
  return URL.canParse(text) ? new URL(text) : undefined;
}
