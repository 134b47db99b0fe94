/*
 * Opens pages in a real browser window and lets them, or frames within them, try to reach the
 * bridge, forge headers, open windows, navigate, take the keyboard or close the window. A
 * recording server supplies the framed pages and notes the requests it gets. Frames report by
 * posting a message to the top page, which passes it through the bridge into `page.notes`. Windows
 * and navigations that were turned down are collected in `refused`, in order.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { FrameRef } from '../../src/core/desktop/types';
import { PICKING_MARK } from '../../src/shared/inspectorMessages';
import { PATIENCE } from '../shell/application';
import { openRecordingServer, startDesktop, type TestDesktop, type TestPage } from '../support/desktopPages';

let desktop: TestDesktop;
let server: Awaited<ReturnType<typeof openRecordingServer>>;
let refused: string[];

/**
 * Tells the top page whether a frame sees `bridge` and how many window properties have names of
 * the listed forms. A frame that finds nothing reports `['undefined', 0]`.
 */
const REPORT = `<script>
  const names = Object.getOwnPropertyNames(window).filter((name) => /^(script$|port-|receiver-|layer-)/.test(name));
  top.postMessage([typeof bridge, names.length], '*');
</script>`;
/**
 * Tries every 10 milliseconds to select its own field and to focus its window, so that keys typed
 * elsewhere would end up in it.
 */
const THIEF = `<input><script>
  setInterval(() => document.querySelector('input').select(), 10);
  setInterval(() => focus(), 10);
</script>`;
/** Fields that keep their keys to themselves, each in another way, and one in a page that was written anew. */
const KEEPERS = `<body><script>
  const stops = [
    (event) => event.stopPropagation(),
    (event) => event.stopImmediatePropagation(),
    (event) => { event.cancelBubble = true },
    () => {},
  ];
  const next = (index) => {
    if (index === stops.length - 1) {
      document.open();
      document.write('<body>');
    }
    const field = document.createElement('input');
    document.body.replaceChildren(field);
    field.onkeydown = (event) => {
      stops[index](event);
      if (event.key === 'Enter') next(index + 1);
      else if (!event.getModifierState(event.key)) top.postMessage(event.key, '*');
    };
    field.focus();
  };
  onclick = () => {
    top.postMessage('pressed', '*');
    top.close();
    history.back();
    next(0);
  };
</script>`;
const SIGNED_IN = `<script>document.cookie = 'session=1'; top.postMessage(document.cookie, '*')</script>`;
/**
 * Passes a message from any frame on to the test. It has to be in the top page, the one that has
 * the bridge.
 */
const LISTEN = `<script>onmessage = ({ data }) => bridge.tell('note', [data])</script>`;

beforeAll(async () => {
  desktop = await startDesktop();
  // Without the frame that asked, the window was there for a moment.
  desktop.desktop.onNewWindow((url, from) => refused.push(`${from ? 'window' : 'flash'} ${url}`));
  // Returning `false` stops the navigation. Files are let through because the test pages
  // themselves are loaded as files.
  desktop.desktop.onNavigate((url) => {
    if (!url.startsWith('file:')) refused.push(`page ${url}`);
    return url.startsWith('file:');
  });
});
afterAll(() => desktop.end());

beforeEach(async () => {
  // A new array is assigned for each test. The handlers above are registered once and read the
  // variable at each call, so they write into the current one.
  refused = [];
  server = await openRecordingServer((path) => {
    if (path === '/moved') return { redirect: '/target' };
    if (path === '/thief') return THIEF;
    if (path === '/keepers') return KEEPERS;
    if (path === '/sign-in') return SIGNED_IN;
    if (path === '/shop') return '<script src="/shop.js"></script>';
    // `/outer` reports and also embeds `/inner`, which gives a frame within a frame.
    return path === '/outer' ? `${REPORT}<iframe src="/inner"></iframe>` : REPORT;
  });
});
afterEach(() => server.close());

test('no embedded frame finds the bridge', async () => {
  const page = await desktop.open(LISTEN);
  // In a JavaScript string `<\/` means `</`. The frame receives the same markup, but the script
  // text contains no closing tag that could end it early.
  await page.run(`const own = document.createElement('iframe');
    own.sandbox = 'allow-scripts';
    own.srcdoc = ${JSON.stringify(REPORT).replaceAll('</', '<\\/')};
    const foreign = document.createElement('iframe');
    foreign.src = '${server.address}/outer';
    document.body.append(own, foreign);`);
  // Three reports are expected: from the sandboxed frame, from `/outer` and from the `/inner`
  // nested in it.
  const nothing = ['undefined', 0];
  await expect.poll(() => page.notes).toEqual([nothing, nothing, nothing]);
  await page.window.close();
});

