/*
 * Exercises the composer's actions and atoms together against a test window whose requests stay
 * open until the test answers them. Each test gets a fresh desk from composer(), acts on the form,
 * and then looks at the form, the chosen agents or the recorded calls. The held requests make it
 * possible to close the dialog, submit again or bring in a follow-up while an answer is still due.
 */
import { expect, test } from 'vitest';
import type { WorktreeOverviewEntry } from '../../../shared/git/worktrees';
import { sessionsAtom } from '../../state/cells';
import {
  activeProjectIdAtom,
  goalProjectIdAtom,
  projectsAtom,
  restoredWithoutProjectsAtom,
} from '../../state/projects/projects';
import { project, session } from '../../state/testWindow';
import { worktreeOverviewsAtom } from '../../worktrees/worktreeWatch';
import { COMPLETED, PLAN, participant, RUNNING } from '../gallery/samples';
import { isAutopilotOpenAtom, localErrorAtom, openAutopilot, selectedReportIdAtom } from '../state/dialog';
import { heldRequest, testAutopilot } from '../testAutopilot';
import {
  discardDraft,
  editPlan,
  handleStartFollowUpGoal,
  reviseWithAi,
  submitForm,
  switchMode,
} from './actions';
import { changeForm, chosenAgentsAtom, formAtom, type GoalForm } from './form';

/**
 * Mode and plan go together here, since submitForm starts an advanced goal only when a plan is
 * present.
 */
const ADVANCED = { goalMode: 'advanced', draftPlan: PLAN } as const;
const REVISED = { ...PLAN, draftRevision: 2 };

/**
 * Opens the dialog first and fills in the typed values afterwards, because an opening sets the
 * ticks, level and colour anew and would overwrite them.
 */
function composer(typed: Partial<GoalForm> = {}) {
  // The same held request serves all four calls, so one answer function is enough for whichever
  // action a test runs.
  const { request, answer } = heldRequest();
  const desk = testAutopilot({
    startAutopilotGoal: request,
    draftAutopilotPlan: request,
    reviseAutopilotPlan: request,
    editAutopilotPlan: request,
  });
  const { store } = desk;
  openAutopilot(store);
  // The blanks around the text show which side is trimmed: the request is, the form is not.
  changeForm(store, { goalText: ' Add a cart ', ...typed });
  const reopen = () => {
    store.set(isAutopilotOpenAtom, false);
    openAutopilot(store);
  };
  // The action runs while the arguments are evaluated, so its request is already out when the
  // value is given. Awaiting it then lets the action finish its changes to the form.
  const answered = (asked: Promise<void>, value: object) => {
    answer(value);
    return asked;
  };
  const chosen = () => store.get(chosenAgentsAtom).map(({ id }) => id);
  return { ...desk, answered, reopen, chosen, form: () => store.get(formAtom) };
}

test('an opening sets project, colour, level and ticks anew, and leaves what was typed and drafted', () => {
  const { store, push, reopen, form, chosen } = composer({ ...ADVANCED, roleHints: { a: 'Tests' } });
  expect(chosen()).toEqual(['a', 'b']);
  // Moves everything that an opening sets away from its defaults, so that the values after
  // reopening can't be leftovers.
  changeForm(store, { level: 3, allowAutoDeny: true, selectedAgents: {} });
  // Takes up shop and agent a. The next opening therefore goes to a project without a run and
  // picks a colour that no run holds.
  push('onAutopilotGoalRunsUpdated', [
    { ...RUNNING, projectId: 'shop', participants: [participant('a', {})] },
  ]);
  reopen();
  expect(form()).toMatchObject({ colorKey: 'teal', level: 2, allowAutoDeny: false });
  expect(store.get(goalProjectIdAtom)).toBe('blog');
  expect(form()).toMatchObject({ ...ADVANCED, goalText: ' Add a cart ', roleHints: { a: 'Tests' } });
  expect(chosen()).toEqual(['c']);
  // The active project wins even though it has a run. Both its agents are ticked, but a is in that
  // run, so only b is chosen.
  store.set(activeProjectIdAtom, 'shop');
  reopen();
  expect(chosen()).toEqual(['b']);
});

test('the agents of a goal that ends beside the open dialog are ticked for the next one', () => {
  const { window, store, push, reopen, chosen } = composer({ selectedAgents: { b: true } });
  const participants = [participant('a', {}), participant('b', {})];
  const run = { ...RUNNING, projectId: 'shop', participants };
  const change = (runs: object[]) => push('onAutopilotGoalRunsUpdated', runs);
  change([run]);
  // The tick of b is still there; it just doesn't count while b is in a goal.
  expect(chosen()).toEqual([]);
  change([]);
  // Agent a is free again as well, but was never ticked.
  expect(chosen()).toEqual(['b']);
  change([run]);
  store.set(activeProjectIdAtom, 'shop');
  reopen();
  // The switch works on the ticks, not on the chosen agents, of whom there are none now; otherwise
  // a and b would lose their ticks here.
  switchMode(window, 'advanced');
  // Joins after the default ticks were set, so it remains unticked and is missing from the last
  // expectation.
  store.set(sessionsAtom, (known) => [...known, session('late', 'shop', { agentType: 'claude' })]);
  expect(chosen()).toEqual([]);
  change([]);
  expect(chosen()).toEqual(['a', 'b']);
});

