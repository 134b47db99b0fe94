import { isPlainObject } from '../../../shared/settings/plainObjects';
import { distinctIds } from './modelCatalog';

const LIST_MS = 7_000;
const KEY_CHECK_MS = 6_000;
const ENDPOINT_QUOTE = 160;
const GEMINI_MODELS = 'https://generativelanguage.googleapis.com/v1beta/models?pageSize=100';
const OPENROUTER = 'https://openrouter.ai/api/v1';

/** Servers of this kind name their list, and its models, in one of two ways. */
export async function fetchEndpointModels(baseUrl: string, key: string | undefined): Promise<string[]> {
  const body = await getJson(`${baseUrl}/models`, key ? bearer(key) : {}, { quotedChars: ENDPOINT_QUOTE });
  const ids = distinctIds(
    Array.isArray(body.data)
      ? recordsOf(body.data).map(({ id }) => id)
      : recordsOf(body.models).map(({ id, name }) => id || name),
  );
  // Some servers answer a wrong address with status 200.
  const said = isPlainObject(body.error) ? body.error.message : body.error;
  if (ids.length === 0 && typeof said === 'string' && said) throw new Error(said.slice(0, ENDPOINT_QUOTE));
  return ids;
}

/** Those that can hold a conversation. */
export async function fetchGeminiModels(key: string): Promise<string[]> {
  const { models } = await getJson(GEMINI_MODELS, { 'x-goog-api-key': key });
  const names = recordsOf(models)
    .filter(
      ({ supportedGenerationMethods: can }) =>
        !Array.isArray(can) || can.length === 0 || can.includes('generateContent'),
    )
    .map(({ name }) => String(name ?? '').replace(/^models\//, ''));
  return distinctIds(names).filter((id) => /^gemini-/i.test(id) && !/embedding|aqa|imagen|veo/i.test(id));
}

export async function fetchOpenRouterModels(key: string): Promise<string[]> {
  // Its list is given to anybody, and would say nothing about the key.
  await (await get(`${OPENROUTER}/key`, bearer(key), { timeoutMs: KEY_CHECK_MS })).body?.cancel();
  const { data } = await getJson(`${OPENROUTER}/models`, bearer(key));
  return distinctIds(recordsOf(data).map(({ id }) => id));
}

export function recordsOf(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isPlainObject) : [];
}

const bearer = (key: string) => ({ Authorization: `Bearer ${key}` });

async function getJson(...request: Parameters<typeof get>): Promise<Record<string, unknown>> {
  const body: unknown = await (await get(...request)).json();
  return isPlainObject(body) ? body : {};
}

/** A refusal is thrown, with the beginning of what the server said. */
async function get(
  url: string,
  headers: Record<string, string>,
  { timeoutMs = LIST_MS, quotedChars = 140 } = {},
): Promise<Response> {
  const response = await fetch(url, {
    headers: { Accept: 'application/json', ...headers },
    signal: AbortSignal.timeout(timeoutMs),
  });
  if (response.ok) return response;
  const said = (await response.text().catch(() => '')).slice(0, quotedChars);
  throw new Error(said ? `HTTP ${response.status}: ${said}` : `HTTP ${response.status}`);
}
