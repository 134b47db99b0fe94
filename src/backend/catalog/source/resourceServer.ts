/*
 * Asks a resource server over HTTP and turns each outcome into a ServerFetchResult, so that
 * callers test ok instead of catching errors. The address is first cut down to protocol and host,
 * then the path is added and the body is read as a record. Text that is no JSON object is kept
 * under raw.
 */
import { errorText } from '../../../shared/errorText';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import type { ResourceBundle, ResourceCatalog, ResourceCategory, ServerFetchResult } from './records';
import { normalizeServerBaseUrl } from './serverAddress';

/** Asks a resource server for all that it offers. */
export function fetchServerCatalogRemote(server: string): Promise<ServerFetchResult<ResourceCatalog>> {
  return ask(server, '/api/v1/catalog');
}

/** Asks a resource server for one item with its content. */
export async function fetchServerResourceRemote(
  server: string,
  category: ResourceCategory,
  id: string,
): Promise<ServerFetchResult<ResourceBundle>> {
  // Encoding keeps the ID within one path segment: "a b" becomes "a%20b", and a slash becomes
  // "%2F".
  const answer = await ask(server, `/api/v1/resources/${category}/${encodeURIComponent(id)}`);
  // A string under raw is what readBody leaves for an unreadable body. Without this test, a page
  // sent with status 200 would pass for a bundle.
  if (!answer.ok || typeof answer.data.raw !== 'string') return answer;
  const cause = answer.data.raw.trimStart().startsWith('{')
    ? 'its answer broke off or is damaged'
    : 'it answered with something else, such as a sign-in page';
  return {
    ok: false,
    status: 502,
    error_code: 'invalid_bundle',
    error: `The server did not send '${id}': ${cause}.`,
  };
}

async function ask(address: string, path: string): Promise<ServerFetchResult> {
  const server = normalizeServerBaseUrl(address);
  return server
    ? fetchJsonWithTimeout(server + path)
    : {
        ok: false,
        status: 0,
        error_code: 'missing_server_url',
        error: 'No valid server URL configured.',
      };
}

/** Fetches a JSON record. Never fails: a server that cannot be reached gives an answer with status 0. */
export async function fetchJsonWithTimeout(
  url: string,
  options: RequestInit = {},
  timeoutMs = 10_000,
): Promise<ServerFetchResult> {
  try {
    // The signal stands behind the spread, so it replaces one in the options. It also limits the
    // reading of the body.
    const response = await fetch(url, { ...options, signal: AbortSignal.timeout(timeoutMs) });
    const data = readBody(await response.text());
    const { ok, status } = response;
    // A server may refuse with status 200 and ok: false in the body. A body without an ok member
    // counts as success.
    if (ok && data.ok !== false) return { ok: true, status, data };
    return {
      ok: false,
      status,
      error_code: trimmed(data.error_code) || `http_${status}`,
      error: trimmed(data.error) || `Server responded with HTTP ${status}.`,
      data,
    };
  } catch (error) {
    return {
      ok: false,
      status: 0,
      error_code: 'network_error',
      error: `The server at ${url} was unreachable: ${errorText(error)}`,
    };
  }
}

function readBody(text: string): JsonObject {
  // An empty body is no damage, so it must not end up under raw.
  if (text === '') return {};
  try {
    const body: JsonValue = JSON.parse(text);
    if (isJsonObject(body)) return body;
  } catch {
    // Such as the page of a proxy.
  }
  // Valid JSON that is no object, such as [1], gets here too.
  return { raw: text };
}
