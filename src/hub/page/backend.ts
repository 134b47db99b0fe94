/*
 * Turns a route and its values into a fetch, and whatever comes back into an outcome that callers
 * tell apart by its ok field.
 */
import type { Answers } from '../../shared/answers/projects';
import { type Outcome, requestOf } from '../../shared/answers/request';
import { localizeApiPayload, say } from '../../shared/language';
import type { JsonObject } from '../../shared/settings/records';

export type Route = keyof Answers;

export type BackendResult<R extends Route> = Outcome<Answers[R]>;

/** Asks the service that this page comes from. Never rejects. */
export type Backend = <R extends Route>(route: R, values?: JsonObject) => Promise<BackendResult<R>>;

export const askBackend: Backend = async (route, values = {}) => {
  // A failed connection and a body that is not JSON both end in the catch. The HTTP status is not
  // looked at.
  try {
    const [path, options] = requestOf(route, values);
    const response = await fetch(path, options);
    return localizeApiPayload(await response.json());
  } catch {
    return {
      ok: false,
      error: say("Pelm's background service does not answer. Try again in a moment, or restart Pelm."),
    };
  }
};
