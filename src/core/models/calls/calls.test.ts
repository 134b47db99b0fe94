/*
 * Runs whole questions and tool loops through a gateway that talks to a scripted model server, and
 * checks both the result and the requests that arrived there. A script decides each reply from the
 * request, by its token limit, its tool results or its turn, so a test steers retries without
 * touching the code between. The number of requests is often the real assertion, as it shows what
 * was asked again and what was not. Time-outs run on the real clock with short limits, except in
 * the last test, which moves a fake one.
 */
import { getEventListeners } from 'node:events';
import { afterEach, describe, expect, it, vi } from 'vitest';
import {
  callTool,
  hang,
  inTurn,
  type ModelReply,
  type ModelScript,
  thinkFirst,
} from '../../../../test/standins/modelServer';
import { testGateway } from '../gateway.fixture';
import { assistantMessage, userMessage } from './messages';
import type { ToolCall, ToolLoopRequest } from './records';

/** So that each answer takes 300 ms. */
const slow: ModelScript = () => new Promise((resolve) => setTimeout(resolve, 300, 'At last.'));
/**
 * No tier is named here, so these questions go to the medium one.
 */
const question = { systemPrompt: 'Be brief.', userText: 'Hello?' };
const loop: ToolLoopRequest = {
  ...question,
  tools: [{ name: 'look', description: 'Looks.', parameters: { type: 'object', properties: {} } }],
  executeTool: () => ({ content: 'seen' }),
};

// Fake timers and stubbed variables are global to the file; left in place, they would reach the
// tests that follow.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

