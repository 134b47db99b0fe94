/*
 * Checks windows against the display they stand on: place and size, states, focus, folder dialogs,
 * pictures and notifications. Input is sent through the display, and the results are read from the
 * window objects or from the page. The window manager, the browser and the page act in their own
 * time, so most steps poll until the expected state is there. Tests share one desktop and close
 * the windows they open.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openRecordingServer, startDesktop, type TestDesktop } from '../support/desktopPages';

const PLACE = { x: 120, y: 90, width: 800, height: 500 };

let desktop: TestDesktop;
beforeAll(async () => {
  desktop = await startDesktop();
});
afterAll(() => desktop.end());

test('a window stands where it was put, grows back to its smallest size and shows its title', async () => {
  const { window } = await desktop.open('', {
    bounds: PLACE,
    minSize: { width: 640, height: 400 },
    title: 'Bänk',
  });
  expect(await window.bounds()).toEqual(PLACE);
  const id = await desktop.display.findWindow('--name', '^Bänk$');
  // Both sides are below the smallest size, so the window has to come back to 640 by 400.
  await desktop.display.input('windowsize', id, '300', '200');
  await expect.poll(() => window.bounds()).toMatchObject({ width: 640, height: 400 });
  await window.close();
});

test('states: minimised shows nothing, show brings back and focuses, full screen fills the screen', async () => {
  const first = await desktop.open('', { bounds: PLACE });
  const second = await desktop.open('', { bounds: PLACE, startMinimized: true });
  await expect.poll(() => second.window.state()).toBe('minimized');
  // Waiting for the state above matters, as the capture is refused because the window is
  // minimised.
  await expect(second.window.capture(PLACE)).rejects.toThrow('minimized');
  await second.window.show();
  await expect.poll(() => desktop.desktop.focused()).toBe(second.window);
  await first.window.show();
  await expect.poll(() => desktop.desktop.focused()).toBe(first.window);
  expect(second.window.focused).toBe(false);

  const [screen] = await desktop.desktop.screens();
  await first.window.setFullscreen(true);
  await expect.poll(() => first.window.bounds()).toEqual(screen?.bounds);
  await first.window.setFullscreen(false);
  // Leaving full screen has to restore the earlier place as well as the size.
  await expect.poll(() => first.window.bounds()).toEqual(PLACE);
  await Promise.all([first.window.close(), second.window.close()]);
});

test('the focus is where it went last, whatever a busy page tells late', async () => {
  const busy = await desktop.open('', { title: 'Busy' });
  const last = await desktop.open();
  await desktop.show(last);
  await expect.poll(() => desktop.desktop.focused()).toBe(last.window);
  const changes: string[] = [];
  // Listening begins once the other window has the focus, so changes from opening the windows are
  // not recorded.
  for (const change of ['focus', 'blur'] as const) busy.window.on(change, () => changes.push(change));
  // The loop keeps the page's script busy for a second, so it can tell of gaining and losing the
  // focus only after the other window has it again. It is not awaited here, because the focus has
  // to move meanwhile.
  const atRest = busy.run('for (const end = Date.now() + 1000; Date.now() < end; );');
  await busy.window.show();
  // The window manager would pass over a window that another follows at once.
  const holder = () => desktop.display.input('getwindowfocus', 'getwindowname').catch(() => '');
  await expect.poll(holder).toContain('Busy');
  await last.window.show();
  await atRest;
  // Both late reports have come in by now, and the check below shows that they did not move the
  // focus back.
  await expect.poll(() => changes).toEqual(['focus', 'blur']);
  await expect.poll(() => desktop.desktop.focused()).toBe(last.window);
  await Promise.all([busy.window.close(), last.window.close()]);
});

test('the focus stays with a window while one of its frames has it', async () => {
  // The framed page comes from a server of its own and passes its keys to the top page, whose
  // notes then prove that the frame had the focus.
  const server = await openRecordingServer(
    () => `<script>onkeydown = ({ key }) => top.postMessage(key, '*')</script>`,
  );
  const page = await desktop.open(
    `<input id="own"><script>onmessage = ({ data }) => bridge.tell('note', [data])</script>`,
  );
  await desktop.show(page);
  await page.run(`new Promise((loaded) => {
    const frame = Object.assign(document.createElement('iframe'), { src: '${server.address}', onload: loaded });
    document.body.append(frame);
  })`);
  const changes: string[] = [];
  page.window.on('blur', () => changes.push('blur'));
  // Focusing a frame makes the top document's window fire `blur`, which must not count as the
  // application window losing the focus.
  await page.run(`document.querySelector('iframe').focus()`);
  await desktop.display.input('key', 'a');
  await expect.poll(() => page.notes).toEqual(['a']);
  await page.run('own.focus()');
  await desktop.display.input('key', 'b');
  await expect.poll(() => page.run('own.value')).toBe('b');
  expect([page.window.focused, changes]).toEqual([true, []]);
  await page.window.close();
  server.close();
});

test('a folder is chosen in the dialog of the system', async () => {
  const page = await desktop.open();
  let chosen: string | undefined;
  // The promise is kept for later, since the dialog is answered by the key presses below.
  const answered = desktop.desktop.chooseFolder({ title: 'Where', start: '/usr/lib' }).then((folder) => {
    chosen = folder;
  });
  const dialog = await desktop.display.findWindow('--name', '^Where$');
  // It takes keys only when it has read the folder.
  const confirm = () => desktop.display.input('windowfocus', dialog, 'key', 'Return').catch(() => '');
  // Return is pressed again every 300 ms until the choice has come back, as early presses may be
  // lost.
  await expect.poll(() => confirm().then(() => chosen), { interval: 300 }).toBe('/usr/lib');
  await answered;
  await page.window.close();
});

test('a folder is chosen in the page where the system has no dialog', async () => {
  const page = await desktop.open('<input id="own">');
  await desktop.show(page);
  const { PATH } = process.env;
  // With an empty path no dialog program can be found by name, so the page has to show the dialog.
  // The path is put back once that is visible, before keys are sent.
  process.env.PATH = '';
  const chosen = desktop.desktop.chooseFolder({ title: 'Folder', start: '/usr', parent: page.window });
  await expect.poll(() => page.run(`document.querySelector('[popover]') !== null`)).toBe(true);
  process.env.PATH = PATH;
  // The field already holds `/usr`, so typing `/bin` makes it `/usr/bin`, and the line break
  // confirms it.
  await desktop.display.input('type', '/bin\n');
  expect(await chosen).toBe('/usr/bin');
  await page.window.close();
});

test('pictures of screens and windows fit into the size asked for', async () => {
  const options = { bounds: PLACE, title: 'Red' };
  const page = await desktop.open('<body style="background: rgb(250, 0, 0)">', options);
  await page.window.show();
  await desktop.display.findWindow('--name', '^Red$');
  const sources = await desktop.desktop.captureSources();
  const size = { width: 160, height: 100 };
  const screen = await sources.find(({ id }) => id.startsWith('screen:'))?.capture(size);
  expect([screen?.width, screen?.height]).toEqual([160, 100]);
  const captureRed = () => sources.find(({ name }) => name === 'Red')?.capture(size);
  // The browser draws the page in its own time.
  const sizeAndMiddle = async () => {
    const png = Buffer.from((await captureRed())?.png ?? []).toString('base64');
    return page.run(`(async () => {
      const picture = await createImageBitmap(await (await fetch('data:image/png;base64,${png}')).blob());
      const canvas = new OffscreenCanvas(160, 100).getContext('2d');
      canvas.drawImage(picture, 0, 0);
      return [picture.width, picture.height, ...canvas.getImageData(80, 60, 1, 1).data];
    })()`);
  };
  await expect.poll(sizeAndMiddle).toEqual([160, 100, 250, 0, 0, 255]);

  const cover = await desktop.open('', { bounds: PLACE, title: 'Cover' });
  await cover.window.show();
  // The cover has the same bounds, so nothing of the red window is visible, and the capture gives
  // no picture rather than one of the cover.
  await expect.poll(captureRed).toBeUndefined();
  await cover.window.close();
  await page.window.close();
});

test('a click on a notification reaches the application', async () => {
  const page = await desktop.open('', { bounds: PLACE });
  const clicked: string[] = [];
  expect(desktop.desktop.notify({ title: 'Done', body: 'Look', onClick: () => clicked.push('Done') })).toBe(
    true,
  );
  // The browser draws it in the lower right corner where the system shows none.
  const click = () => desktop.display.input('mousemove', '1300', '955', 'click', '1');
  // The click is repeated because the notification may not be drawn yet; the list must still hold
  // a single entry.
  await expect.poll(() => click().then(() => clicked), { interval: 200 }).toEqual(['Done']);
  await page.window.close();
});
