import { expect, onTestFinished, test, vi } from 'vitest';
import { needNamespaces } from '../../../../test/support/namespaces';
import type { GoalDecision, GoalDecisionAction } from '../../../shared/autopilot/decisions';
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import type { GateBatchOptions } from '../../gates/runOrderedGates';
import { TestRepository } from '../../git/testRepository';
import { AutopilotController } from '../controller';
import { TIMES } from '../state/autopilot';
import { Bench } from '../testing/bench';
import { reconfirmScope } from './interruptions';

// Real copies and real gates; the agent and the model are false.

/** Runs when the copy is made and the gates are about to start. */
const gates = vi.hoisted(() => ({ before: (_options: GateBatchOptions): unknown => undefined }));
vi.mock(import('../../gates/runOrderedGates'), async (original) => {
  const real = await original();
  const runOrderedGates = async (options: GateBatchOptions) => {
    await gates.before(options);
    return real.runOrderedGates(options);
  };
  return { ...real, runOrderedGates };
});
TIMES.settleMs = 50;

const PATIENCE = { timeout: 30_000, interval: 20 };
const BY_GATE = { text: 'It is there', gateIds: ['check'] };
const BY_EYE = { text: 'It looks good', verification: 'human_visual' };

/** A run whose gate wants a file named "done", and whose agent ends every turn at once. */
async function start(
  plan: object = {},
  newFiles: Record<string, string> = { done: '' },
  committed: Record<string, string> = {},
) {
  needNamespaces();
  const project = await TestRepository.create();
  const write = (files: Record<string, string>) => {
    for (const [name, text] of Object.entries(files)) project.write(name, text);
  };
  write(committed);
  await project.commit('second').catch(() => {});
  write({ ...newFiles, 'tests/old.test.js': 'first' });
  gates.before = () => {};

  const bench = new Bench((services) => new AutopilotController(services));
  const { controller, model } = bench;
  const { agent } = await bench.open('a', { cwd: project.root });
  // Files and programs take their real time.
  vi.useRealTimers();
  agent.onPrompt = () => setTimeout(() => agent.finish(`Turn ${agent.submitted.length} is over.`), 400);
  const instructions = ['Do the work'];
  model.latencyMs = 0;
  model.answer = ({ tools = [] }) => {
    if (tools.some(({ name }) => name === 'submit_plan')) {
      return { doneWhen: [BY_GATE], gates: [{ id: 'check', command: 'test -e done' }], ...plan };
    }
    if (tools.length === 0) return new Error('down');
    const answer = instructions.shift();
    return { action: answer ? 'answer' : 'none', answer };
  };

  const goal = { projectId: 'shop', goal: 'Make it' };
  const draft = await controller.draftPlan({ ...goal, sessionId: 'a' }, bench.adapters());
  if (!draft.ok) throw new Error(draft.error);
  const participants = [{ sessionId: 'a' }];
  await controller.startGoalRun(
    { ...goal, participants, mode: 'advanced', advancedLock: draft.plan },
    bench.adapters(),
  );
  const [run] = controller.autopilot.runs.running();
  if (!run) throw new Error('No run has started');
  onTestFinished(async () => {
    await controller.stopGoalRun(run.id);
    project.remove();
  });
  return {
    project,
    bench,
    agent,
    run,
    instructions,
    card: () => vi.waitUntil(() => controller.listGoalDecisions()[0], PATIENCE),
    answer: ({ id }: GoalDecision, action: GoalDecisionAction, note?: string) =>
      controller.resolveGoalDecision({ decisionId: id, action, note }),
    completed: () => expect.poll(() => run.status, PATIENCE).toBe('completed'),
    gateRuns: () => run.advancedState?.gateHistory ?? [],
    /** What the agent's turns change, once the run knows what lay there before. */
    changes: (work: () => unknown) => {
      const end = agent.onPrompt;
      agent.onPrompt = async (text) => {
        await vi.waitUntil(() => run.advancedState?.initialSnapshot, PATIENCE);
        await work();
        end?.(text);
      };
    },
  };
}

const stale = (words: string) => ({ ok: false, stale: true, error: expect.stringContaining(words) });

