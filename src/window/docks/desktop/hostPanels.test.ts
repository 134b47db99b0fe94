import { expect, test } from 'vitest';
import { projectsAtom } from '../../state/projects/projects';
import { project, testWindow } from '../../state/testWindow';
import { dockProjectAtom } from '../cells';
import { HostPanels } from './hostPanels';

const RUNNING = { ok: true, running: true, pid: 7, command: 'npm run dev' };

function open(backend: Record<string, unknown>) {
  const { window, called } = testWindow({ persona: 'kest-desktop', backend });
  const panelsOf = (id: string) => {
    window.store.set(projectsAtom, [project(id)]);
    return new HostPanels(window, window.store.get(dockProjectAtom));
  };
  return { store: window.store, called, panelsOf };
}

test('only a command that the user has typed is sent, and answers no longer replace it', async () => {
  const { store, called, panelsOf } = open({ '/api/host/state': RUNNING, '/api/host/restart': RUNNING });
  const panels = panelsOf('a');
  await panels.state.now();
  expect(store.get(panels.knownAtom).customRunCmd).toBe('npm run dev');
  await panels.startOrRestart();
  panels.editCommand(' ');
  await panels.startOrRestart();
  panels.editCommand(' make run ');
  await panels.startOrRestart();
  await panels.runProcessAction('stop');

  const scope = { project_dir: '/work/a' };
  expect(called('POST /api/host/restart')).toEqual([[scope], [scope], [{ ...scope, command: 'make run' }]]);
  expect(called('POST /api/host/stop')).toEqual([[scope]]);
  expect(store.get(panels.knownAtom).customRunCmd).toBe(' make run ');
});

test('an answer that comes after a change of project stays with its own', async () => {
  const { store, panelsOf } = open({
    '/api/host/task': { ok: false, error: 'broken' },
    '/api/host/state': RUNNING,
    '/api/host/logs': { ok: true, debug_context: { error: 'broken' }, has_captured_error: true },
  });
  const checked = panelsOf('a').runCheck('test');
  const other = panelsOf('b');
  await checked;
  expect(store.get(other.activityAtom).actionError).toBe('');
  expect(store.get(other.knownAtom)).toMatchObject({ runnerState: null, hasCapturedError: false });
  expect(store.get(panelsOf('a').knownAtom)).toMatchObject({ runnerState: RUNNING, hasCapturedError: true });
});

test('a backend that does not answer is said, frees the buttons and clears nothing', async () => {
  const { store, panelsOf } = open({});
  const panels = panelsOf('a');
  await Promise.all([panels.runProcessAction('start'), panels.runCheck('build'), panels.diagnose()]);
  await panels.clearLogs();
  expect(store.get(panels.activityAtom)).toMatchObject({
    processActions: 0,
    check: null,
    isDiagnosing: false,
    actionError: 'No answer',
    statusMessage: '✗ No answer',
  });
});
