/*
 * Runs BackendProcess against real child processes and real loopback ports. A small program stands
 * in for the backend and logs its life to a file named starts in a temporary root, which the tests
 * read back to see how many children ran and on which ports. Backends of other runs are imitated
 * by servers inside the test process. Ports can be taken by unrelated programs at any time, so the
 * assertions allow for children that lost theirs.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type BackendOptions, BackendProcess } from './backendProcess';
import { pickFreeTcpPort } from './loopbackPorts';

let root: string;
let started: BackendProcess[];
let servers: Server[];

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'backend-test-'));
  started = [];
  servers = [];
});
afterEach(async () => {
  // The backends go first: a child that is asked to shut down still writes to the root folder, and
  // an adopted server must be there to answer.
  for (const backend of started) await backend.shutdownSetupBackendGracefully();
  for (const server of servers) server.close();
  rmSync(root, { recursive: true });
});

/** Notes each start; the first ones end at once, as a backend does that another program has beaten to its port. */
const program = `
import { appendFileSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
const { KEST_REPO_ROOT: root, KEST_SHUTDOWN_TOKEN: token, KEST_BACKEND_CLIENT_TOKEN: client, FAILING } = process.env;
const port = Number(process.argv[process.argv.indexOf('--port') + 1]);
appendFileSync(root + '/starts', port + '\\n');
if (readFileSync(root + '/starts', 'utf8').split('\\n').length - 1 <= Number(FAILING)) process.exit(1);
createServer(({ url, headers }, response) => {
  if (url === '/api/shutdown' && headers['x-kest-shutdown-token'] === token) {
    response.end('{}', () => { appendFileSync(root + '/starts', 'ended'); process.exit(); });
    return;
  }
  response.statusCode = headers.origin && headers['x-kest-local-token'] !== client ? 403 : 200;
  response.setHeader('X-Kest-Backend', '1');
  response.end(JSON.stringify({ ok: true, project_dir: root }));
}).listen(port, '127.0.0.1').on('error', () => {
  // Another program on this machine has the port.
  appendFileSync(root + '/starts', 'beaten\\n');
  process.exit(1);
});
`;

/**
 * Being isolated by default, a test neither adopts a backend nor tries port 1. The options are
 * spread last, so a test that passes its own environment replaces FAILING as well.
 */
function backendWith({
  failing = 0,
  ...options
}: Partial<BackendOptions> & { failing?: number }): BackendProcess {
  const file = join(root, 'backend.mjs');
  writeFileSync(file, program);
  const backend = new BackendProcess({
    program: file,
    repoRoot: root,
    workingFolder: root,
    port: 1,
    isolated: true,
    windows: { token: 'client', origin: 'null' },
    environment: { FAILING: String(failing) },
    ...options,
  });
  started.push(backend);
  return backend;
}

/**
 * The last entry may lack a line break, as 'ended' does; filter removes the empty piece after a
 * final break.
 */
const starts = () => readFileSync(join(root, 'starts'), 'utf8').split('\n').filter(Boolean);

/** A backend for the same root that another run has started; it keeps what it was sent. */
async function runningBackend(token: string) {
  const seen: (string | undefined)[] = [];
  const paths: string[] = [];
  const server = createServer(({ url = '', headers }, response) => {
    const sent = headers['x-kest-local-token']?.toString();
    seen.push(sent);
    paths.push(url);
    // Without an Origin header the server answers anybody, so it passes the match; the token is
    // judged only when the origin is sent too.
    response.statusCode = headers.origin && sent !== token ? 403 : 200;
    response.setHeader('X-Kest-Backend', '1');
    response.end(JSON.stringify({ ok: true, project_dir: root }));
  });
  servers.push(server);
  const port = (await pickFreeTcpPort()) ?? 0;
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve));
  return { port, seen, paths };
}

it('starts one child for everybody who asks, and ends it at the close', async () => {
  const backend = backendWith({});
  // There is neither a child nor an adopted backend yet, so no token is given out.
  expect(backend.setupBackendClientToken).toBe('');
  // The second call comes while the first is pending and receives the same promise, hence one
  // child.
  const [first, second] = await Promise.all([1, 2].map(() => backend.ensureSetupBackendRunning()));
  expect([first, second]).toEqual([backend.getBackendUrl(), backend.getBackendUrl()]);
  expect(backend.setupBackendClientToken).toBe('client');
  await backend.shutdownSetupBackendGracefully();
  const soFar = starts();
  const beaten = soFar.filter((line) => line === 'beaten').length;
  // A beaten child leaves two lines, its port and 'beaten'. With 8776, beaten, 8777, ended, one is
  // beaten, so the first two lines are skipped and the port and end of the lasting child remain.
  expect(soFar.slice(2 * beaten)).toEqual([String(backend.activeBackendPort), 'ended']);
  await backend.ensureSetupBackendRunning();
  // A shutdown is final for the object: asking again still answers the address but starts nothing.
  expect(starts()).toEqual(soFar);
});

it('goes on with another port when the child loses its own', async () => {
  const backend = backendWith({ failing: 2 });
  await backend.ensureSetupBackendRunning();
  // Starts one and two exit at once, since their line counts are not above 2; the third stays.
  // Each try moves to another port, which makes three different lines.
  expect(new Set(starts()).size).toBe(3);
  expect(starts().at(-1)).toBe(String(backend.activeBackendPort));
});

it('gives the windows no token for a stranger’s port when no child stays', async () => {
  const backend = backendWith({ failing: 3 });
  await backend.ensureSetupBackendRunning();
  // After three children that ended, BackendProcess gives up. It owns and has adopted nothing, so
  // the token is empty although an address is still answered.
  expect([starts().length, backend.setupBackendClientToken]).toEqual([3, '']);
});

it('uses a backend that runs already, when it lets the windows in', async () => {
  const running = await runningBackend('client');
  const backend = backendWith({ isolated: false, port: running.port });
  expect(await backend.ensureSetupBackendRunning()).toBe(`http://127.0.0.1:${running.port}`);
  // The first request asks for the match without a token, and only the second carries it.
  expect([running.seen, backend.setupBackendClientToken]).toEqual([[undefined, 'client'], 'client']);
  await backend.shutdownSetupBackendGracefully();
  // An adopted backend gets the host path, not the one that would end it for its other users.
  expect(running.paths.at(-1)).toBe('/api/host/shutdown');
});

it('starts its own beside a backend that would refuse the windows', async () => {
  const running = await runningBackend('another');
  const backend = backendWith({ isolated: false, port: running.port });
  await backend.ensureSetupBackendRunning();
  // The running server matches the root but answers 403 to this run's token, and its port is
  // occupied, so the child has to go elsewhere.
  expect(backend.activeBackendPort).not.toBe(running.port);
  // Another program may have taken the first port that was free.
  await expect.poll(() => starts().at(-1)).toBe(String(backend.activeBackendPort));
});
