/*
 * Drafts, revises and edits plans, and keeps the current revision of each in `drafts` until it is
 * locked or expires. A first draft goes through the isolation probe, the worktree scan, the model
 * and the coercion of its answer; a revision repeats the scan and the model call, and an edit
 * needs neither. All three end in `seal`, which validates and hashes, and then in `keep`. Changes
 * are tied to the revision that the caller has seen, and this is checked again after the waiting
 * is over.
 */
import { randomUUID } from 'node:crypto';
import { MAX_GOAL_CHARS } from '../../shared/autopilot/goalRuns';
import type {
  AdvancedPlan,
  PlanDraftRequest,
  PlanDraftResult,
  PlanEditRequest,
  PlanMilestone,
  PlanReviseRequest,
} from '../../shared/autopilot/plans';
import { errorText } from '../../shared/errorText';
import { say } from '../../shared/language';
import { detectGateIsolationMode } from '../gates/sandbox/isolationMode';
import { computeVerificationLogicHashes } from '../gates/snapshot/liveSnapshot';
import { isDirectory } from '../git/paths';
import { str } from '../models/answers/text';
import { Drafts, type PlanDraftEntry, type PlannerSessionInfo } from './drafts';
import { invokePlannerModel, MAX_INSPECTED_TOOLS, type PlannerAnswer, type PlannerModels } from './modelCall';
import { applyEdit, coercePlanFromLlm, type PlanContent } from './plan/coercion';
import { validatePlanInvariants } from './plan/invariants';
import { computePlanHash } from './plan/planHash';
import { scanWorktreeReadOnly } from './plan/scan';
import { draftPrompts, revisionPrompts } from './prompts';

const noSandbox = () =>
  say(
    'Strict OS sandbox mode (autopilot_require_os_sandbox) is enabled, but no OS sandbox (macOS sandbox-exec or Linux bwrap) is available on this host.',
  );
/**
 * Functions and not strings, so each text is made when a refusal needs it and not when the module
 * loads. `EDIT` has the same shape, which lets `change` and `shownDraft` serve both kinds of
 * request.
 */
const REVISION = {
  gone: () => say('Draft plan expired or was not found. Please draft again.'),
  stale: () => say('Draft plan revision is stale. Please refresh and try again.'),
};
const EDIT = {
  gone: () => say('Draft plan expired or was not found.'),
  stale: () => say('Draft plan revision is stale.'),
};

type Purpose = Pick<PlanDraftEntry, 'projectId' | 'goal'>;
/**
 * Leaves out what `seal` computes, so the types do not let an unsealed plan be stored as a
 * finished one.
 */
type UnsealedPlan = Omit<AdvancedPlan, 'planHash' | 'milestones' | 'verificationLogicHashes'>;

/** Drafts the plans of advanced goals, and changes them as the user wishes until a run locks one. */
export class AutopilotPlannerService {
  readonly drafts = new Drafts();
  /** By project id. */
  private readonly inFlight = new Map<string, AbortController>();

  constructor(
    private readonly models: PlannerModels,
    private readonly probeIsolationMode = detectGateIsolationMode,
  ) {}

  /** Takes the place of a drafting call that still runs for the project. */
  async draftAdvancedPlan(request: PlanDraftRequest, session: PlannerSessionInfo): Promise<PlanDraftResult> {
    const goal = str(request.goal, MAX_GOAL_CHARS);
    if (!goal) return refused(say('Goal description is required.'));
    const call = new AbortController();
    // Must come before the new controller is registered, or the call would abort itself.
    this.cancelDraft(request.projectId);
    this.inFlight.set(request.projectId, call);
    try {
      return await this.draft({ ...request, goal }, session, call.signal);
    } finally {
      // A call that was replaced also ends here, and by then the map holds the controller of its
      // successor. Deleting without the comparison would put the newer call out of reach of
      // `cancelDraft`.
      if (this.inFlight.get(request.projectId) === call) this.inFlight.delete(request.projectId);
    }
  }

