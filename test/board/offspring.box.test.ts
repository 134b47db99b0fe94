/*
 * Starts a server on the board in several ways from a deployed script, stops the application
 * through `app_control` and looks at which processes remain. Both tests also start a copy by hand
 * that must outlive the stop. In the first it differs by having been started outside the
 * application, in the second by not being the one in the pid file.
 */
import { copyFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { app_control } from '../../src/backend/board/apps/control';
import { boardAndProjectForEachTest } from './applications';
import { sampleService } from './box/sampleProject.mjs';

const bench = boardAndProjectForEachTest();
const SERVER = '/root/server 8771 own';

test.each([
  ['a server with a worker', `${SERVER} & sleep 900; echo after`],
  ['a script that waits for its server', `${SERVER}\n${SERVER}`],
  ['a script that clears the environment', `env -i ${SERVER}; echo after`],
  ['a script that becomes its server', `exec ${SERVER}`],
  ['a daemon', `sleep 1; (setsid ${SERVER} >/dev/null 2>&1 &)`],
])('%s ends as a whole, and its port is free for the next version', async (_, script) => {
  // The script is what gets deployed. It starts this binary by its path, so the binary has to lie
  // there before the deploy.
  copyFileSync(sampleService(1), bench.box.path('/root/server'));
  const health_check = { type: 'http', url: 'http://127.0.0.1:8771/' };
  const { ok, oracle_detail } = await bench.deployScript(script, { mode: 'service', health_check });
  expect([ok, oracle_detail]).toEqual([true, expect.stringContaining('v1 own')]);
  const byHand = bench.startStranger('/root/server 8772 x');

  expect(await app_control({ action: 'stop', app_id: 'app' })).toMatchObject({ run_state: 'stopped' });
  expect(bench.processes()).toEqual([expect.stringMatching(`^${byHand} `)]);
  expect(await bench.deployService(2)).toMatchObject({ ok: true, oracle_detail: 'v2 argument 2 config2' });
});

test('what was started without a mark is known by its pid file, and a copy beside it lives on', async () => {
  // Without an argument the script ends at once and the deploy leaves nothing running, while the
  // copies below get `on` and sleep.
  await bench.deployScript('[ -z "$1" ] || sleep 600');
  const [recorded, byHand] = [1, 2].map(() => bench.startStranger('/tmp/brenvik/app on'));
  bench.box.write('/var/lib/brenvik/app.pid', `${recorded}\n`);
  expect(await app_control({ action: 'stop', app_id: 'app' })).toMatchObject({ run_state: 'stopped' });
  expect([recorded, byHand].map((pid) => bench.isAlive(pid))).toEqual([false, true]);
});
