import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { backendState, setRepoRoot } from './context';
import { type BackendServer, startStudioBackendServer } from './server/httpServer';
import { backendRoutes, createServices } from './services';

const { ROOT } = backendState;
const root = realpathSync(mkdtempSync(join(tmpdir(), 'routes-')));
const desk = join(root, 'desk');
let server: BackendServer;

beforeAll(async () => {
  setRepoRoot(root);
  mkdirSync(join(desk, '.agents/runtime'), { recursive: true });
  writeFileSync(join(desk, '.agents/runtime/debug-context.json'), '{}');
  const target = { id: 'app', target_profile: 'desktop.host-os.native', typecheck_cmd: 'true' };
  writeFileSync(join(desk, 'ipc-deploy.json'), JSON.stringify({ targets: [target] }));
  server = await startStudioBackendServer(backendRoutes(createServices()), { port: 0 });
});
afterAll(async () => {
  await server.close();
  setRepoRoot(ROOT);
  rmSync(root, { recursive: true });
});

const project_dir = desk;
const inDesk = `project_dir=${encodeURIComponent(desk)}`;
const removed_files = ['.agents/runtime/debug-context.json'];

test.each<[string, object | undefined, number, unknown]>([
  // The board is left alone: this would take seconds, and fail without one.
  [
    'POST /api/apps/control',
    { action: 'clean', project_dir },
    200,
    { ok: true, is_desktop: true, local_debug_clean: { reason: 'dock_clean_action', removed_files } },
  ],
  [
    `GET /api/apps/debug-context?${inDesk}&target_id=x`,
    undefined,
    500,
    { ok: false, error: `Target 'x' not found in ${desk}.` },
  ],
  ['POST /api/apps/run-report', { output_path: '/etc/report.md' }, 400, { ok: false }],
  [`GET /api/apps/desktop-inspector/screenshot?${inDesk}`, undefined, 409, { ok: false }],
  ['POST /api/apps/desktop-inspector/screenshot', { project_dir }, 200, { ok: false }],
  ['POST /api/apps/desktop-inspector/other', {}, 404, 'Not Found'],
  ['POST /api/host/start/now', {}, 404, 'Not Found'],
  ['POST /api/host/task', { project_dir, kind: 'other' }, 200, { ok: true, kind: 'typecheck' }],
  ['POST /api/host/clear-logs', { project_dir }, 200, { cleaned: { reason: 'host_panel_clear' } }],
  ['POST /api/setup/test-lang', { lang: 'basic' }, 200, { ok: false }],
])('%s with %j answers %d', async (route, body, status, answer) => {
  const [method, path] = route.split(' ');
  const response = await fetch(server.url + path, { method, body: body && JSON.stringify(body) });
  expect(response.status).toBe(status);
  const text = await response.text();
  if (typeof answer === 'string') expect(text).toBe(answer);
  else expect(JSON.parse(text)).toMatchObject(Object(answer));
});
