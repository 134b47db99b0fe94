/*
 * Runs the session store against real files in a temporary folder that each test gets anew. Small
 * builders make sessions and workspaces, a save sends them as a window would, and the checks read
 * them back through the store. Where a restart matters, a second store on the same folder reads
 * what the first one wrote. The steps within a test build on each other, so their order counts.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { WorkspaceSession, WorkspaceState } from '../../shared/workspace';
import { SessionStore } from './sessionStore';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'store-'));
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

/**
 * Each call starts with nothing in memory and the same folder, so what it knows came from disk.
 */
const newStore = () => new SessionStore({ userDataDir: folder });
const workspaceFile = () => join(folder, 'coding-area-workspace.json');

const session = (id: string, more: Partial<WorkspaceSession> = {}): WorkspaceSession => ({
  id,
  title: id,
  agentType: 'shell',
  cwd: '/',
  createdAt: 1,
  ...more,
});

/**
 * The first id becomes the active session and all ids are visible; fields given in the second
 * argument win because they are spread last.
 */
const workspace = (ids: string[], more: Partial<WorkspaceState> = {}): WorkspaceState => ({
  version: 1,
  layoutMode: 'split-3',
  activeSessionId: ids[0] ?? null,
  visiblePaneIds: ids,
  soundEnabled: true,
  desktopNotifyEnabled: true,
  sessions: ids.map((id) => session(id)),
  ...more,
});

const ids = (sessions: WorkspaceSession[] | undefined) => sessions?.map(({ id }) => id);

describe('saved workspaces', () => {
  test('survive a restart, cleaned of what must not be stored', async () => {
    const store = newStore();
    // The helper sends true for the sound, so the false read back can only come from this setting.
    store.updateSettingByPath(['notifications', 'sound_enabled'], false);
    const [a] = workspace(['a']).sessions;
    // One character more than is kept: of 150,001 the leading dash has to go, not the end.
    const sent = { ...a, initialPrompt: 'do it', scrollback: `-${'x'.repeat(150_000)}` } as WorkspaceSession;
    expect(await store.save(workspace(['a'], { sessions: [sent] }), 'kest-arm')).toBe(true);

    const state = newStore().load('kest-arm');
    expect(state?.soundEnabled).toBe(false);
    expect(state?.sessions).toEqual([
      session('a', { autopilotEnabled: false, scrollback: 'x'.repeat(150_000) }),
    ]);
  });

  test('of one window are split between the personas at the first save', async () => {
    writeFileSync(
      workspaceFile(),
      JSON.stringify({ workspace: workspace(['a', 'b', 'c'], { visiblePaneIds: ['a', 'b'] }) }),
    );
    const store = newStore();
    expect(ids(store.load('kest-desktop')?.sessions)).toEqual(['a', 'b', 'c']);

    await store.save(workspace(['a']), 'kest-arm');
    // Session a was active and visible but now belongs to the other persona, so b takes over and a
    // leaves the panes.
    expect(store.load('kest-desktop')).toMatchObject({ activeSessionId: 'b', visiblePaneIds: ['b'] });
    expect(ids(store.load()?.sessions)).toEqual(['a', 'b', 'c']);
    expect(ids(store.drainNotifiableCompanionSessions('kest-desktop'))).toEqual(['b', 'c']);

    // The desktop window does not know of b yet: it stays.
    await store.save(workspace(['c'], { activeSessionId: null }), 'kest-desktop');
    // None was sent as active, so the first arrival, b, is chosen; it is appended after c, which
    // was sent.
    expect(store.load('kest-desktop')).toMatchObject({ activeSessionId: 'b' });
    expect(ids(store.load('kest-desktop')?.sessions)).toEqual(['c', 'b']);
    // Once it has saved b, leaving b out means that b is gone.
    await store.save(workspace(['c', 'b']), 'kest-desktop');
    await store.save(workspace(['c']), 'kest-desktop');
    expect(ids(store.load('kest-desktop')?.sessions)).toEqual(['c']);
  });

  test('give sessions to the other persona and forget discarded ones everywhere', async () => {
    const store = newStore();
    await store.save(workspace(['d1', 'y']), 'kest-desktop');
    await store.save(workspace(['a', 'x']), 'kest-arm');
    store.setSessionAutopilotGoal('y', 'old goal');

    // Session x is handed over and y, which belongs to the other persona, is discarded, both in
    // one save.
    await store.save(workspace(['a']), 'kest-arm', {
      discardedSessionIds: ['y'],
      keepsCopy: true,
      migratedCompanionSessions: [session('x')],
    });
    // The copy is made before the save changes anything, so y is still in it.
    const kept = readdirSync(folder).find((name) => name.includes('.json.discarded-')) ?? '';
    expect(readFileSync(join(folder, kept), 'utf8')).toContain('"y"');
    expect(ids(store.getScopedSessions('kest-desktop'))).toEqual(['d1', 'x']);
    expect(store.findSessionPersona('x')).toBe('kest-desktop');
    expect(store.isSessionRecentlyClosed('y')).toBe(true);
    // Both the goal in memory and the one stored with y must be gone, as the answer combines them.
    expect(store.getAllSessionAutopilotGoals()).toEqual({});
    expect(ids(store.drainNotifiableCompanionSessions('kest-desktop'))).toEqual(['x']);
    expect(store.drainNotifiableCompanionSessions('kest-desktop')).toEqual([]);
  });
});

describe('Autopilot goals and switches', () => {
  test('the first save brings the goal along, then only its own request changes it', async () => {
    const store = newStore();
    await store.save(workspace(['a'], { autopilotGlobalGoal: '  first ' }), 'kest-arm');
    await store.save(workspace(['a'], { autopilotGlobalGoal: 'second' }), 'kest-arm');
    expect(store.load('kest-arm')?.autopilotGlobalGoal).toBe('first');

    // Length is checked before trimming: 4,000 letters and a blank make 4,001 characters and are
    // refused.
    expect(store.setGlobalAutopilotGoal(`${'g'.repeat(4000)} `)).toBe(false);
    expect(store.setGlobalAutopilotGoal(' third ')).toBe(true);
    expect(store.load('kest-arm')?.autopilotGlobalGoal).toBe('third');
  });

  test('what was set for a session wins over what its window sends', async () => {
    const store = newStore();
    await store.save(workspace(['a']), 'kest-arm');
    store.setSessionAutopilotEnabled('a', true);
    store.setSessionAutopilotGoal('a', ' tests ');
    await store.save(workspace(['a'], { sessions: [session('a', { autopilotGoal: 'other' })] }), 'kest-arm');

    // The new store has no choices in memory, so these values must have reached the file with the
    // last save.
    const again = newStore();
    expect(again.load('kest-arm')?.sessions).toMatchObject([
      { autopilotEnabled: true, autopilotGoal: 'tests' },
    ]);
    expect(again.getAllSessionAutopilotGoals()).toEqual({ a: 'tests' });
  });
});