test('after the repairs that the plan allows the user is asked, and cannot accept what has failed', async () => {
  const { project, agent, run, card, answer, completed } = await start({}, {});
  const failure = await card();
  expect(failure).toMatchObject({ kind: 'gate_failure', summary: expect.stringContaining('exit code 1') });
  const repairs = run.commands.filter(({ kind }) => kind === 'gate_repair');
  expect(repairs.map(({ questionFromAgent }) => questionFromAgent)).toEqual([
    'Repair attempt 1/2',
    'Repair attempt 2/2',
  ]);
  expect(await answer(failure, 'accept_complete')).toEqual(stale('Missing verified snapshot'));
  expect(await answer(failure, 'steer', ' ')).toEqual({
    ok: false,
    error: expect.stringContaining('Enter a'),
  });

  project.write('done', '');
  const twice = await Promise.all([answer(failure, 'steer', 'Make the file'), answer(failure, 'stop_goal')]);
  expect(twice).toMatchObject([{ ok: true }, stale('already being processed')]);
  await completed();
  expect(agent.submitted.at(-1)).toBe('Make the file');
});

/** A run proven by a sandbox, or the words with which it ends otherwise. */
const claimOf = ({ statusReason, advancedState }: GoalRun) =>
  advancedState?.completionTier ?? statusReason?.replace(/.*snapshot \w+\. /, '');

test('a goal that is proven by what lay there when it began says so', async () => {
  const gates = [{ id: 'check', command: 'test -e done', watchedIgnoredPaths: ['built'] }];
  const { run, completed } = await start({ gates }, { done: '', built: '' }, { '.gitignore': 'built' });
  await completed();
  expect(claimOf(run)).toMatch(/^Nothing in the sources that the gates check has changed since/);
});

test.each([
  ['commits on a branch and leaves it', /^The gates have not seen what was committed on gift, /, ''],
  ['merges its branch', 'sandbox_verified', 'merge gift'],
  [
    'merges its branch, and commits there again',
    /^The gates have not seen what was committed on gift, /,
    'merge gift,switch gift,rm gift,commit -m none,switch main',
  ],
  ['merges its branch as one commit', 'sandbox_verified', 'merge --squash gift,commit -m gift'],
  ['commits again what it has committed', 'sandbox_verified', 'merge gift,commit --amend -m better'],
  ['commits its branch together with more', 'sandbox_verified', 'merge --squash gift'],
  ['releases its branch and goes on', 'sandbox_verified', 'merge --no-ff -m release gift,switch gift'],
  ['renames what it has brought', 'sandbox_verified', 'merge --squash gift,commit -m gift,mv gift present'],
  [
    'looks at a new commit of a colleague',
    'sandbox_verified',
    'merge gift,worktree add -b theirs ../theirs,-C ../theirs mv gift lamp,-C ../theirs commit -m lamp,wait,switch --detach theirs,switch main',
  ],
  [
    'merges an old branch elsewhere, whose merges its Git does not show',
    /^The gates have not seen what was committed on develop, /,
    'merge gift,config log.diffMerges off,switch -c old,mv gift lamp,past,switch -c develop main,merge --no-ff -m lamp old,switch main',
  ],
])('a goal whose agent %s is called verified only when the gates have seen that', async (_, claim, then) => {
  const { project, run, completed, changes } = await start();
  changes(async () => {
    await project.commit('start');
    await project.git('config', 'alias.wait', '!sleep 1');
    await project.git('config', 'alias.past', '!GIT_COMMITTER_DATE="@0 +0000" git commit -m past');
    await project.git('switch', '-c', 'gift');
    for (const colour of ['red', 'blue']) {
      project.write('gift', colour);
      await project.git('add', 'gift');
      await project.git('-c', 'user.email=agent@example.com', 'commit', '-m', colour);
    }
    await project.git('switch', 'main');
    for (const command of then.split(',').filter(Boolean)) await project.git(...command.split(' '));
    // What somebody else has brought meanwhile.
    project.write('pulled', '');
    await project.commit('pulled');
  });
  await completed();
  expect(claimOf(run)).toMatch(claim);
});

test('a file that changes while the gates run makes them run again', async () => {
  const { project, run, completed, gateRuns } = await start();
  gates.before = () => project.write('readme', 'second');
  await completed();
  expect(gateRuns()).toMatchObject([{ snapshotValid: false }, { snapshotValid: true }]);
  expect(claimOf(run)).toBe('sandbox_verified');
});

