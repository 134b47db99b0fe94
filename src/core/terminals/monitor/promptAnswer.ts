import type { PermissionDecision } from '../../../shared/terminals/records';
import { type PermissionPrompt, permissionKeys } from './screenPrompts';

export type KeyWriter = (keys: string) => void;

const ENTER = '\r';
const STEP_MS = 1000;

/**
 * Answers a prompt. In a menu without numbers Enter follows only once the screen shows the cursor on the option:
 * a cursor that has not moved yet would pick the opposite.
 */
export class PromptAnswer {
  private pending:
    | { decision: PermissionDecision; question: string; until: number; write: KeyWriter }
    | undefined;

  begin(prompt: PermissionPrompt, decision: PermissionDecision, write: KeyWriter): void {
    const keys = permissionKeys(prompt, decision);
    const isFirstStep = prompt.kind === 'cursor' && keys !== ENTER;
    const { question } = prompt;
    this.pending = isFirstStep ? { decision, question, until: Date.now() + STEP_MS, write } : undefined;
    write(keys);
  }

  get isPending(): boolean {
    return this.pending !== undefined;
  }

  /** The prompt as the screen shows it now. */
  goOn(prompt: PermissionPrompt | undefined): void {
    if (!this.pending) return;
    const { decision, question, until, write } = this.pending;
    const isSame = prompt?.question === question && Date.now() <= until;
    const isOnOption = isSame && permissionKeys(prompt, decision) === ENTER;
    if (!isSame || isOnOption) this.pending = undefined;
    if (isOnOption) write(ENTER);
  }

  drop(): void {
    this.pending = undefined;
  }
}
