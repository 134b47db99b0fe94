/*
 * Starts a real backend for a temporary project and returns helpers that call its API and read the
 * runtime files of a target. The project's folder goes into every request made through `get` and
 * `post`, and the backend is ended when the calling test finishes.
 */
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { addressOf, type BackendProgram, freePort } from '../commandLine/backendProgram.fixture';
import { projectTree, type Tree } from '../paths/projectTree.fixture';

export const HERE = { project_type: 'desktop-app', target_profile: 'desktop.host-os.native', lang: 'c' };

/** A project with these targets, and a serving backend that is asked about it. */
export async function serveTargets(
  program: BackendProgram,
  targets: object[],
  files: Tree = {},
  environment: Record<string, string> = {},
) {
  // The space and the non-ASCII letters in the folder's name put paths and quoting to the test.
  // `files` comes last, so it may replace the manifest.
  const folder = projectTree({ 'ipc-deploy.json': JSON.stringify({ targets }), ...files }, 'My Project 工具');
  const backend = program.start(
    ['--serve', '--parent-watchdog', '--port', String(await freePort())],
    environment,
  );
  // Registered before the address is awaited, so a backend that never comes to serve is ended too.
  onTestFinished(() => endBackend(backend));
  const address = await addressOf(backend);
  const headers = {
    'Content-Type': 'application/json',
    'X-Kest-Local-Token': environment.KEST_BACKEND_CLIENT_TOKEN ?? '',
    'X-Kest-Shutdown-Token': environment.KEST_SHUTDOWN_TOKEN ?? '',
  };
  const get = async (route: string, query: Record<string, string> = {}) => {
    const search = new URLSearchParams({ project_dir: folder, ...query });
    return (await fetch(`${address}api/${route}?${search}`, { headers })).json();
  };
  const post = async (route: string, values: object = {}) => {
    const body = JSON.stringify({ project_dir: folder, ...values });
    return (await fetch(`${address}api/${route}`, { method: 'POST', headers, body })).json();
  };
  const runtimePath = (name: string, id = 'app') => join(folder, '.agents/runtime/targets', id, name);
  const runtimeText = (name: string, id?: string) => readFileSync(runtimePath(name, id), 'utf8');
  return { backend, address, folder, get, post, runtimePath, runtimeText };
}

async function endBackend(backend: ChildProcess): Promise<void> {
  // `kill` answers false when the process has already gone; waiting for its `exit` then would
  // never finish.
  if (backend.kill()) await once(backend, 'exit');
}
