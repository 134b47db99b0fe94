import type { ContextInstruction } from '../../../shared/autopilot/context';
import {
  AUTOPILOT_MAX_CRITICAL_LEVEL,
  type CriticalDecisionLevel,
  type GoalRun,
} from '../../../shared/autopilot/goalRuns';
import { recordInstruction, setWorkMessage } from '../context/sharedContext';
import { getBlockingWorktreePeer } from '../runs/worktreePeers';
import { QUESTION_MAX_ROWS } from '../screen/excerpts';
import { signature } from '../screen/signature';
import type { Autopilot, Terminal } from '../state/autopilot';
import type { SharedContext } from '../state/records';
import type { SessionSteeringState } from '../state/steeringState';

/** A terminal as a review or a recovery has taken it in hand. After every wait it may have been lost. */
export interface Hold {
  autopilot: Autopilot;
  session: Terminal;
  s: SessionSteeringState;
  run: GoalRun;
  seq: number;
  level: CriticalDecisionLevel;
}

/** Nothing for who takes no part in a running goal. */
export function takeHold(autopilot: Autopilot, session: Terminal, s: SessionSteeringState): Hold | undefined {
  const run = autopilot.runs.getSteeredGoalForSession(session.id);
  return run && { autopilot, session, s, run, seq: s.inputSeq, level: run.level };
}

/** Nobody else has typed, the agent lives, the run goes on, and its level is no lower. */
export function stillHolds({ autopilot, session, s, run, seq, level }: Hold): boolean {
  return autopilot.stillOwns(session, s, seq) && run.status === 'running' && run.level >= level;
}

export function isMax(level: CriticalDecisionLevel): boolean {
  return level >= AUTOPILOT_MAX_CRITICAL_LEVEL;
}

export function steeringRev({ autopilot, run }: Hold): number {
  return autopilot.getGoalSteeringRev(run);
}

export function screenSignature(session: Terminal): string {
  return signature(session.readRows(QUESTION_MAX_ROWS));
}

/** True while another run has the worktree; the participant then shows that it waits, and is woken later. */
export function defersToWorktree({ autopilot, session, run }: Hold): boolean {
  if (!getBlockingWorktreePeer(autopilot, run, session.id)) return false;
  autopilot.runs.setParticipantState(run, session.id, 'waiting_worktree');
  return true;
}

/** Notes the agent's next work, in the place of what the Autopilot has assigned before. */
export function assignWork(
  session: Terminal,
  context: SharedContext,
  text: string,
  delivery: 'prepared' | 'sent',
): ContextInstruction {
  const instruction = recordInstruction(context, {
    source: 'autopilot',
    kind: 'work',
    text,
    delivery,
    inputRevision: session.inputRevision(),
    supersedeAutopilot: true,
  });
  setWorkMessage(context, 'dashboard.work.assigned', text);
  context.needsRevalidation = false;
  return instruction;
}

/** How every reviewer's text begins. */
export function promptHead({ session, level }: Hold): string[] {
  return [
    `Agent CLI: ${session.agentType}`,
    `Working directory: ${session.cwd}`,
    `Critical decision level: ${level}/${AUTOPILOT_MAX_CRITICAL_LEVEL}`,
  ];
}

export function joinLines(...lines: (string | undefined)[]): string {
  return lines.filter(Boolean).join('\n');
}
