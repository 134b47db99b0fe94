/*
 * Joins the Autopilot's modules into one object that the terminals and the windows' requests can
 * call. The module functions take the Autopilot as their first argument; `on` binds it, and
 * `stored` binds it and also holds the answer back until the changes are written. Many of the same
 * kind of functions go back into the Autopilot as its flows, so that code which holds the
 * Autopilot can begin a review or end a run. At shutdown `prepareShutdown` must be called before
 * `written`, since the first sets the promise that the second awaits.
 */
import type { AutopilotEntry } from '../../shared/autopilot/goalRuns';
import type { PlanDraftRequest, PlanEditRequest, PlanReviseRequest } from '../../shared/autopilot/plans';
import type { AutopilotServices } from '../terminals/autopilot/autopilotServices';
import type { AutopilotFactory } from '../terminals/autopilot/autopilotWiring';
import type { AutopilotController as Front } from '../terminals/autopilot/controller';
import { advancedFlows } from './advanced/flows';
import { abortAllGateBatches } from './advanced/interruptions';
import { resolveGoalDecision } from './advanced/resolveGoalDecision';
import { draftAdvancedPlan } from './advanced/team';
import { processQueuedClarification } from './asking/delivery';
import { AutopilotChanges, type AutopilotWindows } from './changes';
import { confirmGoalChatProposal } from './chat/confirmProposal';
import { AutopilotGoalChatService, type GoalChatParts } from './chat/goalChat';
import { syncSession } from './context/sharedContext';
import { getAgentsStatus } from './context/views';
import { handleFsmEffects } from './effects';
import { schedulePostActionConfirm } from './operating/confirmation';
import { reviewAttention } from './reviews/attention/reviewAttention';
import { reviewPermission } from './reviews/permission/reviewPermission';
import { reviewTurnEnd } from './reviews/turn/reviewTurnEnd';
import { maybeCheckGoalCompletion } from './runs/completion';
import { continueGoalRun } from './runs/continueRun';
import { endAbandonedRun, finalizeGoalRun } from './runs/finalize';
import { startGoalRun } from './runs/startRun';
import { Autopilot, type Flows, type Terminal } from './state/autopilot';
import { pendingNewestFirst } from './state/decisions';
import { copyOfRun } from './state/registry';
import { onStatus } from './steering/intake';
import { sweep } from './steering/sweep';
import { correctTurnSummary } from './steering/turnEnd';
import {
  clearIdleUserSubmit,
  correctUserInstruction,
  forget,
  noteManualInstruction,
  noteUserInput,
  prepareShutdown,
} from './steering/userInput';
import { resolveDecision } from './userAnswers/resolveDecision';

const CHAT_LOG_ENTRIES = 80;

export interface AutopilotParts {
  windows: AutopilotWindows;
  models: GoalChatParts['models'];
  log: { recent(limit: number): AutopilotEntry[] };
}

/** For the terminals, which make the Autopilot and its chat when they first need them. */
export function autopilotFactory(
  services: AutopilotServices,
  { windows, models, log }: AutopilotParts,
): AutopilotFactory {
  // Shared by both members returned below: whichever is asked first makes the controller, and the
  // other gets the same one. A second controller would restore and keep its own state over the
  // same data folder.
  let made: AutopilotController | undefined;
  const controller = () => {
    made ??= new AutopilotController(services, windows);
    return made;
  };
  return {
    controller,
    goalChat: (syncSessions) =>
      new AutopilotGoalChatService({
        models,
        // The chat asks for the Autopilot through this function, so the terminals are synced anew
        // before it reads any state.
        getAutopilot: () => {
          syncSessions();
          return controller().autopilot;
        },
        getRecentLogEntries: () => log.recent(CHAT_LOG_ENTRIES),
      }),
  };
}

/** What the terminals and the windows' requests call. It only joins the Autopilot's modules. */
export class AutopilotController implements Front {
  readonly autopilot: Autopilot;
  private readonly changes: AutopilotChanges;
  /** On the way out: until no gate runs and no copy is left. */
  private gatesEnded: Promise<void> | undefined;

  constructor(services: AutopilotServices, windows?: AutopilotWindows) {
    // The changes and the Autopilot need each other. The changes come first and get a function
    // instead of the object, which does not exist yet, so they must not call it while they are
    // being constructed.
    this.changes = new AutopilotChanges(() => this.autopilot, services.dataFolder, windows);
    this.autopilot = new Autopilot(services, this.flows(), this.changes);
    // Has to stay last: until the assignment above, the function handed to the changes returns
    // undefined.
    this.changes.restore();
  }

