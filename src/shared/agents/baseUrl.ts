import { isLoopbackHostName } from '../loopback';

export const OPENAI_BASE_URL = 'https://api.openai.com/v1';

/** The address of an OpenAI-compatible endpoint as it is stored and compared; nothing when it is none. */
export function normalizeOpenAiCompatibleBaseUrl(value: unknown): string | undefined {
  try {
    const { protocol, href } = new URL(String(value ?? '').trim());
    return protocol === 'http:' || protocol === 'https:' ? href.replace(/\/+$/, '') : undefined;
  } catch {
    return undefined;
  }
}

/** An endpoint on this machine works without a key. */
export function isLoopbackBaseUrl(value: unknown): boolean {
  const baseUrl = normalizeOpenAiCompatibleBaseUrl(value);
  return baseUrl !== undefined && isLoopbackHostName(new URL(baseUrl).hostname);
}
