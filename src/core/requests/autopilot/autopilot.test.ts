/*
 * Tests the Autopilot request handlers through a workbench page, with a real controller, goal
 * store and audit log behind them. The first test follows goals from refusal to stop and then
 * compares the whole audit trail. The second checks that switches and goals change the terminals
 * and the other window together, and that refused requests change neither.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installAgentTools } from '../../../../test/standins/agentTools';
import { TestWorkbench } from '../../app/workbench.fixture';
import { AutopilotController } from '../../autopilot/controller';
import { OperationAuditLog } from '../../guide/auditLog';
import { withoutChat } from '../../terminals/testing/scriptedAutopilot';
import { TestTerminals } from '../../terminals/testing/testTerminals';
import { autopilotRequests } from './autopilot';
import { autopilotSwitchRequests } from './autopilotSwitches';

async function setUp() {
  const workbench = new TestWorkbench();
  const terminals = new TestTerminals({
    createAutopilot: (services) => withoutChat(() => new AutopilotController(services)),
  });
  // Cleanup is registered before anything else is started, so it also runs when a later step of
  // the setup or the test fails. Terminals close before the workbench is disposed of.
  onTestFinished(async () => {
    await terminals.close();
    await workbench.dispose();
  });
  const { manager } = terminals;
  const audit = new OperationAuditLog();
  const log = { recent: () => [], clear: () => {} };
  workbench.requests.add(autopilotRequests({ ...workbench, goals: manager.goals, log, audit }));
  workbench.requests.add(autopilotSwitchRequests({ ...workbench, terminals: manager }));
  installAgentTools(join(terminals.userData, 'tools', 'bin'));
  terminals.create('a', { agentType: 'agy', autoStartAgent: true });
  return { workbench, manager, audit, page: await workbench.open('kest-desktop') };
}

test('no goal starts without a model, and what changes a run is audited as it has ended', async () => {
  const { workbench, manager, audit, page } = await setUp();
  const start = (goal: string) =>
    page.request('startAutopilotGoal', { goal, projectId: 'shop', participants: [{ sessionId: 'a' }] });
  // No model is available yet, so this start is refused at the model check and no goal may exist
  // afterwards.
  await start('Add a cart');
  expect(manager.goals.listAutopilotGoals()).toEqual([]);
  // From here on the model check succeeds, so later refusals come from the goals themselves.
  vi.spyOn(workbench.models, 'validateAutopilotModel').mockResolvedValue({
    ok: true,
    tier: 'medium',
    provider: 'openai',
    model: 'any',
  });
  // An empty goal passes the model check and is refused only by the goals, which gives the second
  // audit entry.
  await start('');
  await start('Add a cart');
  const goalRunId = manager.goals.listAutopilotGoals()[0]?.id;
  // The run exists but has no proposal x, so the failed cancel is audited as an error.
  await page.request('confirmAutopilotGoalChatProposal', { goalRunId, proposalId: 'x', decision: 'cancel' });
  await page.request('stopAutopilotGoal', goalRunId);
  // Stopping an unknown run is no error: it is audited as info, under the id that was sent.
  await page.request('stopAutopilotGoal', 'gone');

  const { entries } = audit.query({ persona: 'kest-desktop' });
  // Entries are expected in the order of the requests. The first has no target, because a refusal
  // by the model check records none. The third shows level 2, the default for a request without a
  // level, and one agent. Where the answer carries a run, its tag G1 is the target; otherwise it
  // is the id from the request.
  expect(entries.map(({ action, targetId, status, detail }) => [action, targetId, status, detail])).toEqual([
    [
      'autopilot.start-goal',
      undefined,
      'error',
      expect.stringContaining('requires a working language model'),
    ],
    ['autopilot.start-goal', 'shop', 'error', expect.stringContaining('describe the project goal')],
    ['autopilot.start-goal', 'G1', 'ok', 'level=2 agents=1'],
    ['autopilot.goal-chat.cancel', goalRunId, 'error', 'Proposed action not found.'],
    ['autopilot.stop-goal', 'G1', 'ok', undefined],
    ['autopilot.stop-goal', 'gone', 'info', undefined],
  ]);
});

test('switches and goals reach the terminal, the store and the other window, or nothing does', async () => {
  const { workbench, manager, page } = await setUp();
  const other = await workbench.open('kest-arm');
  const layout = { layoutMode: 'grid-4', activeSessionId: 'a' } as const;
  const alerts = { soundEnabled: false, desktopNotifyEnabled: false };
  const sessions = [{ id: 'a', title: 'a', agentType: 'agy', cwd: '/work', createdAt: 0 } as const];
  // The store has to know session a before it can keep a switch or a goal for it.
  await workbench.store.save({ ...layout, ...alerts, version: 1, sessions, visiblePaneIds: [] }, 'kest-arm');
  // Three bad requests: a switch sent as text, a goal for no session, and an agent goal of 4001
  // characters next to a valid global goal.
  const refusals = [
    await page.request('setAutopilotEnabled', 'a', 'true'),
    await page.request('setAutopilotGoal', '', 'Test'),
    await page.request('saveAutopilotGoals', { globalGoal: 'Ship', agentGoals: { a: 'x'.repeat(4001) } }),
  ];
  // The global goal is still empty, so the valid half of the third request was not stored either,
  // and the other window heard nothing.
  expect([refusals, await page.request('getGlobalAutopilotGoal'), other.sent]).toEqual([
    [false, false, false],
    '',
    [],
  ]);

  await page.request('setAutopilotEnabled', 'a', false);
  await page.request('saveAutopilotGoals', { globalGoal: ' Ship ', agentGoals: { a: ' Test ' } });
  // The spaces around the goal are gone in the terminals too, not just in the store.
  expect([manager.getAutopilotEnabled('a'), manager.getAutopilotGoal('a')]).toEqual([false, 'Test']);
  // The window that made the change gets no event; only the other one is told, once for each
  // request.
  expect([page.sent, other.sent.map(({ name, args }) => [name, ...args])]).toEqual([
    [],
    [
      ['onAutopilotEnabledUpdated', { sessionId: 'a', enabled: false }],
      ['onAutopilotGoalsUpdated', { globalGoal: 'Ship', agentGoals: { a: 'Test' } }],
    ],
  ]);
});
