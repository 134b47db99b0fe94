/*
 * Puts the hub page into an iframe of a host page and checks the messages that pass between the
 * two. `openWindow` writes the host page into `content`, which the recording server is given
 * through a function, and then loads it. The host page collects what it receives in a global array
 * that `heard` reads, while `ask` posts into the frame. Each test has a page of its own and so
 * starts with no messages, but the hub is shared and its projects add up from test to test.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { HubNotice, HubRequest } from '../../src/shared/hubMessages';
import { traditionalChinese } from '../../src/shared/language/catalogues';
import { openRecordingServer } from '../support/desktopPages';
import { eventually, HubService } from './hubService';

// The page in the frame of a window, which hears it and asks it things.

let host: Awaited<ReturnType<typeof openRecordingServer>>;
let hub: HubService;
let page: Page;
let content = '';

beforeAll(async () => {
  host = await openRecordingServer(() => content);
  // The host has to be up first, because its address goes into the origins that the hub is told to
  // allow.
  hub = await HubService.start({ KEST_ALLOWED_ORIGINS: host.address });
});
afterAll(async () => {
  await hub?.end();
  host?.close();
});

beforeEach(async () => {
  page = await hub.newPage();
  // Vitest runs a function returned from `beforeEach` after the test, as its clean-up.
  return () => page.close();
});

/** Opens a window on the page; `pack` is the language that it answers with. */
async function openWindow(query: Record<string, string> = {}, pack?: object): Promise<string> {
  const embedding = { embed: '1', v: '2', persona: 'kest-arm', keybindingParentOrigin: host.address };
  // `query` is spread last, so a test can add to the embedding values or replace them.
  const address = `${hub.address}?${new URLSearchParams({ ...embedding, ...query })}`;
  // The script stands before the iframe, so it listens before the frame can say anything. Without
  // a `pack` the text reads `pack: undefined`, and the request for a language is still answered.
  // The `&` signs of the address are escaped because it stands in an attribute.
  content = `<meta charset="utf-8">
    <script>
      heard = [];
      addEventListener('message', ({ data, source }) => {
        heard.push(data);
        if (data.type !== 'torvane:request-language-pack') return;
        source.postMessage({ type: 'torvane:language-pack', pack: ${JSON.stringify(pack)} }, '*');
      });
    </script>
    <iframe style="width: 1000px; height: 700px" src="${address.replaceAll('&', '&amp;')}"></iframe>`;
  await page.goto(host.address);
  // Messages posted before the page listens would be lost, so each test goes on from here.
  await eventually(() => heard('torvane:hub-ready')).toHaveLength(1);
  return address;
}

const frame = () => page.frameLocator('iframe');
/**
 * The post is made from within the host page, which makes that page the sender that the frame
 * sees.
 */
const ask = (request: HubRequest) => page.evaluate((data) => frames[0]?.postMessage(data, '*'), request);

/** Everything of one kind that the page has told. */
function heard<T extends HubNotice['type']>(type: T): Promise<Extract<HubNotice, { type: T }>[]> {
  // The expression is a string that runs in the host page, where `heard` is the array of messages
  // and not this function.
  return page.evaluate(`heard.filter((notice) => notice.type === '${type}')`);
}

test('the page reports its address as it was loaded and speaks the language of the window', async () => {
  const address = await openWindow({ view: 'setup' }, traditionalChinese);
  expect((await heard('torvane:hub-ready'))[0]?.href).toBe(address);
  await eventually(() => frame().getByRole('tab', { selected: true }).innerText()).toContain('接線與復原');
});

test('a window opens a dialog, follows it, and fills in only the folder that was asked for last', async () => {
  await openWindow();
  await ask({ type: 'torvane:switch-view', view: 'projects', projectId: '', openModal: 'import-project' });
  const path = frame().locator('#inpProjPath');
  // Two clicks give two open requests, told apart by their `requestId`.
  for (const _ of ['first', 'second']) await frame().locator('#btnBrowseProjDir').click();
  await eventually(() => heard('torvane:pick-folder')).toHaveLength(2);
  const [first, second] = await heard('torvane:pick-folder');
  // The answers go out in reverse order. The one to the first request comes last and must not
  // replace `/second`.
  await ask({ type: 'torvane:folder-picked', requestId: second?.requestId ?? '', path: '/second' });
  await ask({ type: 'torvane:folder-picked', requestId: first?.requestId ?? '', path: '/first' });
  await eventually(() => path.inputValue()).toBe('/second');

  await frame().locator('#btnModeNewProj').click();
  await ask({ type: 'torvane:close-modal', modal: 'add-project' });
  // The whole list is compared, so a state that is told twice fails here just as a missing one
  // does. Closing keeps the mode that was last chosen, hence `[false, 'new']`.
  await eventually(async () =>
    (await heard('torvane:project-dialog-state')).map(({ open, mode }) => [open, mode]),
  ).toEqual([
    [true, 'import'],
    [true, 'new'],
    [false, 'new'],
  ]);
});