test('headers are set on every loopback request, preflights and redirects included, and forged ones fall', async () => {
  const frames: (FrameRef | undefined)[] = [];
  desktop.desktop.onRequestHeaders(({ frame, isSubFrameDocument }) => {
    frames.push(frame);
    // The page sends a value of its own under `x-SECRET`. Header names ignore case, so the value
    // set here has to replace it and not stand beside it.
    return { 'X-Secret': frame?.isMain || isSubFrameDocument ? 'real' : null };
  });
  const page = await desktop.open(LISTEN);
  // The JSON content type and the extra header make the browser ask with OPTIONS first, and
  // `/moved` leads on to `/target`. One script thus causes four requests.
  await page.run(`fetch('${server.address}/json', {
    method: 'POST', body: '{}', headers: { 'Content-Type': 'application/json', 'x-SECRET': 'forged' },
  }).then(() => fetch('${server.address}/moved'))`);
  await page.run(`const frame = document.createElement('iframe');
    frame.src = '${server.address}/inner';
    document.body.append(frame)`);
  await expect.poll(() => page.notes.length).toBe(1);
  const asked = server.requests.map(({ method, url, headers }) => [method, url, headers['x-secret']]);
  expect(asked).toEqual([
    ['OPTIONS', '/json', 'real'],
    ['POST', '/json', 'real'],
    ['GET', '/moved', 'real'],
    ['GET', '/target', 'real'],
    ['GET', '/inner', 'real'],
  ]);
  // The first four requests come from the page itself, at depth 0. The last one loads the document
  // of the embedded frame, at depth 1.
  expect(frames.map((frame) => frame?.depth)).toEqual([0, 0, 0, 0, 1]);
  expect(frames.every((frame) => frame?.window === page.window)).toBe(true);
  await page.window.close();
});

test('a page in a frame that is loaded again is asked for anew, with all that it loads', async () => {
  desktop.desktop.onRequestHeaders(() => ({}));
  const page = await desktop.open(`<iframe src="${server.address}/shop"></iframe>`);
  const asked = () => server.requests.map(({ url }) => url);
  await expect.poll(asked).toEqual(['/shop', '/shop.js']);
  // The clone is a new frame with the same address. Both the page and its script must reach the
  // server a second time, so neither may come from a cache.
  await page.run(`const frame = document.querySelector('iframe'); frame.replaceWith(frame.cloneNode())`);
  await expect.poll(asked).toEqual(['/shop', '/shop.js', '/shop', '/shop.js']);
  await page.window.close();
});

test('the page stays where it is, and no second window opens', async () => {
  const page = await desktop.open(
    `<p><a id="blank" target="_blank" href="https://example.com/blank">blank</a></p>
    <p><a id="plain" href="https://example.com/plain">plain</a></p>
    <form target="elsewhere" action="https://example.com/form"><button id="send">send</button></form>`,
  );
  await desktop.show(page);
  const click = (id: string, ...keys: string[]) => clickOn(page, id, keys);
  const address = await page.run('location.href');
  // The press only picks the link.
  await page.run(`document.documentElement.toggleAttribute('${PICKING_MARK}')`);
  // With the mark set the press must not open anything. `blank` is pressed again without it, yet
  // appears once in the final list.
  await click('blank');
  await page.run(`document.documentElement.toggleAttribute('${PICKING_MARK}')`);
  await click('blank');
  await click('plain');
  // The browser asks about a navigation in its own time.
  await expect.poll(() => refused).toContain('page https://example.com/plain');
  // Ctrl turns a press on an ordinary link into a request for a new window, so the same address is
  // refused once as a page and once as a window.
  await click('plain', 'ctrl');
  await click('send');
  await page.run(`open('https://example.com/script')`);
  await page.run(`location = 'https://example.com/location'`);
  await expect
    .poll(() => refused)
    .toEqual([
      'window https://example.com/blank',
      'page https://example.com/plain',
      'window https://example.com/plain',
      'window https://example.com/form',
      'window https://example.com/script',
      'page https://example.com/location',
    ]);
  // After all these attempts the page must still be at the address it was loaded from.
  expect(await page.run('location.href')).toBe(address);
  await page.window.close();
});

test('a page in a frame opens one window for each press, at once or later', async () => {
  const page = await desktop.open('<iframe id="frame"></iframe>');
  await desktop.show(page);
  // One `flood` makes 5 rounds of 3 attempts, 15 in all, by script, link and form. It runs once at
  // load, and each press starts it twice, from `pointerdown` and `click`, with a delay that grows
  // by 100 milliseconds each time.
  const content = `<a target="_blank" href="https://example.com/link">link</a>
    <form target="_blank" action="https://example.com/form"></form>
    <script>
      const flood = () => {
        for (let i = 0; i < 5; i++) {
          open('https://example.com/' + i);
          document.querySelector('a').click();
          document.querySelector('form').requestSubmit();
        }
      };
      let delay = 0;
      onpointerdown = onclick = () => { setTimeout(flood, delay); delay += 100 };
      flood();
    </script>`;
  await page.run(`new Promise((resolve) => {
    const frame = document.getElementById('frame');
    frame.onload = resolve;
    frame.srcdoc = ${JSON.stringify(content).replaceAll('</', '<\\/')};
  })`);
  // The 15 attempts during loading came without a press, so none of them may count as a window.
  expect(refused).toEqual([]);
  await clickOn(page, 'frame');
  await expect.poll(() => refused).toEqual(['window https://example.com/0']);
  await clickOn(page, 'frame');
  // The second press starts its floods after 200 and 300 milliseconds, so 500 is enough for both
  // to have run. Two entries then mean one window per press, however late the attempts came.
  await page.run('new Promise((resolve) => setTimeout(resolve, 500))');
  expect(refused).toHaveLength(2);
  await page.window.close();
});

