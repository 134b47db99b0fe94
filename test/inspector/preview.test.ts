/*
 * Opens previews of small projects in a browser and checks what they show, what they report and
 * which files they give out. `openPreview` serves a set of files, loads the preview as a top-level
 * page and returns `tell` to send it inspector commands and `next` to take its reports in order.
 * The page is its own parent here, so messages meant for a surrounding host arrive in the page
 * itself. The tests share the backend program and the browser, while each preview has its own page
 * and project.
 */
import { chromium } from 'playwright-core';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { buildBackendProgram } from '../../src/backend/commandLine/backendProgram.fixture';
import { HERE, serveTargets } from '../../src/backend/host/hostBackend.fixture';
import type { Tree } from '../../src/backend/paths/projectTree.fixture';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import type { BridgeCommand, BridgeReport } from '../../src/shared/inspectorMessages';

const program = await buildBackendProgram();
const browser = await chromium.launch({ executablePath: findBrowser() });
afterAll(() => Promise.all([browser.close(), program.remove()]));

/** A preview as a page of its own, which is then also the host that hears its reports. */
async function openPreview(files: Tree) {
  const { address, folder, get } = await serveTargets(program, [{ ...HERE, id: 'app' }], files);
  const page = await browser.newPage();
  // Registered for the test that is calling, so a test that opens two previews has both pages
  // closed.
  onTestFinished(() => page.close());
  const reports: BridgeReport[] = [];
  // The function is exposed before the script that calls it is added, and both precede `goto`, so
  // reports made during loading are not lost.
  await page.exposeFunction('heard', (report: BridgeReport) => reports.push(report));
  await page.addInitScript("addEventListener('message', ({ data }) => heard(data))");
  const start = `${address}api/apps/gui-preview?${new URLSearchParams({ project_dir: folder })}`;
  await page.goto(start);
  const tell = (command: BridgeCommand) =>
    page.evaluate((sent) => window.__kestInspectorCommand?.(sent), command);
  // Takes the oldest report off the list and waits up to 30 seconds for one. A report that a test
  // leaves unread is returned by the next call, so each expected one has to be taken in turn.
  const next = () => vi.waitUntil(() => reports.shift(), { timeout: 30_000 });
  return { page, start, get, tell, next };
}

test('a built page comes up, keeps its links, gives no password away and reaches only its own files', async () => {
  // The page is full of places where inserting text by a plain search would go wrong: a `<head>`
  // within a comment and a `</body>` within a string. `early` is not defined, so its error arises
  // while the page is still being read.
  const { page, tell, next } = await openPreview({
    'dist/index.html': `<!-- <head> --><!doctype html><html><head><base href="/">
      <script type="module" src="/assets/app.js"></script></head>
      <body><script>const end = '</body>'; early();</script><a href="#end">End</a>
      <form><input type="password" value="hunter2"></form></body></html>`,
    'dist/assets/app.js': `localStorage.setItem('title', sessionStorage.getItem('title') ?? 'loaded');
      document.title = localStorage.title + document.cookie;`,
    'dist/.env': 'secret',
    'dist/notes/.Agents/log': 'secret',
    'dist/.well-known/security.txt': '',
    'outside.txt': 'secret',
  });
  // The report of that error shows that the page was being listened to before its first inline
  // script ran.
  expect(await next()).toMatchObject({ message: expect.stringContaining('early is not defined') });
  await page.click('a');
  const seen = await page.evaluate(() => [
    document.title,
    document.compatMode,
    location.pathname,
    location.hash,
  ]);
  // `CSS1Compat` means that the doctype still takes effect. The path and hash show that a link to
  // a fragment stays on the page in spite of its `base`.
  expect(seen).toEqual(['loaded', 'CSS1Compat', '/', '#end']);

  await tell({ type: 'kest-inspector:set-picking', enabled: true });
  await page.click('input');
  const picked = await next();
  expect(picked).toMatchObject({
    selection: { selector: 'body > form > input', source_file: 'dist/index.html' },
  });
  // The marked element is in the report, so the markup of the field was sent along, and the next
  // check shows that its value was not.
  expect(JSON.stringify(picked)).toContain('data-kest-target');
  expect(JSON.stringify(picked)).not.toContain('hunter2');
  // Taking the form away removes the picked field with it, which must be told as a cleared
  // selection.
  await page.evaluate(() => document.querySelector('form')?.remove());
  expect(await next()).toEqual({ type: 'kest-inspector:cleared' });

  // A request that fails altogether counts as not served, the same as one answered with an error
  // status.
  const isServed = (path: string) =>
    page.evaluate(
      (asked) =>
        fetch(asked).then(
          ({ ok }) => ok,
          () => false,
        ),
      path,
    );
  const files = ['assets/app.js', '.well-known/security.txt'];
  // The encoded slash keeps the browser from resolving `..` itself, so the path reaches the server
  // as written.
  const others = ['/api/projects', '..%2Foutside.txt', '.env', 'notes/.Agents/log'];
  expect(await Promise.all([...files, ...others].map(isServed))).toEqual([
    ...[true, true],
    ...[false, false, false, false],
  ]);
});

/** Names that would hide what the picker reads of a form, and of the document. */
const FIELDS = [
  ...['children', 'childNodes', 'parentElement', 'attributes', 'getAttribute', 'hasAttribute', 'tagName'],
  ...['className', 'closest', 'matches', 'textContent', 'outerHTML', 'getBoundingClientRect', 'isConnected'],
];

