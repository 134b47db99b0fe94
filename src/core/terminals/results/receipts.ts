/*
 * Remembers the latest requests by id together with the promise of their answer. A repeat with the
 * same content gets that promise and does not run the operation again, while the same id with
 * other content is refused.
 */
import type { DeliveryResult } from '../../../shared/terminals/results';
import { NewestEntries } from './newestEntries';

/**
 * When newer ids have pushed a receipt out, its request would run again.
 */
const HELD_RECEIPTS = 200;
const REQUEST_ID_MAX_CHARS = 100;

interface RequestReceipt {
  /** The request as JSON. */
  request: string;
  /**
   * The promise and not its result, so that a repeat during the first run shares it.
   */
  answer: Promise<DeliveryResult>;
}

/** Answers a repeated request with its first answer, so that nothing is typed twice. */
export class Receipts {
  private readonly receipts = new NewestEntries<RequestReceipt>(HELD_RECEIPTS);

  withReceipt(
    request: { requestId: string },
    operate: () => Promise<DeliveryResult>,
  ): Promise<DeliveryResult> {
    // Read as `unknown`, since neither the request nor its id is certain at run time.
    const id: unknown = request?.requestId;
    if (typeof id !== 'string' || !id || id.length > REQUEST_ID_MAX_CHARS) {
      return Promise.resolve(rejected('Invalid request ID.'));
    }
    // Compared as text, so the same fields in another order count as a different request.
    const text = JSON.stringify(request);
    const known = this.receipts.get(id);
    if (known) {
      return known.request === text
        ? known.answer
        : Promise.resolve(rejected('This request ID was already used.'));
    }
    const answer = operate();
    // Refusals are kept as well: a new attempt after one needs a new id.
    this.receipts.set(id, { request: text, answer });
    return answer;
  }
}

export function rejected(error: string): DeliveryResult {
  return { ok: false, outcome: 'rejected', error };
}
