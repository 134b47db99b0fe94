/*
 * Holds the setup's providers with their suggested models, and the preset addresses of compatible
 * servers; the provider type and its check both follow the keys of the model table.
 */
import { OPENAI_BASE_URL } from '../../../shared/agents/baseUrl';

/** The providers of the setup with the models that it suggests; the first is the default. */
export const CURATED_MODELS = {
  'openai-codex': ['gpt-6.1-sol', 'gpt-6.1-terra', 'gpt-6-sol', 'gpt-6-luna', 'gpt-5.6-sol'],
  google: ['gemini-2.5-flash', 'gemini-2.5-pro', 'gemini-2.0-flash'],
  openrouter: [
    'anthropic/claude-sonnet-4.5',
    'openai/gpt-5',
    'google/gemini-2.5-pro',
    'anthropic/claude-haiku-4.5',
    'deepseek/deepseek-chat-v3-0324',
  ],
  'openai-compatible': ['gpt-4o-mini', 'gpt-4o', 'qwen2.5-coder:14b', 'llama-3.3-70b-instruct'],
} as const;

export type SetupProvider = keyof typeof CURATED_MODELS;

export function isSetupProvider(provider: string): provider is SetupProvider {
  // Only own keys count: "toString" is inherited by every object and would pass a test with `in`.
  return Object.hasOwn(CURATED_MODELS, provider);
}

/**
 * Choosing one fills in address and model together.
 */
export const OPENAI_COMPAT_PRESETS = [
  { label: 'OpenAI', baseUrl: OPENAI_BASE_URL, model: 'gpt-4o-mini' },
  { label: 'Ollama', baseUrl: 'http://127.0.0.1:11434/v1', model: 'qwen2.5-coder:14b' },
  { label: 'LM Studio', baseUrl: 'http://127.0.0.1:1234/v1', model: 'local-model' },
] as const;