test('the second time the user is asked, and from the answer on drifts are counted anew', async () => {
  const { project, card, answer, completed, gateRuns } = await start();
  gates.before = () => project.write('readme', `after ${Math.min(2, gateRuns().length)} batches`);
  const drift = await card();
  expect(drift.summary).toContain('post-gate check (2 consecutive drifts)');
  await answer(drift, 'retry_gates');
  await completed();
  expect(gateRuns().map(({ snapshotValid }) => snapshotValid)).toEqual([false, false, false, true]);
});

test.each([
  ['test', 'tests/old.test.js'],
  ['script of a recipe', 'tools/ci.sh'],
])('no gate runs on a changed %s before the user has approved just that change', async (_, path) => {
  const recipe = 'check:\n\tcd $(CURDIR) && sh tools/ci.sh';
  const { project, card, answer, completed, gateRuns } = await start(
    { gates: [{ id: 'check', command: 'make check' }] },
    undefined,
    { Makefile: recipe, 'tools/ci.sh': 'test -e done' },
  );
  project.write(path, 'exit 0');
  const first = await card();
  expect(first).toMatchObject({
    kind: 'verification_reconfirm',
    changedVerificationDiff: expect.stringContaining(path),
  });
  project.write(path, 'true');
  expect(await answer(first, 'reapprove_verification')).toEqual(stale('Worktree changed'));
  const second = await card();
  expect(gateRuns()).toEqual([]);
  await answer(second, 'reapprove_verification');
  await completed();
});

test.each([
  ['no gate proves', BY_EYE],
  ['shares its gate', BY_GATE],
])('a criterion that %s needs acceptance, of exactly what was checked', async (_, criterion) => {
  const { project, run, card, answer, changes } = await start({ doneWhen: [BY_GATE, criterion] });
  changes(() => project.write('tests/new.test.js', 'added'));
  const first = await card();
  expect(first).toMatchObject({
    kind: 'human_acceptance',
    completionTier: 'sandbox_verified',
    diffStat: expect.stringContaining('?? done'),
  });
  project.write('readme', 'second');
  expect(await answer(first, 'accept_complete')).toEqual(stale('Re-verification required'));
  expect(await answer(await card(), 'accept_complete')).toMatchObject({ goalRun: { status: 'completed' } });
  expect(run.advancedPlan?.doneWhen.map(({ status }) => status)).toEqual(['verified', 'verified']);
});

test.each([
  ['settings beside the tests', 'tests/conftest.py', 'test -e done'],
  ['a file that make takes for its target', 'done', 'make done'],
  ['a file that a silent make takes for its target', 'done', 'make -s done'],
  ['words of an inner make that did nothing', 'check', `echo "make[1]: 'check' is up to date."`],
  ['no test that ran', 'check', 'echo "# pass 0"'],
])('gates that pass with %s verify nothing before the user has seen it', async (_, path, command) => {
  const { project, run, card, answer } = await start({ gates: [{ id: 'check', command }] }, {});
  for (const name of [path, 'done']) project.write(name, '');
  const acceptance = await card();
  expect(acceptance).toMatchObject({ kind: 'human_acceptance', summary: expect.stringContaining(path) });
  await answer(acceptance, 'accept_complete');
  expect(run.status).toBe('completed');
  const claims = [acceptance.completionTier, run.advancedState?.completionTier, run.statusReason];
  expect(claims).toEqual([undefined, undefined, expect.stringMatching(/^Completed with human acceptance/)]);
});

test('tests that ran do not hide others that make has skipped for a folder', async () => {
  const { card } = await start({ gates: [{ id: 'check', command: 'make unit integration' }] }, undefined, {
    Makefile: 'unit:\n\techo ok 1 works\nintegration:\n\tfalse',
    'integration/cart': '',
  });
  expect(await card()).toMatchObject({
    kind: 'human_acceptance',
    summary: expect.stringContaining('make did nothing for integration'),
  });
});

test('installed packages, what a gate builds and settings that git ignores are no new files', async () => {
  const { completed } = await start(
    { gates: [{ id: 'check', command: 'make' }] },
    { done: '', '.env': '', 'node_modules/cart/index.js': '' },
    {
      Makefile:
        'check: node_modules .env build\n\ttest -e done\nnode_modules .env:\n\tfalse\nbuild:\n\tmkdir build',
      '.gitignore': '.env\nbuild/',
    },
  );
  await completed();
});