test('picking works in any form, under a policy of the page, and wherever its router or a link leads', async () => {
  // This policy forbids inline scripts, so picking has to work without relying on one.
  const policy = `<meta http-equiv="Content-Security-Policy" content="default-src 'self'">`;
  // A form hands out a field under the field's name, so `form.children` is an input here and not
  // the list of children. The image named `body` does the same to `document.body`.
  const fields = FIELDS.map((name) => `<input name="${name}">`).join('');
  const { page, tell, next } = await openPreview({
    'dist/index.html': `<!doctype html><html><head>${policy}<script src="/app.js"></script></head>
      <body><form><button type="button">Go</button>${fields}</form><img name="body"></body></html>`,
    'dist/about.html': `${policy}<form><button>Go</button>${fields}</form>`,
    'dist/app.js': 'document.title = location.pathname;',
  });
  // `/recipes/5` matches no file and gets the index page, while `/about` is answered from
  // `about.html`.
  for (const [path, source_file] of [
    ['/', 'dist/index.html'],
    ['/recipes/5', 'dist/index.html'],
    ['/about', 'dist/about.html'],
  ] as const) {
    await page.goto(new URL(path, page.url()).href);
    // Each navigation makes a new document, so picking is switched on again every time.
    await tell({ type: 'kest-inspector:set-picking', enabled: true });
    // At 12 pixels from the left the click lands on the button, and at 1250 on the bare form to
    // the right of the fields.
    for (const [picked, x] of [
      ['button', 12],
      ['form', 1250],
    ] as const) {
      // The test's own tool stumbles over the names.
      await page.mouse.click(x, 12);
      const dom_snippet = expect.stringContaining(`<${picked}`);
      expect(await next()).toMatchObject({ selection: { tag_name: picked, source_file, dom_snippet } });
    }
    // The index page loads the script that sets the title; `about.html` does not. The title has to
    // be the path that was asked for, as a router in the page would need.
    if (source_file === 'dist/index.html') expect(await page.title()).toBe(path);
  }
});

test('a page built for a folder of its host is opened there, and does without a service worker', async () => {
  // The page asks for its script under `/notes/`, a folder that the project does not have, so the
  // preview has to open it under that path. The title is set last in the script, after the service
  // worker and the caches, so an error thrown by either would leave it unset.
  const { page } = await openPreview({
    'dist/index.html': '<!doctype html><script type="module" src="/notes/assets/app.js"></script>',
    'dist/assets/app.js': `if ('serviceWorker' in navigator) navigator.serviceWorker.register('/notes/sw.js');
      if ('caches' in window) caches.keys();
      document.title = location.pathname;`,
  });
  await expect.poll(() => page.title()).toBe('/notes/');
  await page.goto(new URL('recipes/5', page.url()).href);
  await expect.poll(() => page.title()).toBe('/notes/recipes/5');
});

test("no file of a project runs at the backend's own address, and none is served from Pelm's folder in it", async () => {
  const { page, start } = await openPreview({
    'index.html': '',
    'page.xml': '<html xmlns="http://www.w3.org/1999/xhtml"><script>document.title = origin</script></html>',
  });
  // A program that is no browser is not sent on to the other host.
  const [, folder = ''] = /<base href="(.*?)">/.exec(await (await fetch(start)).text()) ?? [];
  await page.goto(new URL(`${folder}page.xml`, start).href);
  // An origin of `null` belongs to no address, so the script in the file runs without the rights
  // of a page of the backend.
  expect(await page.evaluate('origin')).toBe('null');

  // The target's folder is set to `.agents` itself, so even the index page that lies there has to
  // be refused.
  const targets = [{ ...HERE, id: 'app', cwd: '.agents' }];
  const within = await openPreview({
    'ipc-deploy.json': JSON.stringify({ targets }),
    '.agents/index.html': 'Secret',
  });
  expect(await within.page.textContent('body')).toBe('Forbidden');
});

test('a project whose page is not built gets the simulated panel, with scenarios, errors and picking', async () => {
  // The index page refers to a `.jsx` source and there is no built output, so the preview has
  // nothing that it could show as it is.
  const { page, get, tell, next } = await openPreview({
    'index.html': '<script type="module" src="/src/main.jsx"></script>',
    'src/main.c': '',
  });
  expect(await get('apps/gui-preview-meta')).toMatchObject({
    mode: 'simulated_fixture',
    unbuilt_ts_entry: 'index.html',
  });
  await tell({ type: 'kest-inspector:set-scenario', scenario: 'invalid' });
  // Saving under the `invalid` scenario logs an error to the console, -10 being below the lower
  // bound of 50, and that must arrive as a report.
  await page.click('#btnSaveConfig');
  expect(await next()).toMatchObject({
    message: 'console.error: RangeError: sampling_ms=-10 out of [50, 60000] range',
  });

  await tell({ type: 'kest-inspector:set-picking', enabled: true });
  await page.click('[data-led=green]');
  expect(await next()).toMatchObject({
    selection: { component_id: 'led-green-btn', source_file: 'src/main.c', source_line: 36 },
  });
  // The click that picks the control must not also work it, so the light is still off.
  expect(await page.getAttribute('[data-led=green]', 'data-on')).toBe('false');
});
