import type { PermissionDecision } from '../../../../shared/terminals/records';
import { type PermissionPrompt, permissionKeys } from './screenPrompts';

export type KeyWriter = (keys: string) => void;

const ENTER = '\r';
const STEP_MS = 1000;

interface Steps {
  decision: PermissionDecision;
  question: string;
  write: KeyWriter;
  /** The rows that the cursor has been asked to leave. */
  left: Set<string | undefined>;
}

/**
 * Answers a prompt. In a menu without numbers each key follows only once the screen shows what the one before did:
 * Enter under a cursor that has not moved yet would pick the opposite.
 */
export class PromptAnswer {
  private pending: (Steps & { until: number }) | undefined;

  begin(prompt: PermissionPrompt, decision: PermissionDecision, write: KeyWriter): void {
    this.step(prompt, { decision, question: prompt.question, write, left: new Set() });
  }

  get isPending(): boolean {
    return this.pending !== undefined;
  }

  /** The prompt as the screen shows it now. */
  goOn(prompt: PermissionPrompt | undefined): void {
    const { pending } = this;
    if (!pending) return;
    if (prompt?.question !== pending.question || Date.now() > pending.until) this.drop();
    else if (!pending.left.has(prompt.marked)) this.step(prompt, pending);
  }

  private step(prompt: PermissionPrompt, steps: Steps): void {
    const keys = permissionKeys(prompt, steps.decision);
    const isLast = prompt.kind !== 'cursor' || keys === ENTER;
    steps.left.add(prompt.marked);
    this.pending = isLast ? undefined : { ...steps, until: Date.now() + STEP_MS };
    steps.write(keys);
  }

  drop(): void {
    this.pending = undefined;
  }
}
