/*
 * Tests saving and loading a workspace, with the workbench's own store and windows but stubbed
 * terminals. The `live` map stands for running terminals and their personas; tests change it to
 * start a terminal or move it between personas. What is loaded is then compared with what was
 * saved, to see where live values win, where stored text survives and which sessions go to the
 * other persona.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { MENU_READY } from '../../../shared/contract/members';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { WorkspaceSession, WorkspaceState } from '../../../shared/workspace';
import { TestWorkbench } from '../../app/workbench.fixture';
import { workspaceRequests } from './workspace';

let workbench: TestWorkbench;
/** The terminals that run, by session id. */
let live: Map<string, WorkbenchPersona>;

beforeEach(() => {
  workbench = new TestWorkbench();
  live = new Map();
  // Makes a getter that gives the fixed value for a running terminal and undefined for any other,
  // so the code under test has to fall back to saved values.
  const known =
    <T>(value: T) =>
    (id: string) =>
      live.has(id) ? value : undefined;
  const terminals = {
    // Scrollback differs from the other getters: a terminal that does not run gives an empty text,
    // not undefined.
    getScrollback: (id: string) => known('live text')(id) ?? '',
    getSessionStatus: known('running' as const),
    getAutopilotEnabled: known(true),
    getAutopilotGoal: known('live goal'),
    getWorktreeSessionSnapshots: () =>
      [...live].map(([id, persona]) => ({ id, persona, cwd: '/', lastStatus: 'running' as const })),
    // Writes to the same map the snapshots read, so a handover is visible to later requests and to
    // the assertions.
    setSessionPersona: (id: string, persona: WorkbenchPersona) => void live.set(id, persona),
  };
  workbench.requests.add(
    workspaceRequests({ ...workbench, terminals, notifyCompanionWorktreeSessions: () => {} }),
  );
});
afterEach(() => workbench.dispose());

const session = (id: string): WorkspaceSession => ({
  id,
  title: id,
  agentType: 'shell',
  cwd: '/',
  createdAt: 1,
});
const workspace = (...ids: string[]): WorkspaceState => ({
  version: 1,
  layoutMode: 'tabs',
  activeSessionId: null,
  visiblePaneIds: [],
  soundEnabled: true,
  desktopNotifyEnabled: true,
  sessions: ids.map(session),
});

it('gives back what was saved, with what the live terminals know better', async () => {
  const arm = await workbench.open('kest-arm');
  expect(await arm.request('loadWorkspace')).toBeNull();
  live.set('a', 'kest-arm').set('b', 'kest-arm');
  expect(await arm.request('saveWorkspace', workspace('a', 'b', 'c'))).toBe(true);
  // "b" changes persona after the save, so it is still stored for "kest-arm" but must be missing
  // from what is loaded. "c" never ran and comes back without live values.
  live.set('b', 'kest-desktop');
  expect(await arm.request('loadWorkspace')).toMatchObject({
    sessions: [
      { id: 'a', scrollback: 'live text', autopilotGoal: 'live goal', lastStatus: 'running' },
      { id: 'c', scrollback: '' },
    ],
  });
});

it('keeps the stored text of a terminal that does not run, unless the window sends another', async () => {
  const arm = await workbench.open('kest-arm');
  // Saves session "a" with the given text and returns what a load then gives. "a" is not in
  // `live`, so no terminal output hides the stored text.
  const textAfter = async (scrollback?: string) => {
    await arm.request('saveWorkspace', { ...workspace(), sessions: [{ ...session('a'), scrollback }] });
    return ((await arm.request('loadWorkspace')) as WorkspaceState).sessions[0]?.scrollback;
  };
  // The calls run in order and build on each other. Leaving the text out keeps "old", while an
  // explicit empty text replaces "new", so undefined and "" must not be treated alike.
  expect([await textAfter('old'), await textAfter(), await textAfter('new'), await textAfter('')]).toEqual([
    'old',
    'old',
    'new',
    '',
  ]);
});

it('hands sessions to the other persona: to its window when that is open, and to its terminal output', async () => {
  const arm = await workbench.open('kest-arm');
  const desktop = await workbench.open('kest-desktop');
  live.set('moved', 'kest-arm');
  // The moved session is passed in the options alone, next to a workspace that does not contain
  // it.
  await arm.request('saveWorkspace', workspace('a'), { migratedCompanionSessions: [session('moved')] });
  // The terminal changes persona as part of the save, but the open window has been sent nothing
  // yet, as it has not reported ready.
  expect([live.get('moved'), desktop.sent]).toEqual(['kest-desktop', []]);
  // Releases what was queued for the window.
  desktop.tell(MENU_READY);
  expect(desktop.sent).toMatchObject([
    { name: 'onCompanionSessionsMigrated', args: [{ persona: 'kest-desktop', sessions: [{ id: 'moved' }] }] },
  ]);
});

it('takes nothing that is no workspace', async () => {
  const arm = await workbench.open('kest-arm');
  expect(await arm.request('saveWorkspace', { version: 1 })).toBe(false);
  expect(await arm.request('saveWorkspace', null)).toBe(false);
  // One unusable entry does not spoil the save: null is filtered out and "a" is kept.
  expect(await arm.request('saveWorkspace', { ...workspace('a'), sessions: [null, session('a')] })).toBe(
    true,
  );
});
