/*
 * Checks that the audit log tells the outcome of terminal requests. Stub terminals with fixed
 * answers are registered on a test workbench, a page sends requests through it, and the log's
 * entries are compared in the order they were made.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { TestWorkbench } from '../../app/workbench.fixture';
import { OperationAuditLog } from '../../guide/auditLog';
import { terminalRequests } from './terminals';

let workbench: TestWorkbench;
beforeEach(() => {
  workbench = new TestWorkbench();
});
afterEach(() => workbench.dispose());

it('records how an operation ended, not that it was asked for', async () => {
  const audit = new OperationAuditLog();
  const terminals = {
    // Success depends on the id alone, so one stub covers both the created and the refused
    // terminal.
    createSession: ({ id }: { id: string }) =>
      id === 'good'
        ? { ok: true as const, pid: 1, reused: false }
        : { ok: false as const, error: 'No such folder' },
    // A false answer means the decision was not typed, which has to show up as an error entry.
    respondToPermission: () => false,
    programOf: async () => null,
    killSession: () => true,
    launchAgentCommand: async () => true,
    syncSessionTitles: () => {},
  };
  workbench.requests.add(terminalRequests({ ...workbench, terminals, audit }));
  const page = await workbench.open('kest-desktop');
  await page.request('createPty', { id: 'good', agentType: 'pi', title: 'Build', cwd: '/work/app' });
  await page.request('createPty', { id: 'bad', agentType: 'pi', title: 'Build' });
  await page.request('respondPermission', { sessionId: 'good', decision: 'approve' });
  await page.request('killPty', 'good');

  const told = audit.query().entries.map(({ action, status, detail }) => [action, status, detail]);
  // The folder is cut to its last part, "/work/app" to "app". Closing is logged as "info" because
  // its entry is written before the kill.
  expect(told).toEqual([
    ['terminal.create', 'ok', 'Build · cwd=app'],
    ['terminal.create', 'error', 'No such folder'],
    ['permission.approve', 'error', undefined],
    ['terminal.close', 'info', undefined],
  ]);
});
