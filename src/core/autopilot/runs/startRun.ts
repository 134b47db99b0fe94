/*
 * Starts a Goal run for the terminals that a request names. startGoalRun awaits the checks that
 * take time, then hands over to begin, which is synchronous: between its checks and the storing of
 * the run, no other start can come in. That is why participants are chosen twice, since a terminal
 * may exit or join another Goal during the wait. Refusals come back as values, and nothing is
 * stored in the list of runs until all have passed. setGoing then clears what earlier steering
 * left behind, announces the run and begins the first reviews.
 */
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import { AUTOPILOT_COLOR_PALETTE } from '../../../shared/autopilot/colors';
import {
  type GoalLevel,
  type GoalParticipant,
  type GoalRun,
  type GoalRunAnswer,
  type GoalStartRequest,
  MAX_GOAL_CHARS,
  MAX_GOAL_RUNS,
  type Refused,
} from '../../../shared/autopilot/goalRuns';
import { say } from '../../../shared/language';
import { lookAgainAt, resolveWorktreeRootSync } from '../../git/projectGroup';
import { str } from '../../models/answers/text';
import { findGoalFault } from '../context/goalText';
import { invalidateUnconfirmedGoalInstructions, syncSession } from '../context/sharedContext';
import { cancellationSignature } from '../screen/cancellation';
import { QUESTION_MAX_ROWS } from '../screen/excerpts';
import {
  type Autopilot,
  effectiveAnswerLimit,
  GOAL_STEP_CEILING,
  hasEnded,
  refused,
  sessionProjectKey,
  type Terminal,
} from '../state/autopilot';
import { copyOfRun, type GoalRegistry, participantOf } from '../state/registry';
import { reviewDue } from './worktreePeers';

const MAX_ROLE_HINT_CHARS = 240;
/**
 * The requested level goes through Number() first, so "3" counts as 3, while 0, 4 or a missing
 * level matches none of these and becomes 2.
 */
const LEVELS: GoalLevel[] = [1, 2, 3];

interface Chosen {
  session: Terminal;
  roleHint: string | undefined;
}

/** Answers once the goal has been read for each of its agents; the first reviews go on by themselves. */
export async function startGoalRun(
  autopilot: Autopilot,
  request: GoalStartRequest,
  sessions: Terminal[],
): Promise<GoalRunAnswer> {
  // A refusal here only leaves the goal without readers. Unless the goal itself has a fault, begin
  // chooses again and returns the refusal.
  const chosen = chooseParticipants(autopilot.runs, request, sessions);
  const readers =
    'error' in chosen
      ? []
      : chosen.map(({ session: { title, cwd }, roleHint }) => ({ title, cwd, roleHint }));
  // Has to finish before begin, where newParticipant asks for each worktree root synchronously and
  // cannot wait.
  await Promise.all(readers.map(({ cwd }) => lookAgainAt(cwd)));
  const fault = await findGoalFault(goalOf(request), readers);
  return fault ? refused(fault) : begin(autopilot, request, sessions);
}

/**
 * Used for the check and again in begin, so the text that is stored is cut in the same way as the
 * text that was checked.
 */
const goalOf = ({ goal }: GoalStartRequest) => str(goal, MAX_GOAL_CHARS);

