/*
 * Launches a program from the inspect tab onto a test display and works its window with real
 * pointer and key input. One long test carries a single session through picking, scrolling,
 * handing over a note, reloading and three launches, each ended in another way. `inWindow` acts on
 * the program's window, `pick` clicks there until the tab shows the wanted element, and `badge`
 * waits for the state that the tab gives. The steps build on each other and cannot be reordered.
 */
import { chmodSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Route } from 'playwright-core';
import { afterAll, expect, test, vi } from 'vitest';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import { PATIENCE } from '../shell/application';
import { openTestDisplay } from '../support/testDisplay';
import { colourAt, openInspectTab } from './workbench';

// A program's own window on a real screen, under the real pointer, and the inspect tab that follows it.

const display = await openTestDisplay();
afterAll(() => display.close());

/**
 * The script notes its own process id, and `exec` then lets the browser take over that same id, so
 * `started` holds the ids of the windows, one line a launch. Run as `electron .`, it has the dot
 * as `$1` and the first argument added by the launch as `$2`.
 */
const FRAMEWORK = `#!/bin/sh
echo $$ >> started
exec '${findBrowser()}' --no-sandbox --no-first-run --disable-gpu --user-data-dir="$HOME/program" \\
  --window-size=600,400 --app="file://$PWD/app.html" "$2"`;

/** Each button fills the window. Beside them stands what React's development build notes, two lines off. */
const PAGE = `<!doctype html><title>Recipes</title>
<style>body { margin: 0 } button { display: block; width: 100%; height: 100vh; border: 0 }</style>
<button id="undo" style="background: #f00"></button><button id="redo" style="background: #00f"></button>
<script>
for (const [button, lineNumber] of [[undo, 4], [redo, 5]]) {
  const _debugSource = { fileName: location.pathname.replace('app.html', 'History.tsx'), lineNumber, columnNumber: lineNumber - 1 };
  button.__reactFiber$1 = { type: 'button', _debugSource, return: { type: function History() {} } };
}
</script>`;

test('the tab follows a window through picking, scrolling, a reload, its closing and a kill', async () => {
  const { application, core, page, dock, folder, card, press, says, stored, typedInto, runtimeFile } =
    await openInspectTab({
      persona: 'kest-desktop',
      target: { lang: 'ts-react-electron' },
      environment: { DISPLAY: process.env.DISPLAY ?? '' },
      files: {
        'package.json': '{ "scripts": { "dev": "electron ." }, "devDependencies": { "electron": "1" } }',
        'node_modules/electron/': '',
        'node_modules/.bin/electron': FRAMEWORK,
        'app.html': PAGE,
        'History.tsx': 'const History = () => [\n  <button id="undo" />,\n   <button id="redo" />,\n];',
      },
    });
  // The launch runs this file as a program, so it needs the executable bit.
  chmodSync(join(folder, 'node_modules/.bin/electron'), 0o755);
  const started = () => readFileSync(join(folder, 'started'), 'utf8').trim().split('\n').map(Number);
  const badge = (text: string) => dock.getByText(`Electron CDP · ${text}`).waitFor();
  const inWindow = async (...input: string[]) => {
    // The search fails while windows come and go.
    const search = () => display.input('search', '--onlyvisible', '--name', '^Recipes$');
    const id = await vi.waitFor(search, PATIENCE);
    // Input goes out after `--sync` has seen the window become active. The pointer is at 300, 200,
    // the middle of a window of 600 by 400.
    await display.input('windowactivate', '--sync', id, 'mousemove', '--window', id, '300', '200', ...input);
  };
  // A click can come before the page is ready to be picked from, so it is repeated every half
  // second until the card has the name.
  const pick = (name: string) =>
    expect
      .poll(
        () =>
          inWindow('click', '1')
            .then(() => card.allInnerTexts())
            .then(String),
        { interval: 500 },
      )
      .toContain(name);

  // Somebody else asks for the same launch in the same moment.
  const twice = (route: Route) => {
    // The copy is sent from the test process alongside the page's own request. The count of
    // `started` below shows that the two led to one process.
    const [request, headers] = [route.request(), { 'Content-Type': 'application/json' }];
    return Promise.all([
      fetch(request.url(), { method: 'POST', headers, body: request.postData() }),
      route.continue(),
    ]);
  };
  // With `times: 1` the later launches go through singly.
  await page.route('**/launch', twice, { times: 1 });
  await press('Launch App');
  await badge('Recipes');
  await press('Select Component');
  await pick('undo');
  expect(await card.innerText()).toMatch(/<History>\s+source\s+History.tsx:2/);

  // Scrolling to the end brings the second button under a pointer that stays where it was.
  await inWindow('key', 'End');
  await pick('redo');
  expect(await card.innerText()).toContain('History.tsx:3');
  await dock.getByRole('textbox').fill('Grey it out');
  await page.keyboard.press('Control+Enter');
  await says('sent handoff to claude');
  // A dot does not match a line break, so the text must be a single line, and the closing `\r` is
  // the return that sends it off.
  await expect
    .poll(() => typedInto('claude'))
    .toMatch(/^Inspect and update component `redo` \(#redo\) at `History.tsx:3`.*\r$/);
  const picture = readFileSync(runtimeFile('preview-screen.png'), 'base64');
  // The value must be almost pure blue, such as `0,0,255`. That is the second button, so the
  // picture shows the window as scrolled and not as it first opened.
  expect(await page.evaluate(colourAt, [picture, 0.5, 0.9] as const)).toMatch(/^\d,\d+,25\d$/);
  expect(stored().ui_selection).toMatchObject({
    user_note: 'Grey it out',
    capture_mode: 'live_desktop_window',
  });

  await inWindow('key', 'F5');
  await card.waitFor({ state: 'detached' });
  // `do` is part of both `undo` and `redo`, so it does not matter where the reload leaves the page
  // scrolled.
  await pick('do');
  await inWindow('key', 'alt+F4');
  await badge('stopped');
  // Closing the window takes the selection away but leaves the typed note in its field.
  expect([await card.count(), await dock.getByRole('textbox').inputValue()]).toEqual([0, 'Grey it out']);
  expect(started()).toHaveLength(1);

  await press('Launch App');
  await badge('Recipes');
  // Index 1 is the second launch. If it were missing, `NaN` makes `process.kill` throw instead of
  // signalling some other process.
  process.kill(started()[1] ?? Number.NaN, 'SIGKILL');
  await badge('stopped');

  await press('Launch App');
  await badge('Recipes');
  // This time the window is still open when the core is killed, and the application has to come to
  // its end regardless.
  core.kill();
  await application.ended();
});
