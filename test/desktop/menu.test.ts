/*
 * Follows key presses through a page, the application menu and the browser, with one page shared
 * by the tests. The page's textarea keeps Control+N and Control+T to itself, other keys but Shift
 * come back as notes, and a click on File's items adds its id to `chosen`. Both records are
 * emptied before a test, so a test can compare them as a whole.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startDesktop, type TestDesktop, type TestPage } from '../support/desktopPages';

let desktop: TestDesktop;
let page: TestPage;
let chosen: string[];

beforeAll(async () => {
  desktop = await startDesktop();
  page = await desktop.open(
    `<textarea id="taker"></textarea><input id="other" value="some words">
    <script>
      taker.onkeydown = (event) => {
        if (event.ctrlKey && 'nt'.includes(event.key)) { event.preventDefault(); event.stopPropagation(); }
      };
      onkeydown = ({ key }) => key !== 'Shift' && bridge.tell('note', [key]);
    </script>`,
    { bounds: { x: 100, y: 100, width: 900, height: 600 } },
  );
  const click = (id: string) => ({ id, label: id, click: () => void chosen.push(id) });
  desktop.desktop.setMenu([
    {
      label: 'File',
      submenu: [{ ...click('New'), accelerator: 'Control+N' }, { separator: true }, click('Old')],
    },
    {
      label: 'Edit',
      submenu: [
        { label: 'Select All', role: 'selectAll' },
        { label: 'Copy', role: 'copy' },
      ],
    },
  ]);
});
afterAll(() => desktop.end());

beforeEach(async () => {
  chosen = [];
  // Emptied in place, since the array belongs to the page object and is where its notes are looked
  // up.
  page.notes.length = 0;
  await desktop.show(page);
});

const press = (...keys: string[]) => desktop.display.input('key', '--delay', '30', ...keys);

test('a key belongs to the page first, then to the menu, and never to the browser', async () => {
  await page.run('taker.focus()');
  await press('ctrl+n', 'ctrl+t', 'a');
  // The letter is pressed last, so once it has arrived, the two chords before it have been dealt
  // with and `chosen` can be checked without waiting.
  await expect.poll(() => page.run('taker.value')).toBe('a');
  expect(chosen).toEqual([]);
  await page.run('other.focus()');
  await press('ctrl+n', 'ctrl+t', 'F1', 'ctrl+shift+n', 'b');
  await expect.poll(() => page.run('other.value')).toContain('b');
  expect(chosen).toEqual(['New']);
  expect(desktop.desktop.windows()).toHaveLength(1);

  page.window.suppressAccelerators(true);
  // The page has heard of it once it answers.
  await page.run('0');
  await press('ctrl+n', 'c');
  await expect.poll(() => page.run('other.value')).toContain('c');
  expect(chosen).toEqual(['New']);
  // The window is shared, so its accelerators have to work again for the tests that follow.
  page.window.suppressAccelerators(false);
});

test('Alt shows the menu; the keys in it are hidden from the page, which keeps its focus', async () => {
  await page.run('other.focus()');
  await press('Alt_L');
  await expect.poll(() => page.run(`document.querySelector('[popover]') !== null`)).toBe(true);
  await press('Down', 'Down', 'Return');
  // Two presses of Down lead from the bar to Old, so the separator below New takes no step of its
  // own.
  await expect.poll(() => chosen).toEqual(['Old']);
  expect(page.notes).toEqual(['Alt']);
  expect(await page.run('document.activeElement.id')).toBe('other');
});

test('Escape closes the list, then the bar, and the page hears neither', async () => {
  const isShown = () => page.run(`document.querySelector('[popover]') !== null`);
  await press('Alt_L');
  await expect.poll(isShown).toBe(true);
  // The closing `x` goes to the page again, which shows that two presses of Escape were enough to
  // leave the menu.
  await press('Down', 'Escape', 'Escape', 'x');
  await expect.poll(() => page.notes).toEqual(['Alt', 'x']);
  expect(await isShown()).toBe(false);
});

test('editing roles act on what had the focus', async () => {
  await page.run(`other.value = 'some words'; other.focus()`);
  const role = async (...keys: string[]) => {
    await press('Alt_L');
    await expect.poll(() => page.run(`document.querySelector('[popover]') !== null`)).toBe(true);
    await press(...keys);
  };
  await role('Right', 'Down', 'Return');
  await expect.poll(() => page.run('other.selectionEnd - other.selectionStart')).toBe(10);
  // Copy needs the selection made by the first round, so opening the menu again must not lose it.
  await role('Right', 'Down', 'Down', 'Return');
  await expect.poll(() => page.run('navigator.clipboard.readText()')).toBe('some words');
});

test('zoom is the browser’s own', async () => {
  const before = Number(await page.run('devicePixelRatio'));
  await page.window.zoom(1);
  await expect.poll(() => page.run('devicePixelRatio')).toBeGreaterThan(before);
  const { width, height } = await page.window.capture({ x: 0, y: 0, width: 200, height: 100 }, 150);
  // The area is 200 wide and the limit 150, a factor of 0.75, so a height of 100 becomes 75.
  expect([width, height]).toEqual([150, 75]);
  await page.window.zoom(0);
  await expect.poll(() => page.run('devicePixelRatio')).toBe(before);
  expect(page.notes).toEqual([]);
});