function begin(autopilot: Autopilot, request: GoalStartRequest, sessions: Terminal[]): GoalRunAnswer {
  const { runs } = autopilot;
  for (const session of sessions) syncSession(autopilot, session);
  const goal = goalOf(request);
  if (!goal) return refused(say('Please describe the project goal before starting Autopilot.'));
  const chosen = chooseParticipants(runs, request, sessions);
  if (!Array.isArray(chosen)) return chosen;
  const team = chosen.map(({ session }) => session);
  const [primary, ...peers] = team;
  // In simple mode, shells and unknown ids are skipped without a refusal, so a request that names
  // only such terminals ends here with an empty team.
  if (!primary) return refused(say('No eligible running coding agents were selected.'));
  const { projectId } = request;
  const projectName = request.projectName || projectId;
  const projectKey = sessionProjectKey(primary);
  const active = runs.getActiveGoalForProject(projectId, projectKey);
  if (active) {
    return refused(
      say(
        'Project "{project}" already has an active Autopilot Goal ({tag}). Stop it first before starting a new Goal.',
        { project: projectName, tag: active.tag },
      ),
    );
  }

  // Must come before the counter goes up, because chooseColor takes its turn from the old value:
  // at counter 0 the turn falls on the first color, and the run becomes G1.
  const colorKey = chooseColor(runs, request.colorKey);
  const tag = `G${++runs.goalRunCounter}`;
  const locked =
    request.mode === 'advanced'
      ? autopilot.flows.advanced.lockPlan({ ...request, goal }, primary, peers)
      : undefined;
  // In simple mode there is no plan and locked is undefined. A refused plan is passed on
  // unchanged; no run is stored by then, but its tag number is used up.
  if (locked && !locked.ok) return locked;
  const run: GoalRun = {
    id: randomUUID(),
    tag,
    projectId,
    projectName,
    projectKey,
    persona: primary.persona(),
    goal,
    mode: locked ? 'advanced' : 'simple',
    ...(locked && { advancedPlan: locked.advancedPlan, advancedState: locked.advancedState }),
    colorKey,
    level: LEVELS.find((level) => level === Number(request.level)) ?? 2,
    allowAutoDeny: request.allowAutoDeny === true,
    status: 'running',
    startedAt: new Date().toISOString(),
    totalDurationMs: 0,
    reviewerCalls: 0,
    reviewerLatencyMs: 0,
    participants: chosen.map(newParticipant),
    commands: [],
  };
  // Newest first: withinLimit relies on this order to find the oldest ended runs. The run is
  // stored before setGoing announces it.
  runs.goalRuns = withinLimit([run, ...runs.goalRuns]);
  setGoing(autopilot, run, team);
  return { ok: true, goalRun: copyOfRun(run) };
}

/**
 * Keeps the order of the request, which matters because begin makes the first one chosen the
 * primary and takes the project key and persona from it.
 */
function chooseParticipants(
  runs: GoalRegistry,
  { participants, mode }: GoalStartRequest,
  sessions: Terminal[],
): Chosen[] | Refused {
  if (!Array.isArray(participants) || participants.length === 0) {
    return refused(say('Select at least one coding agent to participate in this Goal.'));
  }
  const chosen: Chosen[] = [];
  for (const entry of participants) {
    // A terminal named twice joins once, with the role hint of its first entry.
    if (!entry?.sessionId || chosen.some(({ session }) => session.id === entry.sessionId)) continue;
    const session = sessions.find(({ id }) => id === entry.sessionId);
    // An advanced run is refused when one of its terminals is missing or is a shell; a simple run
    // goes on with the others.
    if (!session || session.agentType === 'shell') {
      if (mode === 'advanced') return refused(say('A selected coding terminal is no longer available.'));
      continue;
    }
    if (hasEnded(session))
      return refused(say('Agent "{title}" has already exited.', { title: session.title }));
    const other = runs.getActiveGoalForSession(session.id);
    if (other)
      return refused(
        say('Agent "{title}" is already participating in active Goal {tag}.', {
          title: session.title,
          tag: other.tag,
        }),
      );
    chosen.push({ session, roleHint: str(entry.roleHint, MAX_ROLE_HINT_CHARS) || undefined });
  }
  return chosen;
}

/**
 * A wanted color wins if the palette has it, even when a running Goal already uses it. Next comes
 * the first color that no running Goal has. When all are taken they go round by the counter: with
 * 6 colors and a counter of 8, the index is 2.
 */