test('an advanced goal has its agents in one worktree', () => {
  const { window, store, reopen, chosen } = composer();
  const { path } = project('shop');
  // The second worktree lies inside the project's folder, so a look at the path's beginning alone
  // would count its agent to the main one too.
  const worktrees = [path, `${path}/.worktrees/other`].map(
    (place) => ({ path: place, existsOnDisk: true }) as WorktreeOverviewEntry,
  );
  store.set(
    worktreeOverviewsAtom,
    new Map([[path, { ok: true, isGitRepo: true, projectPath: path, worktrees, scannedAtMs: 0 }]]),
  );
  // Agent b works in a subfolder, which still belongs to the main worktree. The agent away stands
  // between the two, so narrowing has to skip it, not just cut the list.
  store.set(sessionsAtom, [
    session('a', 'shop', { agentType: 'claude', cwd: path }),
    session('away', 'shop', { agentType: 'claude', cwd: `${path}/.worktrees/other` }),
    session('b', 'shop', { agentType: 'codex', cwd: `${path}/src` }),
  ]);
  reopen();
  expect(chosen()).toEqual(['a', 'away', 'b']);
  switchMode(window, 'advanced');
  expect(chosen()).toEqual(['a', 'b']);
  // Now the other way to the same result: the mode outlasts the reopening, so the default ticks
  // are narrowed too, without a switch.
  changeForm(store, { selectedAgents: {} });
  reopen();
  expect(chosen()).toEqual(['a', 'b']);
});

test('without the backend, the projects that agents name can be given a goal', () => {
  const { store, reopen, chosen } = composer();
  // With no projects listed, the options come from the project ids that the agents carry.
  store.set(projectsAtom, []);
  store.set(restoredWithoutProjectsAtom, true);
  reopen();
  expect(chosen()).toEqual(['a', 'b']);
});

test('a goal is started once, and its text goes only when it has started', async () => {
  const { window, store, called, answered, form } = composer({ roleHints: { a: ' Tests ', b: ' ' } });
  // Not awaited, as it can't finish before its answer. The submit after it finds the form busy and
  // returns at once.
  const first = submitForm(window);
  await submitForm(window);
  await answered(first, { ok: false, error: 'No model.' });
  const participants = [{ sessionId: 'a', roleHint: 'Tests' }, { sessionId: 'b' }];
  const freedom = { colorKey: 'indigo', level: 2, allowAutoDeny: false };
  // A single entry shows that the second submit sent nothing. The blank hint of b is gone, that of
  // a trimmed.
  expect(called('startAutopilotGoal')).toEqual([
    [{ projectId: 'shop', projectName: 'shop', goal: 'Add a cart', ...freedom, participants }],
  ]);
  expect([store.get(localErrorAtom), form().goalText]).toEqual(['No model.', ' Add a cart ']);

  // The failure has released the form, so the same text can be sent again; passing the check also
  // clears the old error.
  await answered(submitForm(window), { ok: true, goalRun: RUNNING });
  expect([store.get(localErrorAtom), store.get(selectedReportIdAtom)]).toEqual([null, RUNNING.id]);
  expect([form().goalText, form().roleHints]).toEqual(['', {}]);
});

// The first two rows lack more than one thing and so fix the order of the checks: project, then
// goal, then agents. In the last row ticks exist, but c belongs to another project, and neither a
// shell nor an exited session counts.
test.each<[Partial<GoalForm>, string, string?]>([
  [{ goalText: '' }, 'Select a project', 'gone'],
  [{ goalMode: 'advanced', goalText: ' ', selectedAgents: {} }, 'Enter a project goal'],
  [{ selectedAgents: { ended: true, shell: true, c: true } }, 'Select at least one coding agent'],
])('%j is refused with "%s"', async (typed, words, projectId = 'shop') => {
  const { window, store } = composer(typed);
  // Set after composer(), whose opening chooses a project by itself.
  store.set(goalProjectIdAtom, projectId);
  await submitForm(window);
  expect(store.get(localErrorAtom)).toContain(words);
});

test('a plan that arrives while the dialog is closed is on show at the next opening', async () => {
  const { window, store, called, answered, reopen, form } = composer({ goalMode: 'advanced' });
  const drafting = submitForm(window);
  // Closing leaves the work object in the form, so the answer is still accepted.
  store.set(isAutopilotOpenAtom, false);
  await answered(drafting, { ok: true, plan: PLAN, modelFault: 'No credit.' });
  reopen();
  expect(form().modelFault).toBe('No credit.');
  expect(called('draftAutopilotPlan')).toMatchObject([
    [{ sessionId: 'a', peerSessionIds: ['b'], locale: 'en' }],
  ]);
  // The seconds depend on the clock, so only their format with one decimal is checked.
  expect(form().draftNotice).toMatch(/^Plan ready in \d+\.\ds \(2 criteria · 2 gates\)\.$/);
  discardDraft(window, { goalText: 'Another' });
  // Discarding tells the planner too, once and with the id of the dropped plan.
  expect([form().draftPlan, called('cancelAutopilotPlanDraft')]).toEqual([null, [[PLAN.planId]]]);
});

