/*
 * Answers a page's requests about what an agent in a terminal has produced: capturing a result,
 * choosing a reply, summarizing, copying, and handing it over to another session. Arguments are
 * checked first in the handlers that build their own answer, then the work goes to the `results`
 * object owned by the terminals service. Refusals and rejected selections, copies and summaries
 * pass through `failure`, so the page gets `ok: false` with a text instead of a rejected request.
 */
import { MODEL_TIERS } from '../../../shared/agents/modelTiers';
import { errorText } from '../../../shared/errorText';
import { t } from '../../../shared/language';
import { RESULT_MAX_CHARS } from '../../../shared/terminals/results';
import type { RequestHandlers } from '../../app/requests';
import type { Desktop } from '../../desktop/types';
import type { PtyManager } from '../../terminals/ptyManager';
import { cleanTerminalText } from '../../terminals/replies/terminalText';

export interface ResultServices {
  terminals: Pick<PtyManager, 'results' | 'noteHandoverDispatched'>;
  desktop: Pick<Desktop, 'writeClipboard'>;
}

export function resultRequests({ terminals, desktop }: ResultServices) {
  const { results } = terminals;
  return {
    getAgentResult: async (_caller, sessionId, scope) => {
      const isValid = typeof sessionId === 'string' && ['reply', 'recent'].includes(scope);
      if (!isValid) return failure('Invalid result request.');
      const snapshot = await results.capture(sessionId, scope);
      return snapshot ? { ok: true, snapshot } : failure(t('handover.empty'));
    },
    getHandoverRecipients: (_caller, sessionId) => results.recipients(sessionId),
    handoverAgentResult: (_caller, request) =>
      results.send(request, () => {
        // Runs as a callback handed to `results.send`, which decides when the handover counts as
        // dispatched. A blank instruction falls back to the text: instruction "  " with text "Fix
        // it" notes "Fix it".
        const { recipientId, instruction, text } = request;
        terminals.noteHandoverDispatched(recipientId, instruction.trim() || text);
      }),
    selectAgentReply: async (_caller, sessionId, tier) => {
      if (typeof sessionId !== 'string' || !isTier(tier)) return failure('Invalid selection request.');
      // `failure` is the second argument of `then`, so a rejected selection becomes an `ok: false`
      // answer.
      return results.select(sessionId, tier).then((snapshot) => ({ ok: true, snapshot }), failure);
    },
    copyAgentResult: async (_caller, text) => {
      // The length is measured before cleaning, and a text of exactly RESULT_MAX_CHARS still
      // passes. Whitespace alone trims to an empty string and is refused.
      const isValid = typeof text === 'string' && text.trim() && text.length <= RESULT_MAX_CHARS;
      if (!isValid) return failure('The text is empty or too long.');
      return desktop.writeClipboard(cleanTerminalText(text)).then(() => ({ ok: true }), failure);
    },
    summarizeAgentActivity: async (_caller, snapshotId, tier) => {
      if (typeof snapshotId !== 'string' || !isTier(tier)) return failure('Invalid summary request.');
      return results.summarize(snapshotId, { tier }).then((summary) => ({ ok: true, summary }), failure);
    },
  } satisfies RequestHandlers;
}

/**
 * Strict comparison lets a value of any type be tested; whatever is not one of MODEL_TIERS gives
 * false.
 */
const isTier = (tier: unknown): boolean => MODEL_TIERS.some((known) => known === tier);

/**
 * Takes a plain message as well as a rejection reason, which is why it can be passed directly as a
 * rejection handler.
 */
function failure(error: unknown): { ok: false; error: string } {
  return { ok: false, error: errorText(error) };
}
