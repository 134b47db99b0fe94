import type { Answers } from '../../shared/answers/projects';
import { localizeApiPayload, say } from '../../shared/language';
import type { BackendFailure } from '../../shared/projects/records';
import type { JsonObject } from '../../shared/settings/records';

export type Route = keyof Answers;

/** Failures come as answers, and some of them still carry what has changed. */
export type BackendResult<R extends Route> =
  (Answers[R] & { ok: true }) | (Partial<Answers[R]> & Omit<BackendFailure, 'stage'>);

/** Asks the service that this page comes from. Never rejects. */
export type Backend = <R extends Route>(route: R, values?: JsonObject) => Promise<BackendResult<R>>;

export const askBackend: Backend = async (route, values = {}) => {
  try {
    const response = await fetch(...requestOf(route, values));
    return localizeApiPayload(await response.json());
  } catch {
    return { ok: false, error: say('The Pelm service does not answer.') };
  }
};

function requestOf(route: Route, values: JsonObject): [string, RequestInit] {
  const [method = '', path = ''] = route.split(' ');
  if (method === 'POST') {
    const headers = { 'Content-Type': 'application/json' };
    return [path, { method, headers, body: JSON.stringify(values) }];
  }
  const given = Object.entries(values).filter(([, value]) => value !== undefined && value !== '');
  const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)]));
  return [given.length > 0 ? `${path}?${query}` : path, { cache: 'no-store' }];
}
