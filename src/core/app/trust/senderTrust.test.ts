/*
 * Checks the address and token rules as pure functions, without a window or a browser. Most tables
 * start from facts that pass and change a few of them, so a failing row points to the condition
 * that broke. The facts of the main frame serve both the check for using the core and the token
 * check, which adds the request's own address, origin and frame position.
 */
import { describe, expect, it } from 'vitest';
import {
  type BackendRequestFacts,
  isAllowedAppNavigationUrl,
  isSafeExternalHttpUrl,
  isTrustedIpcSender,
  shouldAttachLocalBackendToken,
} from './senderTrust';

const built = { file: '/app/dist/window/index.html' };
const served = { ...built, developmentUrl: 'http://localhost:5173/' };
/**
 * The query differs for each window, so the rules compare only the path with the built file.
 */
const pageUrl = 'file:///app/dist/window/index.html?persona=kest-arm&projectId=p1';

it.each([
  [' https://example.org/a ', true],
  ['http://example.org', true],
  ['file:///etc/passwd', false],
  ['mailto:a@b.c', false],
  ['javascript:alert(1)', false],
  ['https://example.org/\nX', false],
  ['https://example.org/\n', false],
  ['', false],
  [undefined, false],
])('may hand %j to the system’s browser: %s', (url, safe) => {
  expect(isSafeExternalHttpUrl(url)).toBe(safe);
});

it.each([
  [pageUrl, built, true],
  ['file:///app/dist/window/other.html', built, false],
  ['file://server/app/dist/window/index.html', built, false],
  ['http://localhost:5173/any?x', served, true],
  ['http://localhost:5173/', built, false],
  ['http://localhost:5174/', served, false],
  ['chrome-error://chromewebdata/', served, false],
  ['about:blank', served, false],
])('%s is a page of the application: %#', (url, page, own) => {
  expect(isAllowedAppNavigationUrl(url, page)).toBe(own);
});

/**
 * Passes every check for the built page; the rows below overwrite single facts.
 */
const mainFrame = { knownWindow: true, isMainFrame: true, frameUrl: pageUrl, mainFrameUrl: pageUrl };

// In the last row the window is known and the frame is its main one, but a failed load has
// replaced the page, so the address alone has to refuse it.
it.each([
  [{}, true],
  [{ knownWindow: false }, false],
  [{ isMainFrame: false }, false],
  [{ frameUrl: 'chrome-error://chromewebdata/', mainFrameUrl: 'chrome-error://chromewebdata/' }, false],
])('a frame with %j may use the core: %s', (difference, trusted) => {
  expect(isTrustedIpcSender({ ...mainFrame, ...difference }, built)).toBe(trusted);
});

describe('the local token', () => {
  const url = 'http://127.0.0.1:8776/api/projects';
  // A frame that is about to load the hub still shows 'about:blank'. For such a load the rule asks
  // for the frame's depth and the target path, not for the address it shows now.
  const hub = {
    isMainFrame: false,
    isDirectChildOfMainFrame: true,
    isSubFrameDocument: true,
    frameUrl: 'about:blank',
    url: 'http://127.0.0.1:8776/?embed=1',
  };
  // Once loaded, the hub asks on its own behalf: no longer a document load and not from the main
  // frame, so it gets no token.
  const fromHub = { ...hub, isSubFrameDocument: false, frameUrl: hub.url, url };

  // An address without a port counts as port 80, which differs from 8776. The preview passes with
  // '?id=1' because only its path is compared, while '/api/projects' is refused as a frame's
  // document though the page itself may request it.
  it.each<[string, Partial<BackendRequestFacts>, boolean]>([
    ['the page’s own request', {}, true],
    ['the same with the origin of a file page', { origin: 'null' }, true],
    ['an origin that is not the page’s', { origin: 'http://127.0.0.1:8776' }, false],
    ['another port', { url: 'http://127.0.0.1:8777/' }, false],
    ['port 80', { url: 'http://127.0.0.1/' }, false],
    ['another host', { url: 'http://example.org:8776/' }, false],
    ['https', { url: 'https://127.0.0.1:8776/' }, false],
    ['another name of this computer', { url: 'http://LOCALHOST:8776/api/x' }, true],
    ['a closed window', { knownWindow: false }, false],
    ['the hub page in a frame', hub, true],
    ['a preview in a frame', { ...hub, url: 'http://127.0.0.1:8776/api/apps/gui-preview?id=1' }, true],
    ['another document in a frame', { ...hub, url }, false],
    ['the hub page in a frame of a frame', { ...hub, isDirectChildOfMainFrame: false }, false],
    ['a request of the hub page', fromHub, false],
    ['a window that shows another page', { mainFrameUrl: 'about:blank' }, false],
  ])('%s: %#', (_what, difference, attached) => {
    // The row's facts come last, so they override the defaults for a request from the main frame.
    const request = {
      ...mainFrame,
      isDirectChildOfMainFrame: false,
      isSubFrameDocument: false,
      url,
      ...difference,
    };
    expect(shouldAttachLocalBackendToken(request, built, { token: 'secret', port: 8776 })).toBe(attached);
    expect(shouldAttachLocalBackendToken(request, built, { token: '', port: 8776 })).toBe(false);
  });

  // The origin 'null' belongs to file pages only. Here the main frame has an http address, so
  // 'null' is refused although a built page may send it.
  it('goes with the origin of the development server, where there is one', () => {
    const own = 'http://localhost:5173/?persona=kest-arm';
    const request = { ...mainFrame, frameUrl: own, mainFrameUrl: own, url };
    const attached = (origin: string) =>
      shouldAttachLocalBackendToken(
        { ...request, isDirectChildOfMainFrame: false, isSubFrameDocument: false, origin },
        served,
        { token: 'secret', port: 8776 },
      );
    expect(['http://localhost:5173', 'null', 'http://localhost:9'].map(attached)).toEqual([
      true,
      false,
      false,
    ]);
  });
});
