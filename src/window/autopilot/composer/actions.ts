/*
 * Turns the goal form into requests and their answers back into form state. submitForm either has
 * a plan drafted or starts the goal; both ways pass through checkedRequest, which refuses an
 * incomplete form with a banner. Drafting, revising and editing share awaitPlan, which puts a work
 * object into formAtom before it waits and takes the answer only if that same object is still
 * there. A mode switch and a follow-up both drop the present plan through discardDraft, and a
 * follow-up also releases the form from a planner request or marks a running start as overtaken.
 */
import {
  type GoalMode,
  type GoalRun,
  type GoalStartRequest,
  MAX_GOAL_CHARS,
} from '../../../shared/autopilot/goalRuns';
import type { AdvancedPlan, AdvancedPlanLock, PlanDraftResult } from '../../../shared/autopilot/plans';
import { languages, say, t } from '../../../shared/language';
import { goalProjectIdAtom } from '../../state/projects/projects';
import { activeTabAtom, localErrorAtom, selectedReportIdAtom } from '../state/dialog';
import type { AutopilotWindow, Store } from '../state/lists';
import {
  handleCancelAutopilotPlanDraft,
  handleDraftAutopilotPlan,
  handleEditAutopilotPlan,
  handleReviseAutopilotPlan,
  handleStartAutopilotGoal,
} from '../state/requests';
import {
  changeForm,
  chosenAgentsAtom,
  formAtom,
  type GoalForm,
  NO_DRAFT,
  projectOptionsAtom,
  selectedProjectAtom,
  tickDefaultAgents,
  tickedAgentsAtom,
  ticksFor,
  type Work,
} from './form';

/**
 * A patch has to carry gates or policy; a Partial of the two would let an empty edit through.
 */
export type PlanPatch = Pick<AdvancedPlan, 'gates'> | Pick<AdvancedPlan, 'policy'>;

/** A change after which a drafted plan no longer fits. */
export function discardDraft(window: AutopilotWindow, change: Partial<GoalForm> = {}): void {
  // Read before the form changes, since NO_DRAFT wipes the plan and with it the id that the
  // cancellation needs.
  const { draftPlan } = window.store.get(formAtom);
  changeForm(window.store, { ...NO_DRAFT, ...change });
  if (draftPlan) handleCancelAutopilotPlanDraft(window, draftPlan.planId);
}

export function switchMode(window: AutopilotWindow, goalMode: GoalMode): void {
  const { store } = window;
  // Choosing the current mode again must not throw away its plan.
  if (goalMode === store.get(formAtom).goalMode) return;
  // Starts from the ticked agents, not the chosen ones, so those still busy in another goal keep
  // their tick. Going to advanced keeps the agents beside the first: with a and b in one worktree
  // and c in another, a, c, b becomes a, b. Going back to simple does not bring c back.
  discardDraft(window, { goalMode, selectedAgents: ticksFor(store, goalMode, store.get(tickedAgentsAtom)) });
  store.set(localErrorAtom, null);
}

export function submitForm(window: AutopilotWindow): Promise<void> {
  const { goalMode, draftPlan } = window.store.get(formAtom);
  // An advanced goal takes two submits: the first fetches a plan, the next one, with the plan in
  // the form, starts it.
  return goalMode === 'advanced' && !draftPlan ? draftWithAi(window) : startGoal(window);
}

