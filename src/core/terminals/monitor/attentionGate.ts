import type { AttentionAdvisor } from './attentionAdvisor';
import { looksLikeDialog, tailSignature } from './screenState';

const ADVISOR_MIN_INTERVAL_MS = 8000;

export interface FlaggedScreen {
  signature: string;
  summary: string;
}

/** Lets only new screens that look like a dialog through to the model, and few of them. */
export class AttentionGate {
  private isBusy = false;
  private lastAskedAt = 0;
  private lastSignature = '';

  constructor(private readonly advisor: AttentionAdvisor) {}

  /** The screen, when the model says that it waits for an answer. */
  async ask(rows: readonly string[], now: number): Promise<FlaggedScreen | undefined> {
    if (this.isBusy || now - this.lastAskedAt < ADVISOR_MIN_INTERVAL_MS || !looksLikeDialog(rows))
      return undefined;
    const signature = tailSignature(rows);
    if (signature === this.lastSignature) return undefined;
    this.isBusy = true;
    this.lastAskedAt = now;
    this.lastSignature = signature;
    try {
      const verdict = await this.advisor(rows);
      return verdict?.blocked ? { signature, summary: verdict.summary } : undefined;
    } catch {
      return undefined;
    } finally {
      this.isBusy = false;
    }
  }
}