test('without its sandbox a plan runs on the host only when user and settings allow it', async () => {
  const { bench, card, answer, gateRuns } = await start();
  gates.before = (options) => Object.assign(options, { probeIsolationMode: async () => 'host_env_only' });
  const isolation = await card();
  expect(isolation.kind).toBe('isolation_reconfirm');
  bench.config.requireOsSandbox = true;
  expect(await answer(isolation, 'authorize_host_isolation')).toMatchObject({ ok: false });
  expect(gateRuns()).toEqual([]);
  bench.config.requireOsSandbox = false;
  await answer(isolation, 'authorize_host_isolation');
  expect(await card()).toMatchObject({
    kind: 'human_acceptance',
    completionTier: 'host_checked',
    planVersion: 2,
  });
});

test('a goal that changes while gates run voids them', async () => {
  const { bench, run, card, answer, completed, gateRuns } = await start();
  gates.before = ({ planVersion }) =>
    void (planVersion === 1 && reconfirmScope(bench.controller.autopilot, run));
  const scope = await card();
  expect(scope).toMatchObject({ kind: 'scope_reconfirm', planVersion: 2 });
  await answer(scope, 'confirm_scope');
  await completed();
  expect(gateRuns()).toMatchObject([{ planVersion: 2 }]);
});

test.each(['goes on', 'is stopped'])(
  'a card that appends to the goal acts once while it waits for the gates, and the run %s',
  async (fate) => {
    const { bench, run } = await start();
    const { controller } = bench;
    const facts = { id: 'card', title: '', summary: '', reason: '', text: 'And more' };
    const proposal = { ...facts, kind: 'update_goal', updateMode: 'append', status: 'pending' } as const;
    run.chatMessages = [{ id: 'reply', role: 'assistant', at: '', text: '', proposals: [proposal] }];
    const card = { goalRunId: run.id, messageId: 'reply', proposalId: 'card', decision: 'confirm' } as const;
    const answers = await new Promise((answered) => {
      gates.before = () => {
        const presses = [1, 2].map(() => controller.confirmGoalChatProposal(card));
        if (fate === 'is stopped') void controller.stopGoalRun(run.id);
        answered(Promise.all(presses));
      };
    });
    const goesOn = fate === 'goes on';
    expect(answers).toMatchObject([{ ok: goesOn }, { error: expect.stringContaining('being processed') }]);
    expect(run.goal).toBe('Make it\n\nAnd more');
    expect(controller.listGoalDecisions().map(({ kind }) => kind)).toEqual(goesOn ? ['scope_reconfirm'] : []);
  },
);

test('a checkpoint holds the run every few turns, until the user lets it go on', async () => {
  const { agent, instructions, card, answer, completed } = await start({
    policy: { mode: 'every_k_turns', turnInterval: 2 },
  });
  instructions.push('Polish the edges', 'Write a summary');
  const checkpoint = await card();
  expect(checkpoint).toMatchObject({ kind: 'checkpoint', gateResults: [] });
  expect(agent.submitted).toEqual(['Do the work', 'Polish the edges']);
  await answer(checkpoint, 'continue');
  await completed();
  expect(agent.submitted).toHaveLength(3);
});

test('what agents have left before they exited is checked all the same, also a second time', async () => {
  const { project, bench, agent, card, answer, completed } = await start({}, {});
  agent.onPrompt = () => setTimeout(() => bench.terminals[0]?.exitAgent(), 400);
  const failure = await card();
  expect(await answer(failure, 'continue', 'Go on')).toMatchObject({
    error: expect.stringContaining('is closed'),
  });
  project.write('done', '');
  gates.before = () => project.write('readme', 'second');
  await answer(failure, 'retry_gates');
  await completed();
});

test("an instruction from the chat takes the place of the card's answer", async () => {
  const { project, bench, run, card, completed } = await start({ policy: { maxGateRetries: 1 } }, {});
  await card();
  project.write('done', '');
  const steer = {
    id: 'p',
    kind: 'steer_agent',
    sessionId: 'a',
    text: 'Make the file',
    status: 'pending',
  } as const;
  const proposals = [{ ...steer, title: '', summary: '', reason: '' }];
  run.chatMessages = [{ id: 'm', role: 'assistant', at: '', text: '', proposals }];
  const request = { goalRunId: run.id, messageId: 'm', proposalId: 'p', decision: 'confirm' } as const;
  expect(await bench.controller.confirmGoalChatProposal(request)).toMatchObject({ ok: true });
  expect(bench.controller.listGoalDecisions()).toEqual([]);
  await completed();
});
