/*
 * Checks the traffic between the application and its pages: requests with answers, single messages
 * both ways, streams that wait for the page, and what happens to messages when a page reloads or
 * closes. Tests open windows of their own on one shared desktop. The last test quits that desktop,
 * so it has to stay at the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startDesktop, type TestDesktop } from '../support/desktopPages';

let desktop: TestDesktop;
beforeAll(async () => {
  desktop = await startDesktop();
});
afterAll(() => desktop.end());

test('requests are answered, with an error where the handler failed', async () => {
  const page = await desktop.open();
  page.window.handle('add', async ([a, b]) => Number(a) + Number(b));
  page.window.handle('fail', () => {
    throw new Error('Not today');
  });
  expect(await page.run(`bridge.request('add', [1, 2, undefined])`)).toBe(3);
  expect(await page.run(`bridge.request('fail', [])`)).toBe('Error: Not today');
  // A name without a handler gets an answer too, so the page is not left waiting.
  expect(await page.run(`bridge.request('unknown', [])`)).toContain('unknown');
  await page.window.close();
});

test('messages arrive whole and in order, big ones too', async () => {
  // `next` moves on only when the expected number comes. If 5 came before 4, it would go to 5 at
  // most and stay there, as 6 would no longer match.
  const page = await desktop.open(`<script>
    let next = 0;
    let size = 0;
    bridge.subscribe('count', (number, text) => {
      if (number === next) next += 1;
      size += text?.length ?? 0;
    });
  </script>`);
  // One repeat has 2 + 1 + 1 = 4 UTF-16 units, 400,000 altogether; `size` in the page counts the
  // same units.
  const big = '\u{1F600}\0\ud800'.repeat(100_000);
  // The sends start without waiting for each other, so their order is up to the channel.
  const sent = Array.from({ length: 3_000 }, (_, i) =>
    page.window.send('count', i, i === 1_000 ? big : undefined),
  );
  await Promise.all(sent);
  expect(await page.run('[next, size]')).toEqual([3_000, big.length]);

  const received: unknown[] = [];
  page.window.listen('count', ([number]) => received.push(number));
  await page.run(
    `for (let i = 0; i < 3000; i++) bridge.tell('count', [i, i === 1000 ? 'x'.repeat(2e6) : ''])`,
  );
  // There is no polling here: what the page told before `run` answered must have arrived by then.
  expect(received).toEqual(Array.from({ length: 3_000 }, (_, i) => i));
  await page.window.close();
});

test('a stream goes no faster than the page takes it', async () => {
  const page = await desktop.open(`<script>
    let text = '';
    let carried = 0;
    const taking = [];
    bridge.stream('output', (id, part) => {
      text += part;
      // Brought by the page's worker.
      if (window.event?.type === 'message') carried += part.length;
      return new Promise((resolve) => taking.push(resolve));
    });
  </script>`);
  const output = page.window.stream('output', 'one');
  // The text has 1,088,890 characters, far more than the 300,000 the page may be given while it
  // has not taken a part.
  const whole = Array.from({ length: 100_000 }, (_, i) => `line ${i}\n`).join('');
  output.write(whole);
  const held = Number(await page.run('text.length'));
  expect(held).toBeLessThan(300_000);
  // A drain may come while something still waits, so only an empty queue counts.
  const drained = new Promise<void>((resolve) => output.onDrain(() => output.waiting === 0 && resolve()));
  await page.run('setInterval(() => taking.splice(0).forEach((take) => take()))');
  await drained;
  expect(await page.run('text')).toBe(whole);
  const writeMore = () => {
    output.write(whole);
    return page.run('carried');
  };
  await expect.poll(writeMore).toBeGreaterThan(0);
  await page.window.close();
});

test('what is sent to a page that goes away fails, and the page after a reload is reached again', async () => {
  const page = await desktop.open(`<script>bridge.tell('note', ['started'])</script>`);
  const reloaded = new Promise<void>((resolve) => page.window.on('loaded', () => resolve()));
  await page.window.reload();
  await reloaded;
  expect(await page.run('document.title')).toBe('Page');
  expect(page.notes).toEqual(['started', 'started']);
  await page.window.close();
  await expect(page.window.send('late')).rejects.toThrow();
});

test('the last messages arrive before a window counts as closed, whoever closes it', async () => {
  const save = `<script>
    addEventListener('pagehide', () => bridge.tell('note', ['saved ' + 'x'.repeat(1e6).length]));
    onbeforeunload = (event) => event.preventDefault();
  </script>`;
  const [first, second] = [await desktop.open(save), await desktop.open(save)];
  const notesAtClose: unknown[] = [];
  // The notes are copied at the moment of closing, so one that arrived later would be missing.
  first.window.on('closed', () => notesAtClose.push(...first.notes));
  await first.window.close();
  expect(notesAtClose).toEqual(['saved 1000000']);
  await desktop.desktop.quit();
  expect(second.notes).toEqual(['saved 1000000']);
});
