import type { CompleteTextRequest, CompleteTextResult } from '../../models/calls/records';
import type { TerminalModels } from '../modelGateway';

export interface Review {
  text: string;
  /** The model that answered: provider and model, joined by "/". */
  reviewer: string;
}

/** The application's models, as they are asked about terminals. */
export class Reviewer {
  constructor(private readonly models: Pick<TerminalModels, 'getActiveProfile' | 'completeText'>) {}

  /** The model that the tier uses now. */
  modelKey(tier: string): string {
    const { provider, model } = this.models.getActiveProfile(tier);
    return `${provider}/${model.trim()}`;
  }

  complete(request: CompleteTextRequest): Promise<CompleteTextResult> {
    return this.models.completeText(request);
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
