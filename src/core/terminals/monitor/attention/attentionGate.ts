import { rowsBelowInputBox } from '../screen/inputFrame';
import { looksLikeDialog, tailSignature } from '../screen/screenState';
import type { AttentionAdvisor } from './attentionAdvisor';

const ADVISOR_MIN_INTERVAL_MS = 8000;

export interface FlaggedScreen {
  signature: string;
  summary: string;
}

/** Lets only new screens that look like a dialog through to the model, and few of them. */
export class AttentionGate {
  private advisorBusy = false;
  private lastAdvisorAt = 0;
  private lastAdvisedSignature = '';

  constructor(private readonly advisor: AttentionAdvisor) {}

  /** The screen, when the model says that it waits for an answer. */
  async ask(rows: readonly string[], now: number): Promise<FlaggedScreen | undefined> {
    const mayAsk = looksLikeDialog(rowsBelowInputBox(rows));
    if (this.advisorBusy || now - this.lastAdvisorAt < ADVISOR_MIN_INTERVAL_MS || !mayAsk) return undefined;
    const signature = tailSignature(rows);
    if (signature === this.lastAdvisedSignature) return undefined;
    this.advisorBusy = true;
    this.lastAdvisorAt = now;
    this.lastAdvisedSignature = signature;
    try {
      const verdict = await this.advisor(rows);
      return verdict?.blocked ? { signature, summary: verdict.summary } : undefined;
    } catch {
      return undefined;
    } finally {
      this.advisorBusy = false;
    }
  }
}
