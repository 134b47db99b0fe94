/*
 * Drives the hub's page against a board box: a project is imported over the HTTP route, deployed
 * by a click on its card, deployed again in a version that fails its health check, and at last
 * stopped. What the card says is compared with what the service itself answers. The steps build on
 * each other, since the failed deploy needs version 1 to return to.
 */
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { eventually, HubService, projectCard } from '../hub/hubService';
import { BoardBox } from './box/boardBox.mjs';
import { askService, writeServiceProject } from './box/sampleProject.mjs';

let box: BoardBox;
let hub: HubService;
beforeAll(async () => {
  box = await BoardBox.start({ oneLogin: true });
  hub = await HubService.start();
});
// The optional calls matter when `beforeAll` failed halfway and one of the two was never started.
afterAll(() => Promise.all([hub?.end(), box?.dispose()]));

const post = (route: string, body: object) =>
  fetch(new URL(route, hub.address), { method: 'POST', body: JSON.stringify(body) }).then((answer) =>
    answer.json(),
  );

test('one click puts a service on the board; one that does not work there says why, and the old one runs again', async () => {
  const path = join(hub.folder, 'gateway');
  writeServiceProject(path, 1);
  const project = { mode: 'import', path, name: 'Gateway', lang: 'c', project_type: 'arm-embedded-app' };
  expect(await post('/api/projects', project)).toMatchObject({ ok: true });
  const page = await hub.newPage();
  await page.goto(`${hub.address}?persona=kest-arm`);
  await eventually(() => page.locator('#topBoardText').innerText()).toContain('ETH2 connected');

  const card = projectCard(page, 'Gateway');
  const deploy = () => card.getByRole('button', { name: /^Build/ }).click();
  await deploy();
  await eventually(() => card.innerText()).toContain('Service deployed and running');
  expect(await askService()).toBe('v1 argument 1 config1');

  // The health check asks port 9 and not the service's own port, which makes this deploy fail and
  // brings the first version back.
  writeServiceProject(path, 2, { health_check: { type: 'http', url: 'http://127.0.0.1:9/' } });
  await deploy();
  await eventually(() => card.innerText()).toContain('HTTP health check failed: http://127.0.0.1:9/');
  await eventually(askService).toBe('v1 argument 1 config1');

  expect(await post('/api/apps/control', { action: 'stop', app: 'app' })).toMatchObject({
    run_state: 'stopped',
  });
  box.cableOut();
  await eventually(() => page.locator('#topBoardText').innerText()).toContain('Target offline');
});
