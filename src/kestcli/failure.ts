import type { UiText } from '../shared/language/authoredText';

/** Ends a command because what was asked for cannot be done. */
export class ToolFailure extends Error {
  constructor(readonly answer: { ok: false; status: number; error_code: string; error: UiText }) {
    super(String(answer.error));
  }
}

/** The status is the one that a route of the backend answers with. */
export function fail(status: number, error_code: string, error: UiText, more: object = {}): never {
  throw new ToolFailure({ ok: false, status, error_code, error, ...more });
}
