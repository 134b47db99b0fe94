import type { PtySession } from '../PtySession';
import { printableText } from '../replies/terminalText';
import { boundTaskText, DASHBOARD_TASK_MAX_CHARS } from '../taskText';
import type { ContextInstruction } from './controller';

/** Keeps what the agent was last asked to do, for the dashboard. The text is the whole one, not the noted part. */
export function rememberDashboardInstruction(
  session: PtySession,
  instruction: ContextInstruction | undefined,
  text: string,
): void {
  const task = printableText(text).trim();
  if (instruction?.kind !== 'work' || !task) return;
  session.dashboardInstruction = { id: instruction.id, text: boundTaskText(task, DASHBOARD_TASK_MAX_CHARS) };
}
