import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { ContextResult } from '../../../shared/autopilot/context';
import {
  type GoalCommand,
  type GoalCommandKind,
  type GoalParticipant,
  type GoalParticipantState,
  type GoalRun,
  MAX_GOAL_COMMANDS,
} from '../../../shared/autopilot/goalRuns';
import { truncateText } from '../../models/answers/text';
import { type ControllerState, projectParticipantState } from '../machine/state';
import { RetryDelay } from './retryDelay';

const MAX_VERIFIED_RESULTS = 5;
const DISPATCHES: GoalCommandKind[] = ['kickoff', 'follow_up', 'answer', 'clarification'];

const TIME_BUCKETS = {
  working: 'workingMs',
  steering: 'waitingAutopilotMs',
  waiting_user: 'waitingUserMs',
  idle: 'idleMs',
  waiting_worktree: 'idleMs',
  settled: 'idleMs',
  exited: undefined,
} as const satisfies Record<GoalParticipantState, keyof GoalParticipant | undefined>;

const MAX_FAILURE_CHARS = 240;

export type CommandFacts = Pick<GoalCommand, 'kind' | 'reviewer'> &
  Partial<Pick<GoalCommand, 'questionFromAgent' | 'promptSent' | 'delivery' | 'reason' | 'latencyMs'>>;

type CommandTerminal = { id: string } & Pick<GoalParticipant, 'title' | 'agentType' | 'cwd'>;

/** The goal runs and their bookkeeping: who is in which state since when, and what was typed. */
export class GoalRegistry {
  /** Newest first. */
  goalRuns: GoalRun[] = [];
  /** The highest number that a tag has had. */
  goalRunCounter = 0;
  /** Why a run was last told to go on; its reviewers see that until the next instruction. */
  readonly goalContinueHints = new Map<string, string>();
  /** Those whose end has begun. It may have to wait for their gates. */
  readonly ending = new WeakSet<GoalRun>();
  private readonly completionRetries = new WeakMap<GoalRun, RetryDelay>();

  /** Whoever changes a run says so, and which: only that one is stored and sent anew. Without one, the list has changed. */
  constructor(readonly emitGoalRunsChanged: (run?: GoalRun) => void) {}

  restore(runs: GoalRun[]): void {
    this.goalRuns = runs;
    this.goalRunCounter = Math.max(0, ...runs.map(({ tag }) => Number(/^G(\d+)$/i.exec(tag)?.[1] ?? 0)));
  }

  find(goalRunId: string): GoalRun | undefined {
    return this.goalRuns.find(({ id }) => id === goalRunId);
  }

  /** It runs, and its end has not begun. */
  goesOn(run: GoalRun): boolean {
    return run.status === 'running' && !this.ending.has(run);
  }

  running(): GoalRun[] {
    return this.goalRuns.filter(({ status }) => status === 'running');
  }

  getActiveGoalForSession(sessionId: string): GoalRun | undefined {
    return this.running().find((run) => participantOf(run, sessionId));
  }

  /** An agent that has exited has left its run, also when it is launched again: it is the user's then. */
  getSteeredGoalForSession(sessionId: string): GoalRun | undefined {
    const run = this.getActiveGoalForSession(sessionId);
    return run && participantOf(run, sessionId)?.state !== 'exited' ? run : undefined;
  }

  getActiveGoalForProject(projectId?: string, projectKey?: string): GoalRun | undefined {
    return this.running().find(
      (run) => (projectId && run.projectId === projectId) || (projectKey && run.projectKey === projectKey),
    );
  }

  listGoalRuns(now = Date.now()): GoalRun[] {
    return this.goalRuns.map((run) => copyOfRun(run, now));
  }

  getGoalRunById(goalRunId: string): GoalRun | undefined {
    const run = this.find(goalRunId);
    return run && copyOfRun(run);
  }

  /** After a completion check that has brought no verdict. */
  completionRetry(run: GoalRun): RetryDelay {
    const retry = this.completionRetries.get(run) ?? new RetryDelay();
    this.completionRetries.set(run, retry);
    return retry;
  }

  clearGoalHistory(): void {
    this.goalRuns = this.running();
    this.emitGoalRunsChanged();
  }

  setParticipantState(run: GoalRun, sessionId: string, state: GoalParticipantState, now = Date.now()): void {
    const participant = participantOf(run, sessionId);
    if (run.status !== 'running' || !participant || participant.state === state) return;
    flushParticipantTime(participant, now);
    participant.state = state;
    extendDuration(run, now);
    this.emitGoalRunsChanged(run);
  }

