import { timingSafeEqual } from 'node:crypto';
import type { IncomingHttpHeaders } from 'node:http';
import { isLoopbackHostName } from '../../shared/loopback';
import { readEnvironment } from '../context';

/** What the gate looks at: an `IncomingMessage` has it all. */
export interface GateRequest {
  method?: string;
  url?: string;
  headers: IncomingHttpHeaders;
  socket: { localPort?: number };
}

const LOOPBACK_HOST_HEADER_RE = /^(127\.0\.0\.1|localhost|\[::1\])(?::(\d{1,5}))?$/i;
const PREVIEW_PAGE = '/api/apps/gui-preview';
const PREVIEW_ASSETS = '/api/apps/gui-preview-asset/';
const PREVIEW_HOST_RE = /^([0-9a-f]+)\.(localhost(?::\d+)?)$/;
const HUB_PAGES = ['/', '/index.html'];

/**
 * Whether a request may pass. Any web page that the user opens can reach a loopback port, so a request needs the
 * token of the application's own windows, or has to come from this server's own pages, or from no page at all.
 */
export function isAllowedStudioHttpRequest(request: GateRequest): boolean {
  if (header(request, 'upgrade') || !isLoopbackHostHeader(header(request, 'host'))) return false;
  if (hasValidLocalClientToken(request)) return header(request, 'origin') !== '';

  const referer = header(request, 'referer');
  const page = referer ? parseUrl(referer) : undefined;
  if (referer && !page) return false;
  // A preview shows foreign files: it may load its own, and nothing else.
  if (page && (page.pathname === PREVIEW_PAGE || page.pathname.startsWith(PREVIEW_ASSETS))) {
    return isPreviewAssetGetRequest(request);
  }

  const origin = header(request, 'origin');
  if (origin === 'null') return isPreviewAssetGetRequest(request);
  if (origin !== undefined) return isTrusted(origin, request);

  if (!['cross-site', 'same-site'].includes(header(request, 'sec-fetch-site') ?? '')) return true;
  if (isPreviewAssetGetRequest(request)) return true;
  if (!isRead(request) || !page) return false;
  return isTrusted(page.origin, request) && HUB_PAGES.includes(page.pathname);
}

/**
 * A preview's folder also has a host name of its own, "<token>.localhost", so that addresses from the root stay in
 * it. Whatever is asked of that name becomes a request for one of the folder's files.
 */
export function confineToPreviewAssets(request: GateRequest): void {
  const [, token, host] = PREVIEW_HOST_RE.exec(header(request, 'host') ?? '') ?? [];
  if (!token) return;
  request.url = PREVIEW_ASSETS + token + getRequestPath(request);
  request.headers.host = host;
}

/** Whether a page of this origin may also read the answer. */
export function mayReadAnswers(origin: string, request: GateRequest): boolean {
  if (hasValidLocalClientToken(request)) return true;
  return origin === 'null' ? isPreviewAssetGetRequest(request) : isTrusted(origin, request);
}

const isTrusted = (origin: string, request: GateRequest) =>
  isTrustedBackendOrigin(origin, header(request, 'host'), request.socket.localPort);

/** Whether an origin is this server itself or one of the loopback origins that its starter named. */
export function isTrustedBackendOrigin(origin: string, host?: string, localPort?: number): boolean {
  const url = parseUrl(origin);
  if (url?.protocol !== 'http:' || url.username || url.password) return false;
  if (!isLoopbackHostName(url.hostname)) return false;
  const ownPort = parseStrictLoopbackHostHeader(host)?.port ?? String(localPort || 80);
  return (url.port || '80') === ownPort || allowedOrigins().includes(url.origin);
}

export function isLoopbackHostHeader(value: string | undefined): boolean {
  return parseStrictLoopbackHostHeader(value) !== undefined;
}

/** The host and port of a `Host` header that names this computer and nothing else. */
export function parseStrictLoopbackHostHeader(
  value: string | undefined,
): { hostname: string; port?: string } | undefined {
  const match = LOOPBACK_HOST_HEADER_RE.exec(value ?? '');
  if (!match?.[1]) return undefined;
  const hostname = match[1].toLowerCase();
  if (match[2] === undefined) return { hostname };
  const port = Number(match[2]);
  if (port < 1 || port > 65_535) return undefined;
  return port === 80 ? { hostname } : { hostname, port: String(port) };
}

export function hasValidLocalClientToken(request: GateRequest): boolean {
  return tokenMatches(request, 'local-token', readEnvironment('KEST_BACKEND_CLIENT_TOKEN'));
}

export function hasShutdownToken(request: Pick<GateRequest, 'headers'>): boolean {
  return tokenMatches(request, 'shutdown-token', readEnvironment('KEST_SHUTDOWN_TOKEN'));
}

/** The path of a request as it arrived, still percent-encoded. */
export function getRequestPath(request: GateRequest): string {
  return parseUrl(request.url ?? '/', 'http://127.0.0.1')?.pathname ?? '/';
}

export function header(request: Pick<GateRequest, 'headers'>, name: string): string | undefined {
  const value = request.headers[name];
  return Array.isArray(value) ? value[0] : value;
}

function tokenMatches(request: Pick<GateRequest, 'headers'>, name: string, expectedToken: string): boolean {
  const given = header(request, `x-kest-${name}`) ?? header(request, `x-varnet-${name}`) ?? '';
  const provided = Buffer.from(given.trim());
  const expected = Buffer.from(expectedToken.trim());
  return expected.length > 0 && provided.length === expected.length && timingSafeEqual(provided, expected);
}

export function isPreviewAssetGetRequest(request: GateRequest): boolean {
  return isRead(request) && getRequestPath(request).startsWith(PREVIEW_ASSETS);
}

function isRead({ method = 'GET' }: GateRequest): boolean {
  return ['GET', 'HEAD'].includes(method.toUpperCase());
}

function allowedOrigins(): string[] {
  return readEnvironment('KEST_ALLOWED_ORIGINS')
    .split(',')
    .map((origin) => origin.trim().toLowerCase());
}

function parseUrl(text: string, base?: string): URL | undefined {
  return URL.canParse(text, base) ? new URL(text, base) : undefined;
}
