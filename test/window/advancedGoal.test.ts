import type { ChildProcess } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { TestRepository } from '../../src/core/git/testRepository';
import type { GoalRun } from '../../src/shared/autopilot/goalRuns';
import type { CodingAreaRequests } from '../../src/shared/contract/requests';
import { Application, PATIENCE } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { callTool, ModelServer } from '../standins/modelServer';
import { needNamespaces } from '../support/namespaces';

// Goals with a plan in the real application: a stand-in agent, real gates in the real sandbox, a scripted model.
// The tests follow each other in one project.

const BUG = 'write sum.js module.exports = (a, b) => a - b;';
const REPAIR = 'write sum.js module.exports = (a, b) => a + b;';
const NPM_TEST = { executable: 'npm', argv: ['test'] };
const ENDLESS =
  'process.on("SIGTERM", () => {}); process.title = "gate-without-end"; setInterval(() => {}, 1000)';

let application: Application;
let core: ChildProcess;
let server: ModelServer;
let page: Page;
let project: TestRepository;

beforeAll(async () => {
  project = await TestRepository.create();
  project.write('package.json', JSON.stringify({ scripts: { test: 'node sum.test.js' } }));
  project.write(
    'sum.test.js',
    "require('node:assert').equal(require('./sum')(1, 2), 3, 'the sum is wrong');",
  );
  project.write('.gitignore', 'node_modules\n.agents\n');
  await project.commit('A test');
  project.write('node_modules/dependency/index.js', '');

  application = new Application();
  installAgentTools(join(application.userData, 'tools', 'bin'));
  server = await ModelServer.start();
  server.serveAllTiers(application.userData);
  mkdirSync(join(application.userData, 'backend'), { recursive: true });
  const write = (file: string, content: object) =>
    writeFileSync(join(application.userData, file), JSON.stringify(content));
  write('backend/studio-state.json', {
    projects: [{ id: 'sums', name: 'sums', path: project.root, project_type: 'arm-embedded-app' }],
  });
  const session = {
    id: 'a',
    title: 'A',
    agentType: 'claude',
    autoStartAgent: true,
    cwd: project.root,
    projectId: 'sums',
  };
  write('coding-area-workspace.json', {
    lastActivePersona: 'kest-arm',
    workspaceByPersona: {
      'kest-arm': { version: 1, activeSessionId: 'a', visiblePaneIds: ['a'], sessions: [session] },
    },
  });
  core = await application.launch();
  page = await application.page('kest-arm');
});
afterAll(async () => {
  await application?.dispose();
  await server?.close();
  project?.remove();
});

beforeEach(needNamespaces);

function ask<Name extends keyof CodingAreaRequests>(
  name: Name,
  ...args: Parameters<CodingAreaRequests[Name]>
) {
  return page.evaluate<Awaited<ReturnType<CodingAreaRequests[Name]>>>(
    `codingArea.${name}(...${JSON.stringify(args)})`,
  );
}

/** The model plans with this gate, and gives the agent the one instruction. */
function scriptGoal(gate: object, instruction: string, afterWork = async () => {}): void {
  const instructions = [instruction];
  server.script = async ({ system, tools }) => {
    if (tools.includes('submit_plan')) {
      const doneWhen = [{ text: 'It adds', verification: 'deterministic', gateIds: ['unit'] }];
      return callTool('submit_plan', {
        summary: 'Sums',
        doneWhen,
        gates: [{ id: 'unit', label: 'Unit', ...gate }],
      });
    }
    if (system.startsWith('You diagnose'))
      return JSON.stringify({ repairPrompt: REPAIR, humanSummary: 'It subtracts.' });
    if (tools.includes('get_goal_state')) return 'The notes are written.';
    if (!tools.includes('finish_turn_decision')) return 'The sum is done.';
    const answer = instructions.shift();
    if (!answer) await afterWork();
    return callTool('finish_turn_decision', {
      action: answer ? 'answer' : 'none',
      answer,
      reason: 'By the script',
    });
  };
}

/** Drafts a plan, locks it and starts. */
async function startGoal(...script: Parameters<typeof scriptGoal>): Promise<GoalRun> {
  scriptGoal(...script);
  await expect.poll(() => ask('getAgentDashboard'), PATIENCE).toHaveProperty('0.replyTarget.sessionId');
  const goal = { projectId: 'sums', goal: 'Add two numbers' };
  const draft = await ask('draftAutopilotPlan', { ...goal, sessionId: 'a' });
  if (!draft.ok) throw new Error(draft.error);
  const { planId, draftRevision, planHash } = draft.plan;
  const started = await ask('startAutopilotGoal', {
    ...goal,
    participants: [{ sessionId: 'a' }],
    mode: 'advanced',
    advancedLock: { planId, draftRevision, planHash },
  });
  if (!started.ok) throw new Error(started.error);
  return started.goalRun;
}

const newestRun = async () => (await ask('listAutopilotGoals'))[0];
const copies = () => readdirSync(application.home).filter((name) => name.startsWith('kest-gate-'));
const endlessGates = () => application.commands().filter((command) => command.includes('gate-without-end'));

