import type { OutgoingHttpHeaders } from 'node:http';

/** What a route answers. The server writes it and adds the headers that answers have in common. */
export type Answer = {
  status?: number;
  headers?: OutgoingHttpHeaders;
  /** Runs once the answer has been handed over. */
  afterwards?: () => void;
  /** For a page that only browsers open: without the headers that other programs look for. */
  isPlainPage?: true;
} & ({ json: unknown } | { body: string | Uint8Array } | { file: string; type: string });

export const NOT_STORED = 'no-store, no-cache, must-revalidate';

/** An operation's result. It is a success for HTTP whatever it says itself: clients read its `ok`. */
export function json<Result>(result: Result, headers?: OutgoingHttpHeaders) {
  return { json: result, headers };
}

/** An operation's result whose failures name the HTTP status to use. */
export function jsonWithStatus<Result extends object>(result: Result, headers?: OutgoingHttpHeaders) {
  return { json: result, status: failureStatus(result), headers };
}

export function failure(status: number, error: string, errorCode?: string): Answer {
  return { json: { ok: false, error, error_code: errorCode }, status };
}

export function html(text: string, status = 200, headers?: OutgoingHttpHeaders): Answer {
  const type = { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': NOT_STORED };
  return { body: text, status, headers: { ...type, ...headers } };
}

export function redirect(address: string): Answer {
  return { body: '', status: 302, headers: { Location: address, 'Cache-Control': NOT_STORED } };
}

export const notFound = (): Answer => ({ status: 404, body: 'Not Found' });

function failureStatus(result: object): number {
  const named = 'status' in result && !('ok' in result && result.ok === true) ? result.status : undefined;
  return isStatus(named, 200) ? named : 200;
}

/** Results and errors may carry numbers of other meaning, such as the exit code of a program. */
export function isStatus(value: unknown, lowest: number): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= lowest && value <= 599;
}
