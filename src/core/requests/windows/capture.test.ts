/*
 * Tests picture taking through a page of the test workbench, against a fake desktop. The first two
 * tests cover how a requested rectangle is fitted to the page and how failures come back as
 * answers. The last covers which screens and windows are offered and how one of them is picked by
 * title or id.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TestWorkbench } from '../../app/workbench.fixture';
import type { Capturable } from '../../desktop/types';
import { captureRequests } from './capture';

let workbench: TestWorkbench;
beforeEach(() => {
  workbench = new TestWorkbench();
  workbench.requests.add(captureRequests(workbench.desktop));
});
afterEach(() => workbench.dispose());

// With a page of 1000 by 600, x -5 becomes 0, y 2.5 rounds to 3, width 4000 is cut to 1000, and
// the height "tall" counts as 0 and is raised to 1. In the last row 1000 - 990 leaves a width of
// 10.
it.each([
  [
    { x: -5, y: 2.5, width: 4000, height: 'tall' },
    { x: 0, y: 3, width: 1000, height: 1 },
  ],
  [undefined, { x: 0, y: 0, width: 1, height: 1 }],
  [
    { x: 990, y: 0, width: 50, height: 50 },
    { x: 990, y: 0, width: 10, height: 50 },
  ],
])('takes the part of %j that lies in the window', async (rect, area) => {
  const page = await workbench.open('kest-arm');
  page.currentBounds = { x: 0, y: 0, width: 1000, height: 600 };
  const capture = vi.spyOn(page, 'capture');
  expect(await page.request('capturePreviewRect', rect)).toMatchObject({ ok: true, width: area.width });
  // The second argument is the width limit handed to the window along with the area.
  expect(capture).toHaveBeenCalledWith(area, 1280);
});

it('says so when there is nothing to take a picture of', async () => {
  const page = await workbench.open('kest-arm');
  expect(await page.request('capturePreviewRect', { x: 9999, y: 0, width: 9, height: 9 })).toMatchObject({
    ok: false,
  });
  vi.spyOn(page, 'capture').mockRejectedValue(new Error('The window shows nothing'));
  // Leaving out the rectangle asks for one pixel at the origin, which passes the clamping, so the
  // error seen here is the one from the capture itself.
  expect(await page.request('capturePreviewRect')).toEqual({ ok: false, error: 'The window shows nothing' });
});

it('offers what is not the workbench’s own', async () => {
  const page = await workbench.open('kest-arm');
  page.setTitle('Workbench');
  const picture = { png: Uint8Array.of(1, 2), width: 1280, height: 800 };
  const source = (id: string, name: string): Capturable => ({ id, name, capture: async () => picture });
  // Two of these are left out: "window:1" carries the workbench's own title and "window:2" has a
  // blank name. "screen:1" stays despite its title, because titles are compared for windows only.
  // "window:4" is listed too, since listing takes no picture.
  workbench.desktop.sources = [
    source('screen:1', 'Workbench'),
    source('window:1', 'Workbench'),
    source('window:2', ' '),
    source('window:3', 'Demo'),
    { ...source('window:4', 'Hidden'), capture: async () => undefined },
  ];
  const sources = [
    { id: 'screen:1', name: 'Workbench', kind: 'screen' },
    { id: 'window:3', name: 'Demo', kind: 'window' },
    { id: 'window:4', name: 'Hidden', kind: 'window' },
  ];
  expect(await page.request('listNativeCaptureSources')).toEqual({ ok: true, sources });
  // The hint "demo" finds "Demo" regardless of case, and the bytes 1 and 2 are "AQI=" in base64.
  expect(await page.request('captureNativeAppWindow', { titleHint: 'demo' })).toEqual({
    ok: true,
    dataBase64: 'AQI=',
    width: 1280,
    height: 800,
    sourceId: 'window:3',
    sourceTitle: 'Demo',
    sourceKind: 'window',
    sources,
  });
  // The source is found but yields no picture; the answer still carries the list so the page can
  // offer another choice.
  const hidden = await page.request('captureNativeAppWindow', { sourceId: 'window:4' });
  expect(hidden).toEqual({ ok: false, sources, error: expect.stringContaining('thumbnail is empty') });
});
