/*
 * Tests report generation from the outside: a run goes in, and the report, the text sent to the
 * model and the change event are examined. Only the model call and the listener are mocks, while
 * git runs on real temporary repositories. The shared helper builds a run with one settled and one
 * exited participant, which each test can override. The cases cover the verification of claims,
 * the advice on a clean or changed folder, and the fallback to the rules.
 */
import { expect, test, vi } from 'vitest';
import type { GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';
import { TestRepository } from '../../git/testRepository';
import type { AutopilotServices } from '../../terminals/autopilot/autopilotServices';
import { GoalRegistry } from '../state/registry';
import { generateGoalReport } from './generateGoalReport';

const TIMES = { workingMs: 0, waitingAutopilotMs: 0, waitingUserMs: 0, idleMs: 0, stateSinceAt: 0 };

function participant(title: string, more: Partial<GoalParticipant>): GoalParticipant {
  return {
    sessionId: title,
    title,
    agentType: 'pi',
    cwd: '',
    worktreeRoot: '',
    state: 'settled',
    dispatchCount: 1,
    ...TIMES,
    ...more,
  };
}

/**
 * The reply is a function so that a case can throw from within the model call, not just return bad
 * text. With the default empty cwd no folder is looked at by git.
 */
async function reportOn(reply: () => string, cwd = '', changes: Partial<GoalRun> = {}) {
  const result = (at: string, evidence: string) => ({
    id: at,
    at,
    generation: '',
    outcome: 'completed' as const,
    summary: 'Added the parser',
    evidence,
    verified: true,
  });
  // The run starts on 2030-01-02, between these two results, so only the one with 24 tests belongs
  // to it. The shared contexts are empty, which leaves the participant's own list as the sole
  // source.
  const verifiedResults = [result('2030-01-01', '7 tests passed'), result('2030-01-03', '24 tests passed')];
  const run: GoalRun = {
    id: 'r',
    tag: 'G1',
    projectId: 'p',
    projectName: 'Shop',
    projectKey: 'k',
    goal: 'Parse',
    colorKey: '',
    mode: 'simple',
    level: 2,
    allowAutoDeny: false,
    status: 'stopped',
    startedAt: '2030-01-02',
    commands: [],
    totalDurationMs: 0,
    reviewerCalls: 0,
    reviewerLatencyMs: 0,
    reportGenerating: true,
    participants: [
      participant('Ann', { cwd, verifiedResults, lastSummary: 'Done' }),
      participant('Bo', { state: 'exited' }),
    ],
    ...changes,
  };
  const complete = vi.fn<AutopilotServices['complete']>(async () => ({
    ok: true,
    text: reply(),
    reviewer: 'a/b',
    latencyMs: 1,
  }));
  const changed = vi.fn();
  const getConfig = () => ({ tier: 'medium', allowAutoDeny: false, requireOsSandbox: false, maxAnswers: 3 });
  await generateGoalReport(
    { services: { complete, getConfig }, sharedContexts: new Map(), runs: new GoalRegistry(changed) },
    run,
  );
  // Checked for every case: the flag is cleared and the listener is called exactly once, with the
  // run itself.
  expect([run.reportGenerating, changed.mock.calls]).toEqual([false, [[run]]]);
  return { report: run.report, asked: complete.mock.calls[0]?.[0].userText };
}

test('only what its agent has shown during the run is verified, and an exit is never left out', async () => {
  // The new file is never added to git, so status must list it as untracked, which the last
  // expectation looks for.
  const repository = await TestRepository.create();
  repository.write('parser.ts', '');
  const item = { title: 'Parser', verified: true };
  // Only the first claim can be borne out: its agent name matches despite case and blanks. Bo has
  // no results, the 7 tests were passed before the run began, and the string 'true' is not the
  // boolean.
  const completed = [
    { ...item, agent: ' ann ' },
    { ...item, agent: 'Bo' },
    { ...item, detail: '7 tests passed' },
    { ...item, verified: 'true' },
  ];
  // The reply uses the short key "summary" and a step that says nothing. That step is dropped, and
  // Bo's exit then decides the default advice.
  const reply = JSON.stringify({ summary: 'Fine', completed, nextSteps: [{ action: 'No further action.' }] });
  const { report, asked } = await reportOn(() => reply, repository.root).finally(() => repository.remove());
  expect(report).toMatchObject({
    source: 'model',
    completed: [{ verified: true, evidence: '24 tests passed' }, ...Array(3).fill({ verified: false })],
    blocks: [{ title: 'Bo exited during Goal Run' }],
    nextSteps: [{ action: expect.stringMatching(/^Inspect open blockers/) }],
  });
  expect(asked).toContain(
    'recentResults:\n    [completed, verified] Added the parser (evidence: 24 tests passed)\n',
  );
  expect(asked).toContain('git status --porcelain:\n?? parser.ts');
});

test('who has nothing left to commit is not told to commit', async () => {
  const repository = await TestRepository.create();
  const { root } = repository;
  // Ann alone replaces the default pair, since Bo's exit would lead to the advice about blockers.
  const changes: Partial<GoalRun> = {
    status: 'completed',
    participants: [participant('Ann', { cwd: root })],
  };
  const advice = async () =>
    (await reportOn(() => '{"summary":"Fine"}', root, changes)).report?.nextSteps[0]?.action;
  // The order matters: the first report must be made before the file is written, as both use the
  // same repository.
  const clean = await advice();
  repository.write('parser.ts', '');
  const changed = await advice();
  repository.remove();
  expect([clean, changed]).toEqual([
    expect.stringMatching(/^Review what/),
    'Review git diff and commit the verified changes',
  ]);
});

// A reply that cannot be parsed keeps the model's name as reviewer, while a failed call leaves
// none and is signed 'rule'. Only Ann has a last summary, so Bo shows up as a block and not as a
// completed item.
test.each([
  ['a/b', () => 'no JSON'],
  [
    'rule',
    () => {
      throw new Error('gone');
    },
  ],
])('without a usable reply the rules write it, as %s', async (reviewer, reply) => {
  expect((await reportOn(reply)).report).toMatchObject({
    reviewer,
    source: 'fallback',
    executiveSummary: 'Goal Run stopped manually after 0 recorded Autopilot actions across 2 participant(s).',
    completed: [{ title: 'Ann (pi)', verified: false }],
    blocks: [{ agentTitle: 'Bo' }],
  });
});