describe('a completion', () => {
  it('goes to the medium tier, whichever is the default', async () => {
    const { models, server } = await testGateway(() => ' Hello. ');
    // Makes another tier the default, so that an answer from test-medium proves that the default
    // is not consulted.
    await models.configureProfile({ tier: 'high', setDefault: true });
    expect(await models.completeText(question)).toMatchObject({
      ok: true,
      model: 'test-medium',
      text: 'Hello.',
    });
    expect(server.requests).toMatchObject([
      { system: 'Be brief.', user: 'Hello?', key: 'local', maxTokens: 256 },
    ]);
  });

  it.each<[string, ModelReply, RegExp]>([
    ['a refusal', { status: 500, error: 'overloaded' }, /^500: overloaded$/],
    ['garbage', { garbage: '{"no":"events"}' }, /finish_reason/],
  ])('answers %s as an error, after one request', async (_, reply, error) => {
    // Neither kind of failure may be repeated: a second request would break the count below.
    const { models, server } = await testGateway(() => reply);
    expect(await models.completeText(question)).toMatchObject({
      ok: false,
      error: expect.stringMatching(error),
    });
    expect(server.requests).toHaveLength(1);
  });

  it('gives thoughts room of their own once they have left none for the answer', async () => {
    // The 256 tokens of the first request are used up by thoughts, so the same question goes out
    // again with 8000 more, 8256. The loop then starts at 8500 with its first and only request,
    // which shows that the model is remembered as one that thinks.
    const { models, server } = await testGateway(thinkFirst(900, () => 'Hello.'));
    const asked = [await models.completeText(question), await models.runToolLoop(loop)];
    expect(asked).toMatchObject([{ text: 'Hello.' }, { text: 'Hello.' }]);
    expect(server.requests.map(({ maxTokens }) => maxTokens)).toEqual([256, 8256, 8500]);
  });

  it.each<[string, ModelScript, object]>([
    ['a small window', thinkFirst(900, () => 'Hello.'), { ok: true, text: 'Hello.' }],
    [
      'endless thoughts',
      () => ({ isCut: true, text: '<think>Well,' }),
      { ok: false, error: expect.stringMatching(/before it answered/) },
    ],
  ])('with %s', async (_, script, result) => {
    // Any limit above 4300 is refused as too long for the window, so the first script gets to
    // answer only if the room for thoughts shrinks to what the server takes. The second script
    // never stops thinking, and that must end in an error instead of further attempts.
    const { models } = await testGateway((request) =>
      (request.maxTokens ?? 0) > 4300
        ? { status: 400, error: "This model's maximum context length is 8192 tokens." }
        : script(request),
    );
    expect(await models.completeText(question)).toMatchObject(result);
  });

  it('leaves alone what its limit has cut, and does not think before it', async () => {
    // The cut text holds an answer and no sign of thoughts, so it counts as a success as it
    // stands, after one request.
    const { models, server } = await testGateway(() => ({ isCut: true, text: 'Once upon' }));
    expect(await models.completeText(question)).toMatchObject({ ok: true, text: 'Once upon' });
    expect(server.requests).toHaveLength(1);
  });

  it.each(['Okay, so', '{"a":'])('asks again when %j is all that came of an object', async (text) => {
    // A cut reply without a whole object is useless to an asker who wants JSON, so a larger limit
    // is tried. The second reply has thoughts without their opening tag; textOfAnswer drops
    // everything up to the closing one and leaves {"a":1}.
    const { models } = await testGateway(({ maxTokens = 0 }) =>
      maxTokens > 900 ? 'Okay, so be it.</think>{"a":1}' : { isCut: true, text },
    );
    const asked = { ...question, wantsJson: true };
    expect(await models.completeText(asked)).toMatchObject({ ok: true, text: '{"a":1}' });
  });

  it('says "aborted" for its caller\'s stop and never for a time-out', async () => {
    const stop = new AbortController();
    // The stop comes while the request is already at the server, which then never replies.
    const { models, server } = await testGateway(() => {
      stop.abort();
      return hang();
    });
    expect((await models.completeText({ ...question, signal: stop.signal })).error).toBe('aborted');
    // Waits for the server to see the connection end: a stop must also drop the request, not just
    // return early.
    await server.requests[0]?.closed;
    // The pattern wants words before "aborted", so the bare word kept for the caller's stop would
    // fail here.
    expect((await models.completeText({ ...question, timeoutMs: 50 })).error).toMatch(/.+aborted/);
  });

  it('asks nobody when the model has changed or its key was removed', async () => {
    vi.stubEnv('GROQ_API_KEY', 'from-the-environment');
    const { models, server } = await testGateway(undefined, { ambientEnv: process.env });
    // The expected key names another model than the tier now has, and the empty request list shows
    // that this is noticed before anything is sent.
    const stale = await models.completeText({ ...question, expectedModelKey: 'openai-compatible/other' });
    expect([stale.error, server.requests]).toEqual(['The application model changed.', []]);

    // The stubbed variable supplies the key, so the call gets past the check for one and fails at
    // the catalog.
    await models.configureProfile({ provider: 'groq', model: 'unheard-of' });
    expect((await models.completeText(question)).error).toBe(
      'Model "unheard-of" is not in the groq catalog.',
    );
    // Saving an empty key also puts the one from the environment out of use. The model is still
    // unknown, yet the missing key is reported, as it is checked first.
    await models.saveApiKey('groq', '');
    expect((await models.completeText(question)).error).toBe('No API key is configured for groq.');
  });

  it('keeps a refused key out of the error', async () => {
    const { models, server } = await testGateway();
    server.key = 'the-right-key';
    await models.saveApiKey('openai-compatible', 'the-wrong-key');
    expect((await models.completeText(question)).error).toMatch(/Incorrect API key provided: \[REDACTED\]/);
  });
});

