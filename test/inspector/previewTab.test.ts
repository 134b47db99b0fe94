/*
 * Opens the inspect tab of the running application and follows a click in its preview to what is
 * typed into an agent's terminal. openWebProject starts with nothing built, so a test has to call
 * build and press Reload before it looks into the frame. Two modes decide what a click there does:
 * under Interact it reaches the page, under Select Component it fills the card. After a switch the
 * tests wait for the crosshair to come or go, because an earlier click could still be taken in the
 * former mode.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildSync } from 'esbuild';
import { expect, test } from 'vitest';
import { addFiles } from '../../src/backend/paths/projectTree.fixture';
import { colourAt, openInspectTab } from './workbench';

// Built pages in the preview of the real application, and what is picked in them on its way to a terminal.

const HOSTILE_ID = 'a`touch x`$(touch x)\r"; touch x; "';
/**
 * The picture is one green throughout and is also the page's background, so both the image and a
 * spot in the screenshot can be checked. The files that hold "secret" lie in dist under names with
 * a dot, or beside dist.
 */
const SOURCES = {
  'src/main.js': `import './look.css';
import logo from './logo.svg';
document.body.innerHTML = '<img><a href="#end">End</a><button>Fail</button><h1>Recipes</h1><nav><a href="about.html">About</a></nav><p id="end"></p>';
document.querySelector('img').src = logo;
document.querySelector('h1').id = ${JSON.stringify(HOSTILE_ID)};
document.querySelector('button').onclick = () => null.recipe;
import('./later.js').then(({ text }) => { end.textContent = text; });`,
  'src/later.js': "export const text = 'Ends with </bo' + 'dy>';",
  'src/look.css': 'html { background: url(./logo.svg) }',
  'src/logo.svg':
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><path d="M0 0h9v9H0" fill="#0f0"/></svg>',
  'dist/about.html': '<h2 id="about">About</h2>',
  'dist/.env': 'secret',
  'dist/.git/config': 'secret',
  'outside.txt': 'secret',
};

function build(folder: string, addresses: 'relative' | 'from the root' | 'in a single file'): void {
  const isSingle = addresses === 'in a single file';
  const start = addresses === 'relative' ? './' : '/';
  const isModule = addresses === 'from the root';
  // esbuild splits only in the esm format. There later.js becomes a chunk that the page fetches
  // while it runs; in the other two kinds it is part of main.js.
  buildSync({
    ...{ absWorkingDir: folder, entryPoints: ['src/main.js'], outdir: 'dist', bundle: true, minify: true },
    ...(isModule && { format: 'esm', splitting: true, publicPath: '/' }),
    loader: { '.svg': isSingle ? 'dataurl' : 'file' },
  });
  const built = (name: string) => readFileSync(join(folder, 'dist', name), 'utf8');
  // The script stands in the head but writes to document.body, so it must run after the body is
  // parsed. Modules wait by themselves and the classic script needs defer, which does nothing for
  // inline code, so the single file has a module too.
  const head = isSingle
    ? `<style>${built('main.css')}</style><script type="module">${built('main.js')}</script>`
    : `<link rel="stylesheet" href="${start}main.css"><script ${isModule ? 'type="module"' : 'defer'} src="${start}main.js"></script>`;
  addFiles(folder, { 'dist/index.html': `<!doctype html><html><head>${head}</head><body></body></html>` });
}

async function openWebProject(agents: string[]) {
  const setting = { persona: 'kest-desktop', target: { lang: 'ts-react-web' }, files: SOURCES } as const;
  const tab = await openInspectTab({ ...setting, agents });
  const frame = tab.dock.frameLocator('iframe');
  // A page hears a moment later whether presses pick. Its pointer tells when it has.
  return { ...tab, frame, picking: frame.locator('html[style*=crosshair]') };
}

