/*
 * Turns what the desktop reports about a frame or a request into the plain facts that the trust
 * rules judge. Both entry points look the window up afresh on each call, so a window that is no
 * longer listed loses access at once. Nothing is decided here beyond the case of a request without
 * a frame.
 */
import type { FrameRef, RequestInfo } from '../../desktop/types';
import type { BackendProcess } from '../backend/backendProcess';
import type { PersonaWindows } from '../windows/personaWindows';
import type { AppPage } from './appPage';
import { type FrameFacts, isTrustedIpcSender, shouldAttachLocalBackendToken } from './senderTrust';

const TOKEN_HEADER = 'X-Kest-Local-Token';

/** Whether a frame may use the core. */
export function verifyTrustedIpcEvent(from: FrameRef, windows: PersonaWindows, page: AppPage): boolean {
  return isTrustedIpcSender(frameFacts(from, windows), page);
}

/**
 * The token header of one request of a page: the real one where the request deserves it, else none, whatever
 * the page itself has set.
 */
export function localTokenHeader(
  request: RequestInfo,
  windows: PersonaWindows,
  page: AppPage,
  backend: Pick<BackendProcess, 'setupBackendClientToken' | 'activeBackendPort'>,
): Record<string, string | null> {
  // Read once, so the token that is judged is also the one that is sent.
  const token = backend.setupBackendClientToken;
  // Without a frame there is no window to check, so the request gets no token.
  if (!request.frame) return { [TOKEN_HEADER]: null };
  // Header names have no fixed case: 'Origin' and 'origin' both have to be found, or a foreign
  // origin would count as absent and pass.
  const origin = Object.entries(request.headers).find(([name]) => name.toLowerCase() === 'origin')?.[1];
  const facts = {
    ...frameFacts(request.frame, windows),
    isDirectChildOfMainFrame: request.frame.depth === 1,
    isSubFrameDocument: request.isSubFrameDocument,
    url: request.url,
    origin,
  };
  const attached = shouldAttachLocalBackendToken(facts, page, { token, port: backend.activeBackendPort });
  return { [TOKEN_HEADER]: attached ? token : null };
}

function frameFacts(frame: FrameRef, windows: PersonaWindows): FrameFacts {
  return {
    knownWindow: windows.find(frame.window) !== undefined,
    isMainFrame: frame.isMain,
    frameUrl: frame.url,
    mainFrameUrl: frame.window.url,
  };
}
