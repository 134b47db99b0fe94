/*
 * Records the token limits that reach the client through the two ways of connecting, for a
 * provider served by the library and for one served by the pi runtime.
 */
import { expect, test } from 'vitest';
import { userMessage } from './messages';
import { ModelRoutes } from './modelRoutes';

test.each(['google', 'openai-codex'])(
  'a model of %s that is known to think gets room for it',
  async (provider) => {
    const limits: number[] = [];
    const client = {
      getModel: () => ({ reasoning: true, maxTokens: 8192 }),
      complete: async (_model: unknown, _context: unknown, { maxTokens }: { maxTokens: number }) => {
        limits.push(maxTokens);
        return { content: [], stopReason: 'stop' };
      },
    };
    // One fake client stands behind both sources, so either route writes to the same list.
    const routes = new ModelRoutes(
      { keyFor: () => 'key' } as never,
      { load: async () => client } as never,
      { getPiModelRuntime: async () => client } as never,
    );
    const target = { provider, model: 'thinker' };
    const options = { signal: new AbortController().signal };
    for (const connect of [routes.connect(target), routes.connectForAnswers(target)]) {
      const call = await connect;
      for (const maxTokens of [32, 550])
        await call?.({ messages: [userMessage('Well?')] }, { ...options, maxTokens });
    }
    // The plain connection passes 32 and 550 on. The one for answers adds 8000: 32 becomes 8032,
    // and 550 would be 8550 but stops at the model's own 8192.
    expect(limits).toEqual([32, 550, 8032, 8192]);
  },
);