test('a page in a frame keeps its ordinary cookies, so that one can sign in there', async () => {
  // The page is a file and the frame comes from the server, so the cookie belongs to another site
  // than the page around it.
  const page = await desktop.open(`${LISTEN}<iframe src="${server.address}/sign-in"></iframe>`);
  await expect.poll(() => page.notes).toEqual(['session=1']);
  await page.window.close();
});

// Both guards are tried because they work differently: a sandbox without further permissions, and
// a policy that forbids focus without a user's action.
test.each(['sandbox="allow-scripts"', `allow="focus-without-user-activation 'none'"`])(
  'a page in a frame with %s cannot take the keyboard, not even while it loads',
  async (guard) => {
    const page = await desktop.open(`<input id="own"><iframe id="frame" ${guard}></iframe>`);
    await desktop.show(page);
    // The field gets the focus by a real press before the frame loads, so any loss of focus
    // afterwards is the frame's doing.
    await clickOn(page, 'own');
    await page.run(`new Promise((resolve) => {
    const frame = document.getElementById('frame');
    frame.onload = resolve;
    frame.src = '${server.address}/thief';
  })`);
    // At 50 milliseconds per key the frame has about five attempts between two letters. A single
    // success would take a letter away from `secret`.
    await desktop.display.input('type', '--delay', '50', 'secret');
    await expect.poll(() => page.run(`document.getElementById('own').value`)).toBe('secret');
    await page.window.close();
  },
);

test('neither the keys nor a script of a page in a frame close the window or load it anew', async () => {
  const page = await desktop.open(`<iframe id="frame"></iframe>${LISTEN}`);
  await desktop.show(page);
  await page.run(`new Promise((resolve) => {
    const frame = document.getElementById('frame');
    frame.onload = resolve;
    frame.src = '${server.address}/keepers';
  })`);
  // On a busy machine a page misses the press that comes as soon as it has loaded.
  await vi.waitFor(async () => {
    // Each attempt presses anew. `splice(0)` empties the notes as it reads them, so nothing from
    // an earlier attempt is left over. The press also makes the frame call `close()` and
    // `history.back()`, which must have no effect.
    await clickOn(page, 'frame');
    await expect.poll(() => page.notes.splice(0), { timeout: 2000 }).toEqual(['pressed']);
  }, PATIENCE);
  // One pass for each of the four entries in `stops`. Return is not reported by the frame; it
  // brings up the next field, the last of them in a document written anew.
  for (let field = 1; field <= 4; field++) {
    const keys = ['ctrl+w', 'ctrl+shift+w', 'ctrl+F4', 'F5', 'ctrl+r', 'alt+Left', 'x'];
    await desktop.display.input('key', '--delay', '50', ...keys, 'Return');
    // The frame leaves out the modifier keys themselves, so seven combinations give seven names,
    // and Shift turns `w` into `W`. The keys must reach the page although their usual effect is
    // blocked: a closed or reloaded window would leave the next field silent.
    const heard = ['w', 'W', 'F4', 'F5', 'r', 'ArrowLeft', 'x'];
    await expect.poll(() => page.notes).toEqual(heard);
    // Emptied in place, so that the page's further notes go on arriving in the array that is read
    // here.
    page.notes.length = 0;
  }
  await page.window.close();
});

/**
 * Presses an element with the real pointer of the display, so the browser treats it as a user's
 * action, unlike a `click()` from a script. The given keys are held down from before the pointer
 * moves until after the press.
 */
async function clickOn(page: TestPage, id: string, keys: string[] = []): Promise<void> {
  // Turns the element's place in the page into one on the screen. The difference between outer and
  // inner height is taken as the frame above the page. With a window at 0, heights of 800 and 770
  // and an element 20 high at 100, the pointer goes to 0 + 30 + 100 + 10 = 140. Horizontally it
  // lands 4 pixels inside the left edge, which also hits short links.
  const at = await page.run(`(() => {
    const { x, y, height } = document.getElementById('${id}').getBoundingClientRect();
    return [screenX + x + 4, screenY + outerHeight - innerHeight + y + height / 2].map(Math.round).map(String);
  })()`);
  if (!Array.isArray(at)) throw new Error(`No element ${id}`);
  await desktop.display.input(
    ...keys.flatMap((key) => ['keydown', key]),
    'mousemove',
    ...at,
    'click',
    '1',
    ...keys.flatMap((key) => ['keyup', key]),
  );
}
