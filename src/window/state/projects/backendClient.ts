import { atom, type createStore } from 'jotai';
import { type AllAnswers, type Outcome, requestOf } from '../../../shared/answers/request';
import { say } from '../../../shared/language';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';

export const DEFAULT_BACKEND_URL = 'http://127.0.0.1:8772';

export const backendUrlAtom = atom(DEFAULT_BACKEND_URL);
/** Turns on once the core has told the address; polls and the hub page wait for it. */
export const backendReadyAtom = atom(false);

export type Route = keyof AllAnswers;
type PathOf<Method extends string, R = Route> = R extends `${Method} ${infer Path}` ? Path : never;
/** `unanswered` marks the failure that is not the backend's own: it was not reached, or sent no JSON. */
export type BackendResult<R extends Route> = Outcome<AllAnswers[R]> & { unanswered?: true };

export interface BackendClient {
  /** The answer whatever its status, in the window's language. Never rejects. */
  ask<R extends Route>(route: R, values?: JsonObject, signal?: AbortSignal): Promise<BackendResult<R>>;
  /**
   * The answer of a successful request, in the window's language; undefined for an error status. Rejects when the
   * backend cannot be reached.
   */
  get(path: PathOf<'GET'>, query?: Record<string, string>, signal?: AbortSignal): Promise<unknown>;
  post(path: PathOf<'POST'>, body: JsonValue, signal?: AbortSignal): Promise<unknown>;
}

/** `localize` puts the texts of an answer into the window's language. */
export function createBackendClient(
  store: ReturnType<typeof createStore>,
  localize: <Payload>(payload: Payload) => Payload,
): BackendClient {
  const request = async (path: string, init: RequestInit) => {
    const response = await fetch(store.get(backendUrlAtom) + path, { cache: 'no-store', ...init });
    return response.ok ? localize(await response.json()) : undefined;
  };
  return {
    ask: async (route, values = {}, signal) => {
      const [path, options] = requestOf(route, values);
      try {
        const response = await fetch(store.get(backendUrlAtom) + path, { ...options, signal });
        return localize(await response.json());
      } catch {
        const error = say(
          "Pelm's background service does not answer. Try again in a moment, or restart Pelm.",
        );
        return { ok: false, error, unanswered: true };
      }
    },
    get: (path, query, signal) => {
      const search = query ? `?${new URLSearchParams(query)}` : '';
      return request(path + search, { signal });
    },
    post: (path, body, signal) =>
      request(path, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(body),
        signal,
      }),
  };
}