describe('a model that has let a question run out of time', () => {
  it('gets more of it for the next, where the asker can wait', async () => {
    const { models } = await testGateway(slow);
    const ask = (whenSlow?: 'wait') => models.completeText({ ...question, timeoutMs: 50, whenSlow });
    // Each reply takes 300 ms and each question allows 50. The first one fails but leaves a longer
    // wait for the second, which succeeds. The third does not say that it can wait, so it keeps
    // its 50 ms and fails.
    const answers = [await ask('wait'), await ask('wait'), await ask()];
    expect(answers.map(({ text }) => text)).toEqual([undefined, 'At last.', undefined]);
  });

  it('is asked again at once where the asker needs this answer', async () => {
    const { models, server } = await testGateway(slow);
    const asked = { ...loop, timeoutMs: 50, whenSlow: 'askAgain' } as const;
    expect(await models.runToolLoop(asked)).toMatchObject({ ok: true, text: 'At last.' });
    expect(await models.completeText(asked)).toMatchObject({ ok: true });
    // The loop needs two requests, one that runs out of time and one with more of it. The
    // completion after it gets the longer time from the start and needs only one.
    expect(server.requests).toHaveLength(3);
  });
});

describe('a tool loop', () => {
  it('hands results and failures of tools back to the model, after the history', async () => {
    const { models, server } = await testGateway(
      inTurn(
        { text: 'Looking.', toolCalls: [{ name: 'look', arguments: { at: 1 } }, { name: 'write' }] },
        'Done.',
      ),
    );
    const { signal } = new AbortController();
    const result = await models.runToolLoop({
      ...loop,
      signal,
      history: [userMessage('Before'), assistantMessage('Earlier')],
      executeTool: async (call) => {
        // A tool that throws does not end the loop: its message goes to the model as a result
        // marked as an error.
        if (call.name === 'write') throw new Error('disk full');
        return { content: JSON.stringify(call.arguments) };
      },
    });
    expect(result).toMatchObject({ ok: true, text: 'Done.', steps: 2 });
    expect(server.requests[1]?.messages.map(({ text }) => text)).toEqual([
      'Before',
      'Earlier',
      'Hello?',
      'Looking.',
      '{"at":1}',
      'Tool error: disk full',
    ]);
    // The first four messages are the two of the history, the question and the answer with the
    // calls. Then come one result for each call, in order, and the final answer.
    expect(result.messages.slice(4)).toMatchObject([
      { isError: false },
      { isError: true },
      { role: 'assistant' },
    ]);
    // The signal may outlive many loops, so a listener left on it would pile up with each of them.
    expect(getEventListeners(signal, 'abort')).toEqual([]);
  });

  // Steps are held between 1 and 10, with 6 when none are given: 0 becomes 1 and 25 becomes 10.
  it.each([
    [0, 1],
    [undefined, 6],
    [25, 10],
  ])('with maxSteps %s ends after %i steps', async (maxSteps, steps) => {
    const { models, server } = await testGateway(
      inTurn({ text: 'First.', toolCalls: [{ name: 'look' }] }, callTool('look')),
    );
    const result = await models.runToolLoop({ ...loop, maxSteps });
    // The model keeps calling the tool without a word, so the text is still that of the first
    // step. The conversation ends with a tool result because the calls of the last step are run
    // too.
    expect(result).toMatchObject({ ok: true, steps, text: 'First.' });
    expect([server.requests.length, result.messages.at(-1)?.role]).toEqual([steps, 'toolResult']);
  });

  it('runs nothing after a tool that is done, and can be continued', async () => {
    const { models } = await testGateway(
      inTurn({ toolCalls: ['a', 'b', 'c'].map((name) => ({ name })) }, 'Again.'),
    );
    const ran: string[] = [];
    const result = await models.runToolLoop({
      ...loop,
      // push returns the new length, so the content is just a running number; what counts is that
      // "b" reports itself done.
      executeTool: ({ name }) => ({ content: String(ran.push(name)), done: name === 'b' }),
    });
    // Four messages are the question, the answer and the results of "a" and "b". Nothing is booked
    // for "c".
    expect([ran, result.finishedByTool, result.messages.length]).toEqual([['a', 'b'], true, 4]);
    expect(await models.runToolLoop({ ...loop, history: result.messages })).toMatchObject({ text: 'Again.' });
  });

  it.each([
    ['Tool use is not supported for this model', 0, true],
    ['function calling unsupported', 0, true],
    ['This model does not support tools', 0, true],
    ['No endpoints found that support tool use.', 0, true],
    ['"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser to be set', 0, true],
    ['tools param requires --jinja flag', 0, true],
    ['Unsupported param: tools', 0, true],
    ['Unrecognized request argument supplied: tools', 0, true],
    ['Function calling is not enabled for models/gemma-3-27b-it', 0, true],
    ['Invalid tool call', 0, false],
    ['tool_choice is invalid', 1, false],
  ])('takes "%s" after %i steps for a model without tools: %s', async (error, steps, toolsUnsupported) => {
    // With 0 steps the very first request is refused; with 1 the refusal comes after a tool has
    // already been used. Only wording that denies tool use as such sets the flag, not a complaint
    // about a single call or choice.
    const { models } = await testGateway(({ toolResults }) =>
      toolResults.length < steps ? callTool('look') : { status: 400, error },
    );
    expect(await models.runToolLoop(loop)).toMatchObject({ ok: false, toolsUnsupported });
  });

  it('gives an id to a call that comes without one, in the answer as in its result', async () => {
    const { models } = await testGateway(inTurn({ toolCalls: [{ id: '', name: 'look' }] }, 'Done.'));
    const [, answer, result] = (await models.runToolLoop(loop)).messages;
    // If the third message were no tool result, id would be false and fail the match below.
    const id = result?.role === 'toolResult' && result.toolCallId;
    expect([id, answer?.content]).toMatchObject([expect.stringMatching(/./), [{ type: 'toolCall', id }]]);
  });

  it('runs no call that the limit has cut, when there is room to say it whole', async () => {
    // The first reply is cut within its call, so its arguments can't be relied on. It is asked for
    // again and counts as no step: the whole call and "Done." make the two.
    const { models } = await testGateway(
      inTurn({ isCut: true, toolCalls: [{ name: 'type' }] }, callTool('type', { text: 'all' }), 'Done.'),
    );
    const ran: object[] = [];
    const executeTool = (call: ToolCall) => ({ content: String(ran.push(call.arguments)) });
    expect(await models.runToolLoop({ ...loop, executeTool })).toMatchObject({ ok: true, steps: 2 });
    expect(ran).toEqual([{ text: 'all' }]);
  });

  it('books what a tool finishes after a stop, and starts no other', async () => {
    const { models } = await testGateway(() => ({ toolCalls: [{ name: 'type' }, { name: 'submit' }] }));
    const stop = new AbortController();
    const { error, messages } = await models.runToolLoop({
      ...loop,
      signal: stop.signal,
      executeTool: async () => {
        stop.abort();
        // The tool goes on for 20 ms after the stop, as one that is already typing would. Its
        // result must still be in the messages, since its effect has happened, while "submit" must
        // not begin.
        await new Promise((resolve) => setTimeout(resolve, 20));
        return { content: 'typed' };
      },
    });
    expect([error, messages.slice(2)]).toMatchObject(['aborted', [{ toolName: 'type' }]]);
  });

  it('gives up a hanging tool five seconds after its time-out', async () => {
    const { models } = await testGateway(() => callTool('look'));
    // Only now, so that the gateway was set up on real timers; just the two functions named are
    // faked.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const result = await models.runToolLoop({
      ...loop,
      executeTool: () => {
        // The clock jumps in a microtask, once the tool has handed back its promise. It covers the
        // 45 seconds a loop gets by default and the 5 seconds of grace for a running tool.
        queueMicrotask(() => vi.advanceTimersByTime(45_000 + 5_000));
        return hang();
      },
    });
    expect(result).toMatchObject({ ok: false, error: 'Model request timed out or was aborted.' });
  });
});
