import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { TerminalModels, TextRequest } from '../modelGateway';

export type CompleteText = TerminalModels['completeText'];

export const NO_MODEL = 'No application model provider is configured.';

/** What an application without models answers. */
export const completeWithoutModel: CompleteText = async () => ({
  ok: false,
  provider: '',
  model: '',
  latencyMs: 0,
  error: NO_MODEL,
});

export interface Review {
  text: string;
  /** Provider and model, joined by "/". */
  reviewer: string;
}

/** Asks the application's model about a terminal and notes in the log what was sent; throws what went wrong. */
export async function askReviewer(
  complete: CompleteText,
  { component, sent }: { component: string; sent: string },
  request: TextRequest,
): Promise<Review> {
  const { ok, text, error, latencyMs, provider, model } = await complete({ timeoutMs: 60_000, ...request });
  const reviewer = `${provider}/${model}`;
  console.log(
    `[${component}] sent ${sent} to ${reviewer} tier=${request.tier} ok=${ok} latencyMs=${latencyMs}`,
  );
  if (!ok || !text) throw new Error(error || 'The reviewer returned no text.');
  return { text, reviewer };
}

/** The JSON object in an answer, whatever the model wrote around it. */
export function readJsonAnswer(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1));
    return isPlainObject(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
