/*
 * Checks what one window learns of the other persona's terminals, with a real store and test
 * windows. The list is first read directly while the other window is closed, then taken from the
 * notice sent after it has opened.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { WorkspaceSession } from '../../../shared/workspace';
import { TestWorkbench } from '../workbench.fixture';
import { CompanionSessions, type LiveSession } from './companionSessions';

let workbench: TestWorkbench;
beforeEach(() => {
  workbench = new TestWorkbench();
});
afterEach(() => workbench.dispose());

const saved = (id: string): WorkspaceSession => ({
  id,
  title: id,
  agentType: 'pi',
  cwd: '/saved',
  createdAt: 1,
});

it('tells each window once of the other’s terminals: those that run and, while it is open, the saved ones', async () => {
  // 'b' is both running and saved, with different folders, to show which record wins; 'own'
  // belongs to the receiving window and must not appear.
  const { store, windows } = workbench;
  const live: LiveSession[] = [
    { id: 'b', cwd: '/now', persona: 'kest-desktop', lastStatus: 'running' },
    { id: 'own', cwd: '/own', persona: 'kest-arm' },
  ];
  const companions = new CompanionSessions(windows, store, () => live);
  await store.save(
    {
      version: 1,
      layoutMode: 'tabs',
      activeSessionId: null,
      visiblePaneIds: [],
      soundEnabled: true,
      desktopNotifyEnabled: true,
      sessions: ['a', 'b', 'closed'].map(saved),
    },
    'kest-desktop',
  );
  store.acknowledgeSessionClosed('closed');

  const arm = await workbench.open('kest-arm');
  const running = { id: 'b', cwd: '/now', lastStatus: 'running' };
  expect(companions.collectCompanionSessionsFor('kest-arm')).toEqual([running]);

  await workbench.open('kest-desktop');
  for (let change = 0; change < 3; change += 1) companions.notifyCompanionWorktreeSessions();
  // The notice was queued as a microtask before this await, so it has run once the test goes on.
  await Promise.resolve();
  // 'b' keeps the place of its saved entry but takes the live folder and status. 'a' has no status
  // yet and counts as 'starting'.
  const sessions = [{ id: 'a', cwd: '/saved', lastStatus: 'starting' }, running];
  expect(arm.sent).toEqual([{ name: 'onCompanionWorktreeSessions', args: [{ sessions }] }]);
});
