/** Models offered for each provider while its own list is not to be had; in that order, before live ones. */
export const CURATED_FALLBACK_MODELS: Readonly<Record<string, readonly string[]>> = {
  'openai-codex': [
    'gpt-6.1-terra',
    'gpt-6.1-sol',
    'gpt-6-sol',
    'gpt-6-luna',
    'gpt-6-astra',
    'gpt-5.6-sol',
    'gpt-5.6-terra',
    'gpt-5.6-luna',
  ],
  openrouter: [
    'anthropic/claude-sonnet-4.5',
    'anthropic/claude-opus-4.5',
    'anthropic/claude-haiku-4.5',
    'openai/gpt-5',
    'openai/gpt-5-mini',
    'google/gemini-2.5-pro',
    'google/gemini-2.5-flash',
    'deepseek/deepseek-chat-v3-0324',
  ],
  anthropic: ['claude-sonnet-4-5', 'claude-opus-4-5', 'claude-haiku-4-5', 'claude-3-7-sonnet-latest'],
  openai: ['gpt-5', 'gpt-5-mini', 'gpt-4.1', 'o3', 'o4-mini'],
  google: ['gemini-2.5-pro', 'gemini-2.5-flash', 'gemini-2.0-flash'],
  'openai-compatible': ['gpt-4o-mini', 'gpt-4o', 'qwen2.5-coder:14b', 'llama-3.3-70b-instruct'],
  xai: ['grok-4', 'grok-3', 'grok-3-mini'],
  deepseek: ['deepseek-chat', 'deepseek-reasoner'],
  groq: ['llama-3.3-70b-versatile', 'qwen-qwq-32b'],
  mistral: ['codestral-latest', 'mistral-large-latest'],
  cerebras: ['llama-3.3-70b', 'qwen-3-32b'],
  together: ['Qwen/Qwen2.5-Coder-32B-Instruct', 'meta-llama/Llama-3.3-70B-Instruct-Turbo'],
  fireworks: ['accounts/fireworks/models/deepseek-v3'],
};

/** Models for embeddings, which local servers list among the others; not every name says so. */
const EMBEDS = /embed|minilm|rerank|\b(?:bge|gte|e5)\b/i;

/** Lists are sorted, and begin with whatever the service has: the first suggestion among them is sure to chat. */
export function firstModelOf(listed: readonly string[], suggested: readonly string[]): string | undefined {
  return suggested.find((id) => listed.includes(id)) ?? listed.find((id) => !EMBEDS.test(id)) ?? listed[0];
}