  /**
   * Tells whether a drafting call was registered for the project. The entry is removed at once, so
   * a second cancel gives false.
   */
  cancelDraft(projectId: string): boolean {
    this.inFlight.get(projectId)?.abort();
    return this.inFlight.delete(projectId);
  }

  async reviseAdvancedPlan(request: PlanReviseRequest): Promise<PlanDraftResult> {
    const draft = this.shownDraft(request, REVISION);
    if (typeof draft === 'string') return refused(draft);
    const instruction = str(request.instruction, 1000);
    if (!instruction) return refused(say('Revision instruction cannot be empty.'));

    const { deliveryWorktreeRoot: root, inspectedTools = [], draftedBy } = draft.plan;
    const scan = await scanWorktreeReadOnly(root);
    const answer = await invokePlannerModel(
      this.models,
      root,
      revisionPrompts(draft, instruction, scan, request.locale),
    );
    // Unlike in a first draft, a failed model is a refusal here: the scan could only replace the
    // plan, not carry out the instruction. The stored draft stays as it was.
    if (!answer.parsed) return refused(answer.error || say('AI could not parse a valid revised plan.'));
    // The inspected tools of earlier revisions come first and repeats are dropped, so when the
    // list is cut the older lines survive.
    return this.change(draft, REVISION, {
      ...coercePlanFromLlm(answer.parsed, draft.goal, scan.detectedGates),
      ...toolLines([...new Set([...inspectedTools, ...answer.inspectedTools])]),
      draftedAt: new Date().toISOString(),
      draftedBy: answer.reviewer || draftedBy,
    });
  }

  async editAdvancedPlan(request: PlanEditRequest): Promise<PlanDraftResult> {
    const draft = this.shownDraft(request, EDIT);
    return typeof draft === 'string'
      ? refused(draft)
      : this.change(draft, EDIT, applyEdit(draft.plan, request));
  }

  private async draft(
    request: PlanDraftRequest,
    session: PlannerSessionInfo,
    signal: AbortSignal,
  ): Promise<PlanDraftResult> {
    const { worktreeRoot: root, peerGenerations } = session;
    if (!(await isDirectory(root))) return refused(say('Selected agent worktree directory is unavailable.'));
    // Probed before the scan and the model, so a host that cannot meet a demanded sandbox is
    // refused without a model call.
    const effectiveIsolationMode = await this.probeIsolationMode();
    const { requireOsSandbox } = this.models.getConfig();
    if (requireOsSandbox && effectiveIsolationMode === 'host_env_only') {
      return { ok: false, error: noSandbox(), requireOsSandbox };
    }

    const scan = await scanWorktreeReadOnly(root);
    // A model that fails is no refusal: the scan alone may give a plan.
    const answer = await invokePlannerModel(this.models, root, draftPrompts(request, session, scan), signal);
    // A replaced or cancelled call may still get this far, so the signal is read before its answer
    // is made into a plan.
    if (signal.aborted) return refused(say('Plan drafting was cancelled.'));
    // The answer may have no parsed plan. The coercion then has the goal and the detected gates to
    // work with, and `draftedBy` falls back to `fallback-scanner` when no reviewer is named.
    const sealed = await seal(request, {
      version: 1,
      planId: randomUUID(),
      draftRevision: 1,
      planVersion: 1,
      deliveryWorktreeRoot: root,
      participantSessionId: session.sessionId,
      participantGeneration: session.generation,
      ...(peerGenerations && { peerGenerations }),
      effectiveIsolationMode,
      ...coercePlanFromLlm(answer.parsed, request.goal, scan.detectedGates),
      ...toolLines(answer.inspectedTools),
      draftedAt: new Date().toISOString(),
      draftedBy: answer.reviewer || 'fallback-scanner',
    });
    // Reported with a kept plan too, so the user learns that the plan came from the scan alone. In
    // a refusal it follows the reason that `seal` gave.
    const modelFault = answer.parsed ? undefined : faultOf(answer);
    if (typeof sealed !== 'string') return this.keep(request, sealed, modelFault);
    return { ok: false, error: [sealed, modelFault].filter(Boolean).join(' '), requireOsSandbox };
  }