async function startEndlessGate(instruction: string): Promise<GoalRun> {
  const run = await startGoal({ executable: 'node', argv: ['-e', ENDLESS] }, instruction);
  await vi.waitUntil(
    () => endlessGates().some((command) => command.startsWith('gate-without-end')),
    PATIENCE,
  );
  expect(copies()).toHaveLength(1);
  return run;
}

test('a goal is drafted, locked, verified and talked about on its screens', async () => {
  scriptGoal({ executable: 'node', argv: ['-e', 'require("./notes")'] }, 'write notes.js // Sums');
  await expect.poll(() => ask('getAgentDashboard'), PATIENCE).toHaveProperty('0.replyTarget.sessionId');
  await page.getByTestId('autopilot-goals-btn').click();
  const dialog = page.getByTestId('autopilot-dialog');
  await dialog.getByText('Advanced', { exact: true }).click();
  await dialog.locator('form textarea').fill('Write the notes');
  await dialog.locator('button[type=submit]').click();
  await dialog.getByTestId('autopilot-lock-start-btn').waitFor();
  await dialog.getByTestId('autopilot-lock-start-btn').click();
  await expect.poll(newestRun, PATIENCE).toMatchObject({ status: 'completed', reportGenerating: false });

  await dialog.getByRole('tab', { name: 'Goal Reports' }).click();
  await dialog.getByTestId('autopilot-report-canvas').getByText('VERIFIED').first().waitFor();
  await dialog.getByTestId('autopilot-goal-chat-input').fill('What was done?');
  await page.keyboard.press('Enter');
  await dialog.getByText('The notes are written.').waitFor();
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
});

test('a bug fails its gate in the sandbox, the agent is told to mend it, and the run ends verified', async () => {
  await startGoal(NPM_TEST, BUG, async () => project.write('difference.test.js', ''));
  await expect.poll(newestRun, PATIENCE).toMatchObject({ status: 'completed', reportGenerating: false });
  const run = await newestRun();
  expect(run?.statusReason).toMatch(/^Verified \(sandbox_verified\): all 1 required/);
  expect(run?.commands.map(({ kind }) => kind)).toEqual(['kickoff', 'gate_run', 'gate_repair', 'gate_run']);
  expect(run?.advancedState?.gateHistory).toMatchObject([
    { passed: false, outputExcerpt: expect.stringContaining('the sum is wrong') },
    { passed: true, snapshotValid: true },
  ]);
  expect(run?.advancedPlan?.doneWhen).toMatchObject([{ status: 'verified' }]);
  expect(readFileSync(join(project.root, 'sum.js'), 'utf8')).toContain('a + b');
  expect(copies()).toEqual([]);
});

test('a test that passes only by settings which the agent has added is for the user to judge', async () => {
  project.write('sum.js', 'module.exports = (a, b) => a * b;');
  await startGoal(NPM_TEST, 'write .npmrc script-shell=true');
  const { id } = await vi.waitUntil(async () => (await ask('listAutopilotGoalDecisions'))[0], PATIENCE);
  await page.getByTestId('autopilot-goals-btn').click();
  const card = page.getByTestId(`autopilot-goal-decision-${id}`).first();
  await card.getByText('new files may have changed what they check: .npmrc').waitFor();
  expect(await card.textContent()).not.toContain('VERIFIED');
  await card.getByTestId('goal-decision-stop-btn').click();
  await expect.poll(newestRun, PATIENCE).toMatchObject({ status: 'stopped' });
  await page.keyboard.press('Escape');
  rmSync(join(project.root, '.npmrc'));
  project.write('sum.js', 'module.exports = (a, b) => a + b;');
});

test('with dependencies that could change, the user accepts; the card shows what was committed', async () => {
  // Beyond what is frozen on any file system, and it takes no room.
  truncateSync(join(project.root, 'node_modules/dependency/index.js'), 3 * 2 ** 30);
  await startGoal(NPM_TEST, 'write notes.md Sums are done.', () => project.commit('Sums').catch(() => {}));
  const card = await vi.waitUntil(async () => (await ask('listAutopilotGoalDecisions'))[0], PATIENCE);
  expect(card).toMatchObject({ kind: 'human_acceptance', completionTier: 'host_checked' });
  expect(await project.git('status', '--short')).toBe('');
  expect(card.diffStat).toContain('notes.md');
  const answer = await ask('resolveAutopilotGoalDecision', {
    decisionId: card.id,
    action: 'accept_complete',
  });
  expect(answer).toMatchObject({ ok: true });
  expect((await newestRun())?.statusReason).toMatch(/^Completed \(HOST-CHECKED .* human acceptance/);
});

test('stopping a run ends its gate and removes the copy', async () => {
  const { id } = await startEndlessGate('look around');
  expect(await ask('stopAutopilotGoal', id)).toMatchObject({ goalRun: { status: 'stopped' } });
  expect([...endlessGates(), ...copies()]).toEqual([]);
  expect(await ask('listAutopilotGoalDecisions')).toEqual([]);
});

test('so does quitting', async () => {
  await startEndlessGate('count the files');
  core.kill('SIGTERM');
  await application.ended();
  expect(copies()).toEqual([]);
});
