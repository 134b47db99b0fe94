import { atom, type createStore } from 'jotai';
import type { JsonValue } from '../../../shared/settings/records';

export const DEFAULT_BACKEND_URL = 'http://127.0.0.1:8772';

export const backendUrlAtom = atom(DEFAULT_BACKEND_URL);
/** Turns on once the core has told the address; polls and the hub page wait for it. */
export const backendReadyAtom = atom(false);

export interface BackendClient {
  /**
   * The answer of a successful request, in the window's language; undefined for an error status. Rejects when the
   * backend cannot be reached.
   */
  get(path: string, query?: Record<string, string>, signal?: AbortSignal): Promise<unknown>;
  post(path: string, body: JsonValue, signal?: AbortSignal): Promise<unknown>;
}

/** `localize` puts the texts of an answer into the window's language. */
export function createBackendClient(
  store: ReturnType<typeof createStore>,
  localize: (payload: unknown) => unknown,
): BackendClient {
  const request = async (path: string, init: RequestInit) => {
    const response = await fetch(store.get(backendUrlAtom) + path, { cache: 'no-store', ...init });
    return response.ok ? localize(await response.json()) : undefined;
  };
  return {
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
