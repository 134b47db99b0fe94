/*
 * Decides whether an agent's latest instruction counts as its current task, and with which text;
 * the instruction's id serves as the revision by which callers notice a change.
 */
import type { AgentWork } from '../autopilot/controller';
import type { PtySession } from '../session/ptySession';

export interface DashboardTask {
  revision: string;
  text: string;
}

/** What the agent was last set to work on, whole where the terminal remembers it. */
export function dashboardTask(
  session: Pick<PtySession, 'generation' | 'dashboardInstruction'>,
  context: AgentWork | undefined,
): DashboardTask | undefined {
  const instruction = context?.latestInstruction;
  if (!instruction || context.needsRevalidation) return undefined;
  const { id, kind, delivery, generation, text } = instruction;
  const isGiven = delivery === 'sent' || delivery === 'confirmed';
  // Instructions of another kind, undelivered ones and those of another launch are no task.
  if (kind !== 'work' || !isGiven || generation !== session.generation) return undefined;
  const remembered = session.dashboardInstruction;
  // The remembered text is used only under the same id, or an older instruction's words would
  // appear under the new revision.
  return { revision: id, text: remembered?.id === id ? remembered.text : text };
}