test('builds of each kind come up with their pictures, links and errors, and reach nothing else', async () => {
  const { page, dock, frame, folder, card, press, picking, stored, runtimeFile, typedInto, forgetTyped } =
    await openWebProject(['claude']);
  await dock.getByText('Dev Server Not Running').waitFor();
  // Each round ends in Select Component, so the next one expects the crosshair again after its
  // reload.
  for (const addresses of ['relative', 'from the root', 'in a single file'] as const) {
    build(folder, addresses);
    await press('Reload');
    await frame.getByText('Ends with </body>').waitFor();
    await expect
      .poll(() => frame.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth))
      .toBe(9);
    await picking.waitFor();
    await press('Interact');
    await picking.waitFor({ state: 'detached' });
    await frame.getByRole('link', { name: 'End' }).click();
    await frame.locator('#end:target').waitFor();
    await frame.getByRole('button').click();
    await press('Select Component');
    await picking.waitFor();
    await frame.getByRole('link', { name: 'End' }).click();
    await card.getByText('body > a').waitFor();

    // A line typed in an earlier round would match the pattern below at once.
    forgetTyped('claude');
    await page.getByRole('button', { name: 'Debug / Fix' }).click();
    await expect
      .poll(() => typedInto('claude'))
      .toMatch(/selected GUI component `a` and screenshot `.*png`.*\r$/);
    // This file is read once, without polling, so it has to come after the wait for the typed
    // line. The error is from the button that was clicked under Interact.
    expect(stored().ui_error).toContain("Cannot read properties of null (reading 'recipe')");
    const picture = readFileSync(runtimeFile('preview-screen.png'), 'base64');
    expect(await page.evaluate(colourAt, [picture, 0.9, 0.9] as const)).toBe('0,255,0');
    await press('Clear');

    // The requests start inside the frame, as those of a page's own script would. A 404 resolves
    // with ok false and a refused request rejects; both end as false. The browser resolves
    // "../outside.txt" before it asks, while "..%2Foutside.txt" goes out as written.
    const served = await frame.locator('body').evaluate(() => {
      const paths = [
        'main.js',
        '/api/projects',
        `http://${location.host}/api/projects`,
        '..',
        '../outside.txt',
        '..%2Foutside.txt',
        '.git/config',
        '.env',
      ];
      return Promise.all(
        paths.map((path) =>
          fetch(path).then(
            ({ ok }) => ok && path,
            () => false,
          ),
        ),
      );
    });
    // Even the single-file build leaves main.js in dist, so its name shows in each round that
    // fetching works at all.
    expect(served.filter(Boolean)).toEqual(['main.js']);

    await press('Interact');
    await picking.waitFor({ state: 'detached' });
    await frame.getByRole('link', { name: 'About' }).click();
    await frame.locator('#about').waitFor();
    await press('Select Component');
    await picking.waitFor();
    await frame.locator('#about').click();
    await card.getByText('#about').waitFor();
  }
});

test('one line reaches the terminal of the click, and a hostile id is never run', async () => {
  const { page, dock, frame, folder, card, pane, press, picking, says, typedInto } = await openWebProject([
    'claude',
    'codex',
  ]);
  build(folder, 'relative');
  await press('Reload');
  await picking.waitFor();
  await frame.getByRole('heading').click();
  await card.waitFor();
  // Keys typed before the note has the focus would go elsewhere.
  await expect.poll(() => dock.locator('textarea:focus').count()).toBe(1);
  await page.keyboard.type('Larger,\nplease');

  // While the picture is being stored, the user turns to the other terminal.
  await page.route(
    '**/debug-context',
    (request) =>
      pane('codex')
        .click()
        .then(() => request.continue()),
    { times: 1 },
  );
  await press('Capture & Send to claude');
  await says('sent handoff to claude');
  // The id as it should arrive: backticks have become single quotes and the carriage return a
  // space. A backtick would end the quoted name early, and a carriage return would submit half a
  // line.
  const id = `a'touch x'$(touch x) "; touch x; "`;
  const runtime = '.agents/runtime/targets/app';
  // The whole text is compared, so a second line or a second carriage return would fail. The line
  // break in the note has become a space as well.
  await expect
    .poll(() => typedInto('claude'))
    .toBe(
      `Inspect and update component \`${id}\` (#${id}) at \`dist/index.html\` — request: "Larger, please": read \`${runtime}/debug-context.json\` and captured screenshot \`${runtime}/preview-screen.png\`, apply the requested desktop UI changes cleanly, and verify.\r`,
    );
  expect(typedInto('codex')).toBe('');

  await page.keyboard.type('/exit\r');
  // The handoff must wait until the agent has left, or it would still find one in codex.
  await expect
    .poll(() => page.evaluate("codingArea.getTerminalProgram('codex')"))
    .toMatchObject({ runs: 'shell' });
  await press('Capture & Send to codex');
  await says('No agent runs in codex');
  await expect.poll(() => pane('codex').innerText()).toContain('screenshot_path');
  // The sessions run in this folder, so any `touch x` that a shell carried out would have left its
  // file here.
  expect(existsSync(join(folder, 'x'))).toBe(false);
});

test('the simulator picks in a scenario of its panel, and says that there is no terminal to send it to', async () => {
  const setting = { persona: 'kest-arm', target: { lang: 'c' }, files: { 'src/main.c': '' } } as const;
  const { page, dock, card, press, says } = await openInspectTab({ ...setting, agents: [] });
  await press('Scenario: Normal');
  await page.getByText('High-Temp Alarm').click();
  const reading = dock.frameLocator('iframe').getByText('89.6 °C', { exact: true });
  // The click is repeated until it picks. While there is no card, allTextContents gives an empty
  // list at once, which String turns into '', and the poll goes on.
  await expect
    .poll(() =>
      reading
        .click()
        .then(() => card.allTextContents())
        .then(String),
    )
    .toContain('src/main.c:28');
  await press('Send Component & Note to Active Agent');
  await says('Nothing was typed');
});
