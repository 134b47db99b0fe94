/*
 * Tests the planner service from the drafting of a plan to its locking, along with the coercion of
 * model answers and the diagnosis of failed gates. `desk` builds a fresh repository, a scripted
 * model and a planner for a test, and its `draft` and `lock` use the same team and goal, so a lock
 * fits its draft unless the test changes something. The scripted answer stays set on the model
 * until another replaces it, which the revision test relies on.
 */
import { symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import type { GateIsolationMode } from '../../shared/autopilot/gates';
import type { AdvancedPlan, PlanDraftResult } from '../../shared/autopilot/plans';
import { type ModelAnswer, type ScriptedCall, ScriptedModel } from '../autopilot/testing/scriptedModel';
import { TestRepository } from '../git/testRepository';
import { diagnoseGateFailure } from './diagnosis';
import type { PlanLiveCheck } from './drafts';
import { coercePlanFromLlm } from './plan/coercion';
import { AutopilotPlannerService } from './plannerService';

const GOAL = 'Add a cart';
const UNIT = { id: 'unit', label: 'Unit', executable: 'npm', argv: ['test'] };
const PLAN = { summary: 'A cart', gates: [UNIT], doneWhen: [{ text: 'It adds', gateIds: ['unit'] }] };
const SUBMIT: ScriptedCall = ['submit_plan', PLAN];

/**
 * `mode` stands in for the probe of the host, so the result does not depend on the machine that
 * runs the tests.
 */
async function desk(mode: GateIsolationMode = 'linux_bwrap') {
  const repository = await TestRepository.create();
  onTestFinished(() => repository.remove());
  const model = Object.assign(new ScriptedModel(), { latencyMs: 0 });
  const config = { allowAutoDeny: false, requireOsSandbox: false, tier: 'medium', maxAnswers: 3 };
  // The methods are bound because the planner calls them on this object and not on the scripted
  // model.
  const models = {
    complete: model.complete.bind(model),
    runToolLoop: model.runToolLoop.bind(model),
    getConfig: () => config,
  };
  const planner = new AutopilotPlannerService(models, async () => mode);
  const team = { sessionId: 'a', generation: '1', worktreeRoot: repository.root };
  const draft = (answer: ModelAnswer = [SUBMIT]) => {
    model.answer = () => answer;
    return planner.draftAdvancedPlan(
      { projectId: 'shop', goal: GOAL, sessionId: 'a' },
      { ...team, title: 'A', agentType: 'claude' },
    );
  };
  // `live` is spread last, so a test can change one fact about the present state and leave the
  // others matching the draft.
  const lock = (plan: AdvancedPlan, live: Partial<PlanLiveCheck> = {}) =>
    planner.drafts.consumeLockedDraft(plan, {
      ...team,
      projectId: 'shop',
      goal: GOAL,
      requireOsSandbox: false,
      ...live,
    });
  return { repository, model, models, config, planner, draft, lock };
}

/**
 * Throws the refusal text, so a test that expected a plan fails with the reason for its absence.
 */
function planOf(result: PlanDraftResult): AdvancedPlan {
  if (!result.ok) throw new Error(result.error);
  return result.plan;
}

const refusal = (words: string) => ({ ok: false, error: expect.stringContaining(words) });

describe("the model's tools", () => {
  // `constructor` is a name that ordinary objects inherit, so a bare lookup in a table of tools
  // would find something under it. A ref that starts with `--` would be read by git as an option.
  test.each<[ScriptedCall, string]>([
    [['list_dir'], 'away readme src/'],
    [['list_dir', { path: 'away' }], 'Path escapes delivery worktree.'],
    [['read_file', { path: 'src/../src/cart.js' }], 'one Two Carts'],
    [['read_file', { path: 'away/secret' }], 'Path escapes delivery worktree.'],
    [['read_file', { path: '../secret' }], 'Invalid or unsafe relative path: ../secret'],
    [['read_file', { path: '.' }], 'Not a regular file: .'],
    [['search_files', { query: 'cart' }], 'src/cart.js:2: Two Carts'],
    [['search_files', { query: 'cart', caseSensitive: true }], '(no matches)'],
    [['git_inspect', { operation: 'status' }], '## main ?? away ?? dist/ ?? src/'],
    [['git_inspect', { operation: 'show_commit', ref: '--output=x' }], 'Invalid git ref: --output=x'],
    [['constructor'], 'Unknown tool: constructor'],
  ])('%j answers %s', async (call, content) => {
    const { repository, model, draft } = await desk();
    repository.write('src/cart.js', 'one\r\n  Two   Carts\n');
    // The search for `cart` must pass over this file with its NUL byte, over `dist/` and over the
    // link `src/secret`, though all three contain the word. That leaves the one hit in
    // `src/cart.js`, and with case respected none, as that line says `Carts`.
    repository.write('src/cart.bin', 'cart\0');
    repository.write('dist/cart.js', 'cart');
    writeFileSync(join(repository.folder, 'secret'), 'cart');
    symlinkSync(repository.folder, join(repository.root, 'away'));
    symlinkSync(join(repository.folder, 'secret'), join(repository.root, 'src/secret'));
    await draft([call, SUBMIT]);
    // The tested call is scripted first, so its result is the first one. `SUBMIT` then ends the
    // draft.
    expect(model.toolResults[0]?.content).toBe(content);
  });
});

// Git and an executable with shell characters are dropped. The third gate has no id and becomes
// `gate-3` after its place in the answer, so the fourth, which claims the same id, is dropped too.
test("a model's plan keeps only gates that can run, and only bindings that prove something", () => {
  const answer = {
    gates: [
      { executable: '/usr/bin/GIT', argv: ['log'] },
      { executable: 'make; reboot' },
      { command: 'npm run "unit tests" && x', cwdRel: '../out', timeoutMs: 1 },
      { ...UNIT, id: 'gate-3' },
      { ...UNIT, required: false },
    ],
    doneWhen: [{ text: 'a', gateIds: ['gate-3', 'gate-3'] }, { text: 'b', gateIds: ['unit'] }, { text: ' ' }],
    policy: { mode: 'every_k_turns', turnInterval: 2.5, maxGateRetries: 9 },
  };
  const { gates, doneWhen, policy } = coercePlanFromLlm(answer, GOAL, []);
  // The command is split into arguments with the quotes respected, and `&&` stays a plain
  // argument. The timeout of 1 is raised to 5000.
  expect(gates).toMatchObject([
    { id: 'gate-3', argv: ['run', 'unit tests', '&&', 'x'], timeoutMs: 5000 },
    { id: 'unit' },
  ]);
  expect(gates[0]).not.toHaveProperty('cwdRel');
  // `unit` is not a required gate, so the criterion bound to it falls back to `human_review` and
  // loses its binding. The repeated `gate-3` is kept once, and the blank criterion is gone.
  expect(doneWhen).toEqual([
    { id: 'dw-1', text: 'a', verification: 'deterministic', gateIds: ['gate-3'], status: 'pending' },
    { id: 'dw-2', text: 'b', verification: 'human_review', status: 'pending' },
  ]);
  // 2.5 turns are rounded to 3, and 9 retries are cut to 5.
  expect(policy).toEqual({ mode: 'every_k_turns', turnInterval: 3, maxGateRetries: 5 });
});

test('without a model the manifests give the plan, and without those there is none', async () => {
  const { repository, draft } = await desk();
  // With no manifest there is no gate either. The error joins the failed invariant with the fault
  // of the model, hence the `down` at its end.
  expect(await draft(new Error('down'))).toMatchObject({
    error: expect.stringMatching(/at least one deterministic verification gate.* no plan: down$/),
  });
  const scripts = { lint: 'next lint', test: 'x', typecheck: 'x', build: 'next build --debug' };
  repository.write('package.json', JSON.stringify({ scripts }));
  repository.write('Makefile', 'check:\n');
  const drafted = await draft(new Error('down'));
  expect(drafted).toMatchObject({ modelFault: 'The model has given no plan: down' });
  const plan = planOf(drafted);
  // The gates follow the order of the scan and not that of `scripts`. The first two are required,
  // and only the script with `next build` gets the network. The `check` target of the Makefile
  // adds nothing, because the package already gave gates.
  expect(plan.gates.map(({ id, required, allowNetwork }) => [id, required, allowNetwork])).toEqual([
    ['gate-typecheck', true, false],
    ['gate-test', true, false],
    ['gate-lint', false, false],
    ['gate-build', false, true],
  ]);
  expect(plan.doneWhen).toMatchObject([{ text: GOAL, verification: 'human_review' }]);
  // The path is an array because a plain string would be split at the dot.
  expect(plan.verificationLogicHashes).toHaveProperty(['package.json']);
});

test('a newer draft cancels the one that is still under way', async () => {
  const { draft, planner } = await desk();
  // Each call registers itself before its first await, so the second finds the first and aborts
  // it.
  expect(await Promise.all([draft(), draft()])).toMatchObject([refusal('cancelled'), { ok: true }]);
  // False shows that both calls have cleaned up and none is left in flight.
  expect(planner.cancelDraft('shop')).toBe(false);
});

test('an edit raises the revision, and changes the hash only when it changes what is checked', async () => {
  const { draft, planner, lock } = await desk();
  const first = planOf(await draft());
  const second = planOf(await planner.editAdvancedPlan({ ...first, summary: 'Other words' }));
  expect(second).toMatchObject({ draftRevision: 2, planHash: first.planHash });
  // The hashes are equal, yet the earlier revision can no longer be locked.
  expect(lock(first)).toMatchObject(refusal('hash mismatch'));
  // Each edit starts from `second`. The two refused ones store nothing, so the last is still made
  // on the current revision.
  const edit = (change: object) =>
    planner.editAdvancedPlan({ ...second, gates: second.gates.map((gate) => ({ ...gate, ...change })) });
  expect(await edit({ required: false })).toMatchObject(refusal('must be marked required'));
  expect(await edit({ cwdRel: '../x' })).toMatchObject(refusal('unsafe cwdRel'));
  expect(planOf(await edit({ allowNetwork: true })).planHash).not.toBe(first.planHash);
});

test('a draft is locked once, and only for the goal and the team that it was made for', async () => {
  const { draft, lock } = await desk('host_env_only');
  const drafted = planOf(await draft());
  expect(lock(drafted)).toMatchObject(refusal('explicit risk acknowledgment'));
  // The acknowledgment is not part of the plan hash, so it can be added to the drafted plan
  // without a new revision.
  const plan = { ...drafted, hostIsolationAcknowledged: true };
  const changes: [Partial<PlanLiveCheck>, string][] = [
    [{ goal: 'Remove the cart' }, 'hash mismatch'],
    [{ projectId: 'other' }, 'different project'],
    [{ sessionId: 'b' }, 'different terminal'],
    [{ generation: '2' }, 'terminal restarted after'],
    [{ peerGenerations: { b: '1' } }, 'team changed'],
    [{ worktreeRoot: '/other' }, 'worktree changed'],
    [{ requireOsSandbox: true }, 'host execution is blocked'],
  ];
  // A refused lock must leave the draft in place, or the successful one below would find nothing.
  for (const [live, words] of changes) expect(lock(plan, live)).toMatchObject(refusal(words));
  expect(lock(plan)).toMatchObject({ ok: true, plan: { hostIsolationAcknowledged: true } });
  expect(lock(plan)).toMatchObject(refusal('not found or expired'));
});

test('a draft is gone after an hour', async () => {
  const { draft, lock } = await desk();
  const plan = planOf(await draft());
  // One millisecond past the hour. Without fake timers this mocks only the date, and
  // `useRealTimers` puts the real one back.
  vi.setSystemTime(Date.now() + 3_600_001);
  onTestFinished(() => void vi.useRealTimers());
  expect(lock(plan)).toMatchObject(refusal('not found or expired'));
});

test('a revision does not bring back a draft that was locked meanwhile', async () => {
  const { draft, planner, lock } = await desk();
  const first = planOf(await draft([['read_file', { path: 'readme' }], SUBMIT]));
  const second = planOf(await planner.reviseAdvancedPlan({ ...first, instruction: 'Stricter' }));
  // The model repeats its script for the revision, so `readme` is read twice, but the merged list
  // names it once.
  expect(second).toMatchObject({ draftRevision: 2, inspectedTools: ['read_file: readme'] });
  // Not awaited on purpose: the revision has started from `second` when the lock takes the draft
  // away. It must then be refused and must not store its result.
  const revising = planner.reviseAdvancedPlan({ ...second, instruction: 'Looser' });
  expect(lock(second).ok).toBe(true);
  expect(await revising).toMatchObject(refusal('expired or was not found'));
  expect(planner.drafts.get(second.planId)).toBeUndefined();
});

test("a diagnosis is made from the end of a gate's output, and is never a shell command", async () => {
  const { model, models } = await desk();
  const failed = { gateLabel: 'Unit', exitCode: 1, outputExcerpt: `${'ok\n'.repeat(2000)}expected 3` };
  // The dot matches no line break, so this also shows that the output was put on one line.
  expect((await diagnoseGateFailure(models, GOAL, failed)).repairPrompt).toMatch(
    /^Deterministic .* ok expected 3$/,
  );
  expect(model.requests[0]?.userText).toMatch(/expected 3$/);
  model.answer = () => ({ repairPrompt: '!rm -r\nsrc' });
  // The leading `!` is removed and the line break becomes a space.
  expect((await diagnoseGateFailure(models, GOAL, failed)).repairPrompt).toBe('rm -r src');
});