/** Starts the goal, and with it locks the plan that is on show. */
export async function startGoal(window: AutopilotWindow): Promise<void> {
  const { store } = window;
  const form = store.get(formAtom);
  // While another request is under way the check is skipped altogether, so a second submit leaves
  // the banner as it is.
  const request = form.work ? null : checkedRequest(store);
  if (!request) return;
  // Without a plan this is null, and spreading null into the request adds neither mode nor lock.
  const advanced = form.draftPlan && {
    mode: 'advanced' as const,
    advancedLock: lockOf(form.draftPlan, form),
  };
  // Nothing is awaited between the look at work and this line, so a second submit finds the form
  // busy.
  changeForm(store, { work: { kind: 'starting', since: Date.now() } });
  const answer = await handleStartAutopilotGoal(window, { ...request, ...advanced });
  // Has to be read before work is cleared, because the flag sits on the work object itself.
  const isOvertaken = store.get(formAtom).work?.isOvertaken;
  changeForm(store, { work: null });
  if (!answer.ok) return store.set(localErrorAtom, answer.error || t('autopilot.error.startFailed'));
  store.set(selectedReportIdAtom, answer.goalRun.id);
  // After a follow-up has taken the form, the new run is still selected, but the follow-up's text
  // and hints must survive.
  if (!isOvertaken) changeForm(store, { ...NO_DRAFT, goalText: '', roleHints: {} });
}

function lockOf(plan: AdvancedPlan, { hostAcknowledged }: GoalForm): AdvancedPlanLock {
  const { planId, draftRevision, planHash } = plan;
  // Consent is sent only for a plan that runs on the host; for other isolation modes the key is
  // absent, whatever the form holds.
  const onHost = plan.effectiveIsolationMode === 'host_env_only';
  return { planId, draftRevision, planHash, ...(onHost && { hostIsolationAcknowledged: hostAcknowledged }) };
}

/** The form as a request; when something is missing, the banner says what. */
function checkedRequest(store: Store): GoalStartRequest | null {
  const { goalText, colorKey, level, allowAutoDeny, roleHints } = store.get(formAtom);
  const project = store.get(selectedProjectAtom);
  const goal = goalText.trim();
  const participants = store.get(chosenAgentsAtom).map(({ id }) => {
    // Blank hints are left out: ' Tests ' goes as 'Tests', ' ' not at all.
    const roleHint = roleHints[id]?.trim();
    return { sessionId: id, ...(roleHint && { roleHint }) };
  });
  const refuse = (error: string) => {
    store.set(localErrorAtom, error);
    return null;
  };
  // There is one banner, so the order of the checks decides which gap is named first. The project
  // leads, as the agents to choose from depend on it.
  if (!project) return refuse(t('autopilot.error.projectRequired'));
  if (!goal) return refuse(t('autopilot.error.goalRequired'));
  if (participants.length === 0) return refuse(t('autopilot.error.agentsRequired'));
  store.set(localErrorAtom, null);
  return {
    projectId: project.id,
    projectName: project.name,
    goal,
    colorKey,
    level,
    allowAutoDeny,
    participants,
  };
}

async function draftWithAi(window: AutopilotWindow): Promise<void> {
  const { store } = window;
  const request = store.get(formAtom).work ? null : checkedRequest(store);
  if (!request) return;
  const { projectId, projectName, goal } = request;
  // The first chosen agent leads and the others are peers: a, b gives 'a' and ['b']. The default
  // only satisfies the type, as checkedRequest refuses an empty list.
  const [sessionId = '', ...peerSessionIds] = request.participants.map((one) => one.sessionId);
  const asked = handleDraftAutopilotPlan(window, {
    projectId,
    projectName,
    goal,
    sessionId,
    peerSessionIds,
    locale: planLocale(),
  });
  await awaitPlan(
    store,
    'drafting',
    asked,
    t('autopilot.error.startFailed'),
    ({ doneWhen, gates }, seconds) => ({
      ...NO_DRAFT,
      draftNotice: t('autopilot.advanced.draftReady', {
        seconds,
        criteria: doneWhen.length,
        gates: gates.length,
      }),
    }),
  );
}

/** The instruction stays in its field unless the revision has worked. */
export async function reviseWithAi(window: AutopilotWindow): Promise<void> {
  const { store } = window;
  const { draftPlan, work, reviseText } = store.get(formAtom);
  const instruction = reviseText.trim();
  if (!draftPlan || work || !instruction) return;
  const { planId, draftRevision } = draftPlan;
  // The notice speaks of the earlier plan; it stays away even if the revision fails.
  changeForm(store, { draftNotice: null });
  const asked = handleReviseAutopilotPlan(window, {
    planId,
    draftRevision,
    instruction,
    locale: planLocale(),
  });
  // NO_DRAFT applies only on success, and also withdraws the host consent, which was given for the
  // previous revision.
  await awaitPlan(store, 'revising', asked, say('Could not revise plan draft.'), (plan, seconds) => ({
    ...NO_DRAFT,
    draftNotice: t('autopilot.advanced.revisedReady', { rev: plan.draftRevision, seconds }),
  }));
}

