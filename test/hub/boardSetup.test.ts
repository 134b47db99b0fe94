/*
 * Opens the hub's set-up page with made-up answers about the board, and checks what it shows and
 * what it sends. One hub service serves all the tests, while openDoctor answers the page's
 * requests under /api/setup/ itself, so no board is needed. Each test has a page of its own, and
 * the POSTs that openDoctor's route receives are kept in "asked". A route added later is tried
 * before the earlier ones, which is how a test changes an answer midway.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { eventually, HubService } from './hubService';

// The Hardware Doctor with a board that only this test knows.

let hub: HubService;
let page: Page;
/** What the page has asked of the board, as path and body. */
let asked: [string, unknown][];

const tools = { ready: true, compiler: 'stand-in' };
const TOOLCHAINS = { ready: true, languages: { rust: tools, go: tools, c_cpp: tools } };

/**
 * Builds the answer of a status check from the two connection flags. Further fields, such as
 * refused and error, land beside "connected" under ethernet_ssh. Toolchain and harness are ready
 * whatever the connection.
 */
function status({
  connected,
  jtag,
  ...reason
}: {
  connected: boolean;
  jtag: boolean;
  [more: string]: unknown;
}) {
  return {
    step1_connection: {
      ready: connected,
      usb: { x21_xds110_jtag_connected: jtag, x20_cp2105_uart_connected: false },
      ethernet_ssh: { connected, ssh_target: connected ? 'root@board' : null, ...reason },
    },
    step2_toolchain: TOOLCHAINS,
    step3_skill_harness: { ready: true, items: {}, skill_path: '', helper_script: '', target_profile: '' },
  };
}

beforeAll(async () => {
  hub = await HubService.start();
});
afterAll(() => hub?.end());

// The returned function runs after each test and closes its page.
beforeEach(async () => {
  page = await hub.newPage();
  asked = [];
  return () => page.close();
});

async function openDoctor(board: Parameters<typeof status>[0]) {
  const answers: Record<string, object> = {
    '/api/setup/status': status(board),
    '/api/setup/boot-status': { ok: true, components: [] },
    '/api/setup/live-connection': {
      ok: true,
      ...status(board).step1_connection,
      project_compatibilities: {},
    },
    '/api/setup/toolchain': TOOLCHAINS,
  };
  await page.route('**/api/setup/**', (route) => {
    const path = new URL(route.request().url()).pathname;
    if (route.request().method() === 'POST') asked.push([path, route.request().postDataJSON()]);
    // A set-up path with no prepared answer is refused here and does not go on to the hub.
    return route.fulfill({ json: answers[path] ?? { ok: false, error: 'refused' } });
  });
  await page.goto(`${hub.address}?persona=kest-arm&view=setup`);
}

const text = (id: string) => eventually(() => page.locator(`#${id}`).innerText());

test('a board that shows only on USB is half there', async () => {
  await openDoctor({ connected: false, jtag: true });
  await text('badgeStep1').toBe('USB Only · No Network');
  await text('pinEth').toBe('④ RJ45 Network (disconnected)');
  await text('topBoardText').toBe('ETH2 disconnected · Only X21 detected');
  await text('ethStatusText').toContain('Check 12V power');
});

test('a board that lets nobody in is told with its reason, not with its cables', async () => {
  await openDoctor({ connected: false, jtag: false, refused: true, error: 'Permission denied (publickey).' });
  await text('ethStatusText').toBe('Permission denied (publickey).');
  await text('pinEth').toBe('④ RJ45 Network (ETH2)');
});

test('a first check that fails says why', async () => {
  // openDoctor is left out because it would load the page with a status check that succeeds.
  await page.route('**/api/setup/status', (route) =>
    route.fulfill({ json: { ok: false, error: 'No place left.' } }),
  );
  await page.goto(`${hub.address}?persona=kest-arm&view=setup`);
  await text('toast').toBe('No place left.');
});

test('a failed test build says why, until a check has built again and passed', async () => {
  await openDoctor({ connected: true, jtag: true });
  await text('toolchainBox').toContain('READY');
  // Only Go breaks. The other languages stay ready, but the toolchain as a whole does not.
  const go = { ...tools, ready: false, build_error: 'Timeout after 30s' };
  const broken = { ready: false, languages: { ...TOOLCHAINS.languages, go } };
  await page.route('**/api/setup/toolchain', (route) => route.fulfill({ json: broken }));
  let isMended = false;
  // The flag is read at each request, so the test can change the answer without adding another
  // route.
  await page.route('**/api/setup/status?compile=1', (route) =>
    route.fulfill({
      json: {
        ...status({ connected: true, jtag: true }),
        step2_toolchain: isMended ? TOOLCHAINS : broken,
      },
    }),
  );
  await page.click('#btnSetupToolchain');
  await text('toolchainBox').toContain('Timeout after 30s');
  const check = async () => {
    // The wait starts before the click, since an answer that came sooner would be missed.
    const answer = page.waitForResponse('**/api/setup/status?compile=1');
    await page.click('#btnRecheck');
    await answer;
  };
  await check();
  // The text was there before the check, so it is the awaited answer that makes this prove a
  // failed check keeps it.
  await text('toolchainBox').toContain('Timeout after 30s');
  isMended = true;
  await check();
  await text('toolchainBox').not.toMatch(/Timeout|Not ready/);
});

test('the full set-up brings the harness into the active project; an image needs a path', async () => {
  await page.request.post(`${hub.address}api/projects`, { data: { mode: 'new', name: 'Gate', lang: 'go' } });
  await openDoctor({ connected: true, jtag: true });
  await page.click('#btnBackToProjects');
  await page.locator('.project-card').click({ position: { x: 20, y: 20 } });
  await page.click('#tabBoardSetup');
  const synced = page.waitForRequest('**/api/projects/sync-skill');
  await page.click('#btnRunAll');
  // The project created above as "Gate" has the id "gate".
  expect((await synced).postDataJSON()).toEqual({ id: 'gate' });
  await page.getByText('All 3 setup steps passed.').waitFor();
  // The harness request goes to /api/projects and is not recorded here, which leaves the toolchain
  // build as the one POST to a set-up path.
  expect(asked).toEqual([['/api/setup/toolchain', { lang: 'all' }]]);

  await page.click('#btnDeployCustomBoot');
  await page.getByText('Enter a local image path first.').waitFor();
  // Still the one entry from before: without an image path nothing is sent.
  expect(asked).toHaveLength(1);
});
