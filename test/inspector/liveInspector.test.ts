/*
 * Runs the built backend over a small Electron project and works its inspector through the HTTP
 * routes alone. `serveProgram` sets up the project with a given start command and adds `reaches`,
 * which asks for the state until it matches. One test uses a headless browser as the application
 * and follows it from launch to stop; the other uses a command that ends at once.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { buildBackendProgram } from '../../src/backend/commandLine/backendProgram.fixture';
import { HERE, serveTargets } from '../../src/backend/host/hostBackend.fixture';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import { isPidAlive } from '../../src/node/process/processes';

const program = await buildBackendProgram();
afterAll(() => program.remove());

const ROUTE = 'apps/desktop-inspector';

async function serveProgram(dev_cmd: string) {
  const served = await serveTargets(program, [{ ...HERE, id: 'app', lang: 'ts-react-electron', dev_cmd }], {
    'package.json': '{ "devDependencies": { "electron": "1" } }',
    'node_modules/electron/': '',
    'App.tsx': 'const App = () => (\n  <button />\n);',
  });
  // The state changes on its own while the program starts, so it is polled, for up to 60 seconds.
  const reaches = (state: object) =>
    expect.poll(() => served.get(`${ROUTE}/state`), { timeout: 60_000 }).toMatchObject(state);
  return { ...served, reaches };
}

test('a window is attached once, tells what is picked in it, is pictured and ends on request', async () => {
  const { folder, get, post, reaches } = await serveProgram(
    `${findBrowser()} --headless --no-sandbox --user-data-dir=profile --remote-debugging-port={port} "file://$PWD/app.html"`,
  );
  const source = { fileName: join(folder, 'App.tsx'), lineNumber: 21, columnNumber: 3 };
  // The page clicks its own button every 200 milliseconds, so a pick follows soon after inspecting
  // is switched on and no pointer is needed.
  writeFileSync(
    join(folder, 'app.html'),
    `<meta charset="utf-8"><button id="save">Save</button><script>
    save.__reactFiber$1 = { type: 'button', _debugSource: ${JSON.stringify(source)}, return: { type: function App() {} } };
    setInterval(() => save.click(), 200);</script>`,
  );
  // Both launches are under way together and must name the same process.
  const [first, second] = await Promise.all([post(`${ROUTE}/launch`), post(`${ROUTE}/launch`)]);
  expect([first.ok, first.pid]).toEqual([true, second.pid]);
  await reaches({ status: 'attached' });
  await post(`${ROUTE}/command`, { type: 'set-inspect', enabled: true });
  await reaches({ selection: { framework_component: 'App', source_file: 'App.tsx', source_line: 2 } });
  expect((await post(`${ROUTE}/screenshot`)).data_b64).toMatch(/^iVBOR/);
  expect(await get('host/state')).toMatchObject({ running: true });

  const stopped = await post(`${ROUTE}/stop`);
  expect(stopped).toMatchObject({ status: 'stopped', selection: null, inspect: false });
  // The answer still carries the process id after the stop, which lets the test see that the
  // process has really gone.
  expect(isPidAlive(stopped.pid)).toBe(false);
});

test('a program that ends before it has a window is an error, shown with its last words', async () => {
  const { post, reaches } = await serveProgram('echo no display; exit 3');
  await post(`${ROUTE}/launch`);
  // The exit code and the printed text both have to outlive the process.
  await reaches({ status: 'error', exit_code: 3, log_tail: expect.stringContaining('no display') });
  expect(await post(`${ROUTE}/screenshot`)).toEqual({
    ok: false,
    error: 'The application window is not attached.',
  });
});