export async function editPlan(window: AutopilotWindow, patch: PlanPatch): Promise<void> {
  const { draftPlan, work } = window.store.get(formAtom);
  if (!draftPlan || work) return;
  const { planId, draftRevision } = draftPlan;
  const asked = handleEditAutopilotPlan(window, { planId, draftRevision, ...patch });
  // Adds nothing beside the plan, so a typed instruction and the host consent outlast an edit.
  await awaitPlan(window.store, 'editing', asked, say('Could not update plan draft.'), () => ({}));
}

/** Keeps the form busy until the planner has answered, and shows its plan or why there is none. */
async function awaitPlan(
  store: Store,
  kind: Work['kind'],
  asked: Promise<PlanDraftResult>,
  failure: string,
  besidePlan: (plan: AdvancedPlan, seconds: string) => Partial<GoalForm>,
): Promise<void> {
  // The identity of this object marks the request. Other form changes copy the reference, so
  // typing meanwhile does not disturb it.
  const work = { kind, since: Date.now() };
  store.set(localErrorAtom, null);
  changeForm(store, { work });
  const answer = await asked;
  // A follow-up may have cleared work, and a newer request may have put its own there. Either way
  // this answer, error included, is dropped without touching the form.
  if (store.get(formAtom).work !== work) return;
  changeForm(store, { work: null });
  if (!answer.ok) return store.set(localErrorAtom, answer.error || failure);
  const { plan, modelFault } = answer;
  // One decimal, at least 0.1: 2340 ms gives '2.3', 40 ms gives '0.1'.
  const seconds = Math.max(0.1, (Date.now() - work.since) / 1000).toFixed(1);
  // The order counts: besidePlan may bring the nulls of NO_DRAFT, which the new plan and its
  // modelFault then override.
  changeForm(store, { ...besidePlan(plan, seconds), draftPlan: plan, ...(modelFault && { modelFault }) });
}

const planLocale = () => (languages.active.locale === 'zh-TW' ? 'zh-TW' : 'en');

/** Fills the form from an earlier run. Nothing is sent, and a plan that is still being made is waited for no more. */
export function handleStartFollowUpGoal(window: AutopilotWindow, run: GoalRun, suggested = ''): void {
  const { store } = window;
  const { work } = store.get(formAtom);
  const isKnown = store.get(projectOptionsAtom).some(({ id }) => id === run.projectId);
  // Comes before tickDefaultAgents, which ticks anew only if the project differs from the one last
  // ticked. For an unknown project the present choice stays.
  if (isKnown) store.set(goalProjectIdAtom, run.projectId);
  // A start keeps the form busy until it is answered and is only marked as overtaken. Planner work
  // is set to null, which makes awaitPlan ignore its answer.
  discardDraft(window, {
    goalText: (suggested.trim() || followUpText(run)).slice(0, MAX_GOAL_CHARS),
    level: run.level,
    allowAutoDeny: run.allowAutoDeny,
    work: work?.kind === 'starting' ? { ...work, isOvertaken: true } : null,
  });
  tickDefaultAgents(store);
  store.set(activeTabAtom, 'goals');
}

function followUpText({ tag, goal, report }: GoalRun): string {
  const steps = (report?.nextSteps ?? []).map(({ action, suggestedPrompt }) =>
    suggestedPrompt ? `- ${action}: ${suggestedPrompt}` : `- ${action}`,
  );
  // The heading for the original goal appears only after next steps; without them the goal follows
  // the first line directly.
  return [`Follow-up to ${tag}:`, ...(steps.length > 0 ? [...steps, '', 'Original goal:'] : []), goal].join(
    '\n',
  );
}