test('settings that the window asked for lead back to it, also by Escape', async () => {
  const project = { mode: 'new', name: 'Gate', lang: 'go' };
  // The project is made through the service beforehand, since the address of the page needs its
  // id.
  const answer = await page.request.post(`${hub.address}api/projects`, { data: project });
  const { created } = await answer.json();
  await openWindow({ settings: created.id });
  expect(await frame().locator('#inpProjName').inputValue()).toBe('Gate');
  await frame().locator('#inpProjName').press('Escape');
  await eventually(() => heard('torvane:project-settings-closed')).toHaveLength(1);
  // The list holds this one project because the tests before it create none. A test placed earlier
  // that leaves a project behind would break this.
  expect((await heard('torvane:project-settings-closed'))[0]?.projects?.map(({ id }) => id)).toEqual([
    created.id,
  ]);
});

test('the guide finds the controls of the open dialog, and the same ones again', async () => {
  await openWindow();
  await frame().locator('[data-tour-target="hub-new-project-btn"]').click();
  // `as const` keeps `type` a literal, which the spread objects need to fit `HubRequest`.
  const scan = { type: 'kest:guide-scan-controls', query: 'project name', limit: 10 } as const;
  await ask({ ...scan, requestId: 'a' });
  await ask({ ...scan, requestId: 'b' });
  await eventually(() => heard('kest:guide-scan-controls-result')).toHaveLength(2);
  const [one, two] = await heard('kest:guide-scan-controls-result');
  expect(one).toMatchObject({
    scope: 'iframe:dialog:addProjectDialog',
    controls: [{ role: 'textbox', label: 'Project Name *', focusable: true }],
  });
  // The comparison takes in the `ref` of each control, so a second scan has to give the same
  // control the same reference.
  expect(two?.controls).toEqual(one?.controls);

  const measure = { type: 'kest:tour-measure-request', selector: '', scrollIntoView: false } as const;
  await ask({ ...measure, requestId: 'c', ref: one?.controls[0]?.ref, focus: true });
  // A reference that belongs to no control is still answered, but without a `rect`.
  await ask({ ...measure, requestId: 'd', ref: 'iframe:9999' });
  await eventually(() => heard('kest:tour-measure-rect')).toHaveLength(2);
  const [known, unknown] = await heard('kest:tour-measure-rect');
  expect([known?.focused, known?.rect?.height, unknown?.rect]).toEqual([true, 28, undefined]);
});

test('the guide hears when a control that it has asked for in vain comes up', async () => {
  // The end of an animation is told in the same way.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await openWindow();
  // This button is not on the view that opens first, so the first measuring finds nothing.
  const selector = '#btnRunAll';
  await ask({ type: 'kest:tour-measure-request', requestId: 'e', selector, scrollIntoView: false });
  await eventually(() => heard('kest:tour-measure-rect')).toHaveLength(1);
  // With no scroll notice so far, the one awaited below must come from the switch of the view.
  expect(await heard('torvane:hub-scroll')).toEqual([]);
  await ask({ type: 'torvane:switch-view', view: 'setup', projectId: '' });
  await eventually(() => heard('torvane:hub-scroll')).not.toEqual([]);
});

test('a card keeps the keyboard when a new project pushes it down the list', async () => {
  const create = (name: string) =>
    page.request.post(`${hub.address}api/projects`, { data: { mode: 'new', name, lang: 'go' } });
  for (let number = 0; number < 12; number += 1) await create(`Project ${number}`);
  await openWindow();
  const cards = frame().locator('.project-card');
  // Index 11 is the twelfth card, which exists because twelve projects were just made. A newer
  // project then moves it down.
  await cards.nth(11).getByRole('combobox').focus();
  const count = await cards.count();
  await create('New');
  await ask({ type: 'torvane:refresh-projects' });
  await eventually(() => cards.count()).toBe(count + 1);
  // One focused select shows that redrawing the list did not drop the focus.
  expect(await frame().locator('.project-card select:focus').count()).toBe(1);
});