test('an instruction stays until a revision has worked; that, unlike an edit, asks for the consent again', async () => {
  const typed = { ...ADVANCED, reviseText: 'Stricter', hostAcknowledged: true };
  const { window, store, answered, form } = composer(typed);
  await answered(reviseWithAi(window), { ok: false, error: 'Timed out.' });
  // A failure changes nothing that was typed or agreed to, and releases the form.
  expect([store.get(localErrorAtom), form()]).toMatchObject(['Timed out.', { ...typed, work: null }]);
  // The edited plan replaces the old one, while instruction and consent stay as they were.
  await answered(editPlan(window, { gates: [] }), { ok: true, plan: REVISED });
  expect(form()).toMatchObject({ ...typed, draftPlan: REVISED });
  await answered(reviseWithAi(window), { ok: true, plan: REVISED });
  expect(form()).toMatchObject({ reviseText: '', hostAcknowledged: false });
});

test.each([
  ['linux_bwrap', {}],
  ['host_env_only', { hostIsolationAcknowledged: true }],
] as const)('the lock of a plan for %s adds %j', async (effectiveIsolationMode, consent) => {
  // The consent is ticked in both rows, so only the isolation mode decides whether it is sent.
  const draftPlan = { ...REVISED, effectiveIsolationMode };
  const { window, called, answered, form } = composer({ ...ADVANCED, draftPlan, hostAcknowledged: true });
  await answered(submitForm(window), { ok: true, goalRun: RUNNING });
  const advancedLock = { planId: PLAN.planId, draftRevision: 2, planHash: PLAN.planHash, ...consent };
  // The lock inside is compared as a whole, so a consent key sent for the sandboxed plan would
  // fail the first row.
  expect(called('startAutopilotGoal')).toEqual([
    [expect.objectContaining({ mode: 'advanced', advancedLock })],
  ]);
  expect(form().draftPlan).toBeNull();
});

test('a follow-up takes project, freedom and next steps from its run', () => {
  const { window, store, form, chosen } = composer(ADVANCED);
  handleStartFollowUpGoal(window, { ...COMPLETED, projectId: 'blog', goal: 'Queue', level: 3 });
  // The suggested prompt follows its action after a colon, and the original goal comes last under
  // its own heading.
  const goalText = 'Follow-up to G1:\n- Write in batches: Flush every 200 ms.\n\nOriginal goal:\nQueue';
  expect([form(), chosen()]).toMatchObject([{ goalText, level: 3, draftPlan: null }, ['c']]);
  handleStartFollowUpGoal(window, { ...COMPLETED, report: undefined, goal: 'x'.repeat(4000) });
  // Without a report there are no steps and no heading. The first line takes 17 characters with
  // its line break, so 3983 of the 4000 x remain.
  expect(form().goalText).toBe('Follow-up to G1:\n'.padEnd(4000, 'x'));
  expect(store.get(goalProjectIdAtom)).toBe('blog');
});

// Each row names a form and the action that sends its request. The first three are ignored because
// their work object is gone; the start is taken in, but its overtaken mark spares the form.
test.each<[string, Partial<GoalForm>, typeof submitForm]>([
  ['draft', { goalMode: 'advanced' }, submitForm],
  ['revision', { ...ADVANCED, reviseText: 'Stricter' }, reviseWithAi],
  ['edit', ADVANCED, (window) => editPlan(window, { gates: [] })],
  ['start', {}, submitForm],
])('the answer to a %s leaves a follow-up alone that came meanwhile', async (_, typed, ask) => {
  const { window, answered, form } = composer(typed);
  const asked = ask(window);
  handleStartFollowUpGoal(window, COMPLETED, 'Next');
  // One answer fits all rows: planner actions read plan, a start reads goalRun.
  await answered(asked, { ok: true, plan: REVISED, goalRun: RUNNING });
  expect(form()).toMatchObject({ goalText: 'Next', draftPlan: null, draftNotice: null, work: null });
});

test('a follow-up can be drafted at once, and gets its own plan', async () => {
  const { window, store, answered, form } = composer({ goalMode: 'advanced' });
  const old = submitForm(window);
  handleStartFollowUpGoal(window, COMPLETED, 'Next');
  // Goes out at once, as the follow-up has set work to null although the old request is
  // unanswered.
  const next = submitForm(window);
  // This answer comes while the form waits for the newer request, so its error must neither reach
  // the banner nor end that wait.
  await answered(old, { ok: false, error: 'Plan drafting was cancelled.' });
  expect([store.get(localErrorAtom), form().work?.kind]).toEqual([null, 'drafting']);
  await answered(next, { ok: true, plan: PLAN });
  expect(form().draftPlan).toBe(PLAN);
});