  /** Why a running run waits. Without an error its reviewer works again. */
  setReviewerFailure(run: GoalRun, error?: string): void {
    const reason = error && truncateText(error, MAX_FAILURE_CHARS);
    if (run.status !== 'running' || run.statusReason === reason) return;
    run.statusReason = reason;
    this.emitGoalRunsChanged(run);
  }

  /** Answers the stored command, whose `delivery` its writer keeps up to date. */
  appendGoalCommand(run: GoalRun, terminal: CommandTerminal, facts: CommandFacts): GoalCommand {
    const now = Date.now();
    const participant = participantOf(run, terminal.id);
    const command: GoalCommand = {
      id: randomUUID(),
      at: new Date(now).toISOString(),
      offsetMs: sinceStart(run, now),
      ...facts,
      sessionId: terminal.id,
      sessionTitle: terminal.title,
      agentType: terminal.agentType,
      worktreeLabel: participant?.worktreeLabel || basename(terminal.cwd) || undefined,
      questionFromAgent: (facts.questionFromAgent ?? '').trim().slice(0, 600),
      promptSent: (facts.promptSent ?? '').trim().slice(0, 1000),
      reason: facts.reason?.trim().slice(0, 300),
    };
    run.commands = [...run.commands, command].slice(-MAX_GOAL_COMMANDS);
    if (DISPATCHES.includes(facts.kind)) {
      if (participant) participant.dispatchCount += 1;
      if (facts.kind !== 'clarification') this.goalContinueHints.delete(run.id);
    }
    extendDuration(run, now);
    this.emitGoalRunsChanged(run);
    return command;
  }

  /** Shows in the running runs what the state machine knows. Their status is not the machine's to set. */
  syncFsmStateToGoalRuns({ runs }: ControllerState, now = Date.now()): void {
    for (const run of this.running()) {
      const known = runs.get(run.id);
      if (!known) continue;
      for (const { sessionId, phase, cancelledByUser } of known.participants.values()) {
        const state = cancelledByUser && phase.kind === 'settled' ? 'idle' : projectParticipantState(phase);
        this.setParticipantState(run, sessionId, state, now);
      }
      if (run.advancedState && run.advancedState.phase !== known.advancedPhase) {
        run.advancedState.phase = known.advancedPhase;
        extendDuration(run, now);
        this.emitGoalRunsChanged(run);
      }
    }
  }
}

export function participantOf(run: GoalRun, sessionId: string): GoalParticipant | undefined {
  return run.participants.find((participant) => participant.sessionId === sessionId);
}

/** A run as it is handed out: with the time that has passed since its last change. */
export function copyOfRun(run: GoalRun, now = Date.now()): GoalRun {
  const copy = structuredClone(run);
  if (copy.status !== 'running') return copy;
  extendDuration(copy, now);
  for (const participant of copy.participants) flushParticipantTime(participant, now);
  return copy;
}

export function flushParticipantTime(participant: GoalParticipant, now = Date.now()): void {
  const bucket = TIME_BUCKETS[participant.state];
  if (bucket && participant.stateSinceAt) participant[bucket] += Math.max(0, now - participant.stateSinceAt);
  participant.stateSinceAt = now;
}

export function extendDuration(run: GoalRun, now: number): void {
  run.totalDurationMs = Math.max(run.totalDurationMs, sinceStart(run, now));
}

function sinceStart({ startedAt }: GoalRun, now: number): number {
  return Math.max(0, now - Date.parse(startedAt)) || 0;
}

/** For the report. It is stored with the next change of the run. */
export function recordParticipantVerifiedResult(
  run: GoalRun,
  sessionId: string,
  result: ContextResult,
): void {
  const participant = participantOf(run, sessionId);
  const kept = participant?.verifiedResults ?? [];
  const counts = result.verified && (result.outcome === 'completed' || result.outcome === 'partial');
  if (run.status !== 'running' || !participant || !counts || kept.some(({ id }) => id === result.id)) return;
  participant.verifiedResults = [...kept, structuredClone(result)].slice(-MAX_VERIFIED_RESULTS);
}

export function recordGoalReviewerMetric(run: GoalRun | undefined, latencyMs = 0): void {
  if (run?.status !== 'running') return;
  run.reviewerCalls += 1;
  if (Number.isFinite(latencyMs) && latencyMs >= 0) run.reviewerLatencyMs += latencyMs;
}