  private async change(
    draft: PlanDraftEntry,
    texts: typeof EDIT,
    changes: PlanContent & Partial<AdvancedPlan>,
  ): Promise<PlanDraftResult> {
    // The plan that is spread in still carries its former hash, milestones and logic hashes. They
    // do no harm, since `seal` writes its own over them.
    const sealed = await seal(draft, {
      ...draft.plan,
      ...changes,
      draftRevision: draft.plan.draftRevision + 1,
    });
    if (typeof sealed === 'string') return refused(sealed);
    // Meanwhile it may have been changed by another request, or locked.
    const now = this.shownDraft(draft.plan, texts);
    // No await stands between the check and `keep`, so no other request can come in between the
    // two.
    return typeof now === 'string' ? refused(now) : this.keep(draft, sealed);
  }

  /** The draft at the revision that the caller knows, or why there is none. */
  private shownDraft(
    shown: Pick<AdvancedPlan, 'planId' | 'draftRevision'>,
    texts: typeof EDIT,
  ): PlanDraftEntry | string {
    // The result is either the entry or a refusal text, so callers tell them apart with `typeof`.
    // An unknown plan is `gone`, and a known one at another revision is `stale`.
    const draft = this.drafts.get(shown.planId);
    if (!draft) return texts.gone();
    return draft.plan.draftRevision === shown.draftRevision ? draft : texts.stale();
  }

  private keep(purpose: Purpose, plan: AdvancedPlan, modelFault?: string): PlanDraftResult {
    this.drafts.keep(purpose, plan);
    // The caller gets a copy, so changing it does not touch the plan that was handed to the
    // drafts.
    return {
      ok: true,
      plan: structuredClone(plan),
      requireOsSandbox: this.models.getConfig().requireOsSandbox,
      modelFault,
    };
  }
}

/** The plan with all that follows from its content, or what is wrong with it. */
async function seal({ projectId, goal }: Purpose, plan: UnsealedPlan): Promise<AdvancedPlan | string> {
  // Wraps the hashing as well as the validation, so whatever throws in either comes back as a
  // text. Callers need only handle a string.
  try {
    const validity = validatePlanInvariants(plan);
    if (!validity.ok) return validity.error;
    const verificationLogicHashes = await computeVerificationLogicHashes(
      plan.deliveryWorktreeRoot,
      plan.gates,
    );
    // The fresh logic hashes are named after the spread and so replace those of an earlier
    // revision. They have to be computed first, because the plan hash covers them.
    const planHash = computePlanHash({ ...plan, projectId, goal, verificationLogicHashes });
    return { ...plan, planHash, milestones: [onlyMilestone(plan)], verificationLogicHashes };
  } catch (error) {
    return errorText(error);
  }
}

/**
 * Built anew at each sealing, so its ids follow the criteria and gates that a revision or an edit
 * has changed.
 */
function onlyMilestone({ summary, doneWhen, gates, participantSessionId }: UnsealedPlan): PlanMilestone {
  return {
    id: 'm-1',
    title: 'Delivery & Verification',
    summary,
    doneWhenIds: doneWhen.map(({ id }) => id),
    gateIds: gates.map(({ id }) => id),
    ownerSessionId: participantSessionId,
    status: 'active',
  };
}

function toolLines(lines: string[]): Pick<AdvancedPlan, 'inspectedTools'> {
  // No lines give an empty object, so the spread adds no `inspectedTools` member at all.
  return lines.length > 0 ? { inspectedTools: lines.slice(0, MAX_INSPECTED_TOOLS) } : {};
}

function faultOf({ error }: PlannerAnswer): string {
  return say('The model has given no plan: {error}', {
    error: error || say('It has answered with something else.'),
  });
}

function refused(error: string): PlanDraftResult {
  return { ok: false, error };
}
