import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { backendState } from '../context';
import { projectTree } from '../paths/projectTree.fixture';
import { createSetupProjectFacade } from './createSetupProjectFacade';

const folder = realpathSync(mkdtempSync(join(tmpdir(), 'facade-')));
const { ROOT } = backendState;
const facade = createSetupProjectFacade();
afterAll(() => {
  facade.ROOT = ROOT;
  rmSync(folder, { recursive: true });
});

test('a script works in the places that it names, with the board that it knows', async () => {
  facade.ROOT = folder;
  facade.DEFAULT_PROJECTS_DIR = join(folder, 'mine');
  expect(facade.STUDIO_STATE_FILE).toBe(join(folder, 'artifacts/studio-state.json'));
  await facade.add_studio_project({ name: 'A', lang: 'c', target_profile: facade.DESKTOP_PROFILE_ID });
  expect(existsSync(join(folder, 'mine/a/src/main.c'))).toBe(true);

  const own = facade._get_connected_board_summary;
  facade._get_connected_board_summary = () => ({ ...own(), connected: true, model: 'Mine' });
  expect(await facade.get_live_connection_payload()).toMatchObject({ connected_board: { model: 'Mine' } });
  facade._get_connected_board_summary = own;
  expect(backendState.getConnectedBoardSummaryOverride).toBeUndefined();
});

test('a script reads refusals as plain texts', async () => {
  expect(await facade.rename_studio_project({})).toEqual({
    ok: false,
    error: 'Enter a project name.',
    _kestMessages: [{ path: ['error'], key: 'ui.14ae31664801', values: {} }],
  });
});

test('a script sees what it runs, lends its own way to end it, and ends what it has started itself', async () => {
  const host = join(folder, 'host');
  mkdirSync(host);
  await facade.host_runner_start(host, { command: 'sleep 60' });
  expect([...facade._HOST_RUNNER_ENTRIES.keys()]).toEqual([host]);
  await facade.host_runner_stop(host);

  const ended: string[] = [];
  facade.register_host_runner_stop_hook(async (project) => ended.push(project));
  await facade.desktop_inspector_stop(host);
  expect(ended).toEqual([host]);

  const child = spawn('sleep', ['60']);
  facade._terminate_task_process_tree(child, { signal: 'SIGTERM' });
  expect(await once(child, 'exit')).toEqual([null, 'SIGTERM']);
  facade._terminate_task_process_tree(null);
});

test('a script adds to the record of a failure and clears it with plain values', async () => {
  const added = await facade.read_or_collect_debug_context(folder, { extra_terminal_tail: 'E: no disk' });
  expect(added).toMatchObject({ context: { terminal_tail: 'E: no disk' } });
  expect(await facade.clean_debug_runtime(folder, 'mended')).toMatchObject({
    reason: 'mended',
    removed_files: ['.agents/runtime/debug-context.json'],
  });
});

test('a script looks into a program that it has started itself, and lets go of it', async () => {
  const attached = await facade.desktop_inspector_attach_existing(folder, 1);
  expect(attached).toMatchObject({ status: 'starting', pid: null, command: 'attached to 127.0.0.1:1' });
  expect(attached).toMatchObject({ project_dir: folder, target_id: null, log_rel_path: '' });
  expect(await facade.desktop_inspector_screenshot(folder)).toMatchObject({ png: null });
  expect(await facade.desktop_inspector_stop(folder)).toMatchObject({ status: 'stopped', error: '' });
  await facade.desktop_inspector_clear_stopped_session(folder);
  expect(await facade.desktop_inspector_host_view(folder)).toBeNull();
});

test('a script renders the preview of a folder, and serves one that it names', async () => {
  const site = projectTree({ 'dist/index.html': '<p>Built</p>', 'logo.txt': 'logo' });
  expect(await facade.render_gui_preview_html(site)).toMatchObject({
    status: 200,
    page: expect.stringContaining('Built'),
  });
  const token = facade._register_gui_preview_root(site);
  expect(facade._register_gui_preview_root(site)).toBe(token);
  expect(String((await facade.serve_gui_preview_asset(token, 'logo.txt')).body)).toBe('logo');
});

test('a script serves the routes; the end of the backend is its own business', async () => {
  process.env.KEST_SHUTDOWN_TOKEN = 'end';
  const { server, url } = await facade.startStudioBackendServer(0);
  const ended = new Promise<void>((resolve) => {
    facade.registerBackendShutdownHandler(() => server.close(() => resolve()));
  });
  await fetch(`${url}/api/shutdown`, {
    method: 'POST',
    headers: { 'X-Kest-Shutdown-Token': 'end', Connection: 'close' },
  });
  delete process.env.KEST_SHUTDOWN_TOKEN;
  await ended;
});
