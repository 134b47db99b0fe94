import type { CompleteTextRequest, CompleteTextResult } from '../../models/calls/records';
import type { TerminalModels } from '../modelGateway';

export const NO_MODEL = 'No application model provider is configured.';

export interface Review {
  text: string;
  /** The model that answered: provider and model, joined by "/". */
  reviewer: string;
}

/** The application's models, as they are asked about terminals. Without models every question fails. */
export class Reviewer {
  constructor(private readonly models: TerminalModels | undefined) {}

  /** The model that the tier uses now; nothing without models. */
  modelKey(tier: string): string | undefined {
    const profile = this.models?.getActiveProfile(tier);
    return profile && `${profile.provider}/${profile.model.trim()}`;
  }

  async complete(request: CompleteTextRequest): Promise<CompleteTextResult> {
    if (this.models) return this.models.completeText(request);
    return { ok: false, provider: '', model: '', latencyMs: 0, error: NO_MODEL };
  }

  /** Notes in the log what was sent; throws what went wrong. */
  async ask(component: string, sent: string, request: CompleteTextRequest): Promise<Review> {
    const answer = await this.complete({ timeoutMs: 60_000, ...request });
    const { ok, text, error, latencyMs, provider, model } = answer;
    const reviewer = `${provider}/${model}`;
    const outcome = `tier=${request.tier} ok=${ok} latencyMs=${latencyMs}`;
    console.log(`[${component}] sent ${sent} to ${reviewer} ${outcome}`);
    if (!ok || !text) throw new Error(error || 'The reviewer returned no text.');
    return { text, reviewer };
  }
}