  // Terminals
  syncSessions = (sessions: Terminal[]) => {
    for (const session of sessions) syncSession(this.autopilot, session);
  };
  /**
   * These fields are initialised before the constructor's body runs, when `this.autopilot` is
   * still undefined. That works because `on` reads it at the time of the call. As arrow functions
   * they can also be handed on without losing `this`.
   */
  onStatus = this.on(onStatus);
  sweep = this.on(sweep);
  noteUserInput = this.on(noteUserInput);
  noteManualInstruction = this.on(noteManualInstruction);
  correctUserInstruction = this.on(correctUserInstruction);
  correctTurnSummary = this.on(correctTurnSummary);
  clearIdleUserSubmit = this.on(clearIdleUserSubmit);
  getAgentsStatus = this.on(getAgentsStatus);
  forget = this.on(forget);
  prepareShutdown = () => {
    prepareShutdown(this.autopilot);
    // The abort is started here but not awaited, which keeps this method synchronous. Its promise
    // is kept for `written`.
    this.gatesEnded = abortAllGateBatches(this.autopilot);
  };
  /**
   * Waits for the gates first, so that what their ending changes is still among the things
   * written. Without a shutdown under way `gatesEnded` is undefined and the first await passes at
   * once.
   */
  written = async () => {
    await this.gatesEnded;
    await this.changes.written();
  };

  // Goal runs
  hasActiveGoalRuns = () => this.autopilot.runs.running().length > 0;
  listGoalRuns = () => this.autopilot.runs.listGoalRuns();
  startGoalRun = this.stored(startGoalRun);
  continueGoalRun = this.stored(continueGoalRun);
  /**
   * An unknown id ends nothing and answers undefined instead of failing. For a known run the
   * answer is made after the finalizing, so it shows the run as it was left.
   */
  stopGoalRun = this.stored(async (autopilot, goalRunId: string) => {
    const run = autopilot.runs.find(goalRunId);
    if (run) await finalizeGoalRun(autopilot, run, 'stopped', 'Stopped manually by user');
    return run && copyOfRun(run);
  });
  clearGoalHistory = this.stored(({ runs }) => runs.clearGoalHistory());
  listDecisions = () => pendingNewestFirst(this.autopilot.pendingDecisions);
  resolveDecision = this.stored(resolveDecision);
  confirmGoalChatProposal = this.stored(confirmGoalChatProposal);

  // Plans
  listGoalDecisions = () => pendingNewestFirst(this.autopilot.pendingGoalDecisions);
  resolveGoalDecision = this.stored(resolveGoalDecision);
  draftPlan = (request: PlanDraftRequest, sessions: Terminal[]) => {
    // Has to come before the draft, which gets no sessions of its own and can work with nothing
    // but what the Autopilot holds.
    this.syncSessions(sessions);
    return draftAdvancedPlan(this.autopilot, request);
  };
  revisePlan = (request: PlanReviseRequest) => this.autopilot.planner.reviseAdvancedPlan(request);
  editPlan = (request: PlanEditRequest) => this.autopilot.planner.editAdvancedPlan(request);
  cancelPlanDraft = (projectId: string) => this.autopilot.planner.cancelDraft(projectId);

  /**
   * Called from the constructor while `this.autopilot` is still unset, so nothing here may read it
   * directly. That is why `advancedFlows` gets a function too.
   */
  private flows(): Flows {
    return {
      handleFsmEffects: this.on(handleFsmEffects),
      reviewPermission: this.on(reviewPermission),
      reviewAttention: this.on(reviewAttention),
      reviewTurnEnd: this.on(reviewTurnEnd),
      schedulePostActionConfirm: this.on(schedulePostActionConfirm),
      processQueuedClarification: this.on(processQueuedClarification),
      maybeCheckGoalCompletion: this.on(maybeCheckGoalCompletion),
      finalizeGoalRun: this.on(finalizeGoalRun),
      endAbandonedRun: this.on(endAbandonedRun),
      advanced: advancedFlows(() => this.autopilot),
    };
  }

  /**
   * Takes the first parameter off a module function and keeps the types of the others:
   * `(autopilot, a, b) => x` becomes `(a, b) => x`. The result is passed through as it is, whether
   * a promise or a plain value.
   */
  private on<Args extends unknown[], Answer>(operation: (autopilot: Autopilot, ...args: Args) => Answer) {
    return (...args: Args) => operation(this.autopilot, ...args);
  }

  /** It answers when the windows know what it has changed, and that is on disk. */
  private stored<Args extends unknown[], Answer>(operation: (autopilot: Autopilot, ...args: Args) => Answer) {
    return async (...args: Args): Promise<Awaited<Answer>> => {
      // If the operation fails, its error goes to the caller at once and the writing is not
      // awaited. A failed write also rejects the call, although the operation itself has been
      // done.
      const answer = await operation(this.autopilot, ...args);
      await this.changes.written();
      return answer;
    };
  }
}
