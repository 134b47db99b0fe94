import type { UiText } from '../shared/language/authoredText';

/** Ends an operation because what was asked for cannot be done; no fault of the program. */
export class Refusal extends Error {
  constructor(readonly answer: Failure) {
    super(String(answer.error));
  }
}

export function refuse(error: UiText, more: object = {}): never {
  throw new Refusal({ ok: false, error, ...more });
}

/** The result of an operation, or the answer to a refused one. */
export async function answerRefusals<T>(operation: () => Promise<T>): Promise<T | Failure> {
  try {
    return await operation();
  } catch (error) {
    if (error instanceof Refusal) return error.answer;
    throw error;
  }
}

export interface Failure {
  ok: false;
  error: UiText;
}