function chooseColor(runs: GoalRegistry, wanted: string | undefined): string {
  const keys = AUTOPILOT_COLOR_PALETTE.map(({ key }) => key);
  const free = keys.find((key) => runs.running().every(({ colorKey }) => colorKey !== key));
  const inTurn = keys[runs.goalRunCounter % keys.length] ?? AUTOPILOT_COLOR_PALETTE[0].key;
  return keys.find((key) => key === wanted) ?? free ?? inTurn;
}

function newParticipant({ session, roleHint }: Chosen): GoalParticipant {
  const { id: sessionId, title, agentType, cwd } = session;
  // Without a root, the label below falls back on the last part of the working directory, and is
  // undefined when that is empty too, as for "/".
  const worktreeRoot = resolveWorktreeRootSync(cwd);
  return {
    sessionId,
    title,
    agentType,
    cwd,
    worktreeRoot,
    worktreeLabel: basename(worktreeRoot || cwd) || undefined,
    roleHint,
    state: session.status() === 'running' ? 'working' : 'idle',
    workingMs: 0,
    waitingAutopilotMs: 0,
    waitingUserMs: 0,
    idleMs: 0,
    stateSinceAt: Date.now(),
    dispatchCount: 0,
  };
}

/** The oldest of those that have ended make room. */
function withinLimit(runs: GoalRun[]): GoalRun[] {
  if (runs.length <= MAX_GOAL_RUNS) return runs;
  const running = runs.filter(({ status }) => status === 'running');
  const ended = runs.filter(({ status }) => status !== 'running');
  // Running runs are never dropped, even beyond the limit. With a limit of 5, 3 running and 4
  // ended, the 2 newest ended ones stay. The max keeps the count from going below zero, where
  // slice would count from the end and keep ended runs.
  return [...running, ...ended.slice(0, Math.max(0, MAX_GOAL_RUNS - running.length))];
}

function setGoing(autopilot: Autopilot, run: GoalRun, team: Terminal[]): void {
  // Done for the whole team before GoalStarted is dispatched, so the run does not begin with
  // instructions or a cancellation from before it.
  for (const session of team) forgetEarlierSteering(autopilot, session);
  autopilot.dispatchGoalFsm({
    type: 'GoalStarted',
    runId: run.id,
    mode: run.mode,
    deliveryWorktreeRoot: run.advancedPlan?.deliveryWorktreeRoot,
    allowAutoDeny: run.allowAutoDeny,
    answerLimit: effectiveAnswerLimit(autopilot.services.getConfig(), run.level),
    stepCeiling: GOAL_STEP_CEILING,
    participants: team.map((session) => ({
      sessionId: session.id,
      worktreeRoot: participantOf(run, session.id)?.worktreeRoot ?? '',
      initialStatus: session.status(),
      workSeq: session.workSeq(),
      hasActiveDraft: session.hasActiveDraft(),
    })),
  });
  autopilot.changed.sharedContexts();
  autopilot.runs.emitGoalRunsChanged(run);
  for (const session of team) {
    // The state is read after the dispatch, not from the time of choosing. Reviews are not
    // awaited, so the answer to the request does not wait for them.
    if (participantOf(run, session.id)?.state !== 'working') void reviewDue(autopilot, session)?.();
  }
}

function forgetEarlierSteering(autopilot: Autopilot, session: Terminal): void {
  const s = autopilot.state(session.id);
  s.joinRun(session);
  // A cancellation notice that is already on the screen belongs to an earlier turn.
  // hasActiveCancellation skips a notice with this same signature; without it, the new run would
  // look stopped by the user at once.
  s.ignoreCancellationScreenSig = cancellationSignature(
    session.readRows(QUESTION_MAX_ROWS),
    s.workingCommand,
  );
  const context = syncSession(autopilot, session);
  invalidateUnconfirmedGoalInstructions(autopilot, session.id, { includeManual: true });
  context.cancelled = false;
  context.clarificationAttempts = 0;
}
