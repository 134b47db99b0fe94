/*
 * Tests selection, summaries and recaps through AgentResultService with a scripted terminal and a
 * scripted model. Before each test a fresh agent shows a prompt and a reply of three rows. The
 * fake model records each request, runs a hook that can change the terminal while the answer is
 * awaited, and then returns whatever the test has put into the shared answer.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { CompleteTextRequest } from '../../models/calls/records';
import { BareShellCheck } from '../foreground/bareShell';
import { LiveSessions } from '../session/ptySession';
import { ScriptedAgent } from '../testing/scriptedAgent';
import { scriptedModels } from '../testing/scriptedAutopilot';
import { AgentResultService } from './agentResultService';
import { Reviewer } from './reviewer';

let results: AgentResultService;
let agent: ScriptedAgent;
/**
 * Read when the model replies, not when the service is built, so a test can set or change it at
 * any time before then.
 */
let answer: string;
let asked: CompleteTextRequest[];
/**
 * Runs between the request and its answer; does nothing unless a test replaces it.
 */
let meanwhile: () => Promise<void> | void;

beforeEach(async () => {
  const sessions = new LiveSessions();
  asked = [];
  meanwhile = () => {};
  const completeText = async (request: CompleteTextRequest) => {
    asked.push(request);
    await meanwhile();
    return { ok: true, provider: 'maker', model: 'small', latencyMs: 5, text: answer };
  };
  results = new AgentResultService(
    sessions,
    new Reviewer({ ...scriptedModels, completeText }),
    new BareShellCheck(sessions),
  );
  agent = new ScriptedAgent(sessions, 'a');
  // Numbered from 1, the prompt is row 1, row 2 is blank, and the reply takes rows 3 to 5.
  await agent.show('done', '❯ look', '', '● Two faults:', '  • one', '  • two');
});
afterEach(() => agent.session.monitor.dispose());

describe('the model chooses the rows of a reply', () => {
  test('and the text comes from the screen', async () => {
    // The words around the JSON show that the object is found inside a chatty answer.
    answer = 'Here it is: {"start":3,"end":5}';
    expect(await results.select('a', 'low')).toMatchObject({
      text: 'Two faults:\n  - one\n  - two',
      quality: 'ai',
    });
    // The blank row is sent too, with its number; leaving it out would shift the rows below it.
    expect(asked[0]?.userText).toContain('\n<<<\n1| ❯ look\n2| \n3| ● Two faults:\n');
  });

  // Covers, in turn, no reply, a reversed range, a number sent as text, an end beyond the rows, an
  // answer without JSON, and a valid range that holds only the blank row 2.
  test.each([
    ['{"start":0,"end":0}', 'The reviewer found no reply in the recent terminal output.'],
    ['{"start":3,"end":2}', 'The reviewer returned an invalid selection. Try again.'],
    ['{"start":"3","end":4}', 'The reviewer returned an invalid selection. Try again.'],
    ['{"start":3,"end":400}', 'The reviewer returned an invalid selection. Try again.'],
    ['row 3', 'The reviewer returned an unreadable selection. Try again.'],
    ['{"start":2,"end":2}', 'The reviewer selected empty rows. Try again.'],
  ])('but not with %s', async (text, error) => {
    answer = text;
    await expect(results.select('a', 'low')).rejects.toThrow(error);
  });

  test('unless the screen has changed since', async () => {
    answer = '{"start":3,"end":5}';
    // The range stays valid, so only the second reading of the screen can reject it.
    meanwhile = () => agent.show('idle', 'Something else');
    await expect(results.select('a', 'low')).rejects.toThrow('The terminal changed during selection.');
  });
});

/**
 * Holds faults on purpose: a task over its limit of 800, list marks, an empty highlight, one that
 * is no text, and a quote that the terminal never showed.
 */
const SUMMARY = {
  task: 't'.repeat(900),
  progress: 'Two faults found.',
  highlights: ['- one', '* two', '', 4],
  needsUser: 'none',
  unverified: 'none',
  evidence: ['Two faults:', 'Three faults:'],
};

test('a summary keeps to what the terminal shows, and is written once', async () => {
  // Wrapped in a code fence, which the reader of the answer has to see through.
  answer = `\`\`\`json\n${JSON.stringify(SUMMARY)}\n\`\`\``;
  const snapshot = await results.capture('a', 'recent');
  const summarize = () => results.summarize(snapshot?.id ?? '', { tier: 'low', locale: 'zh-tw' });
  // The overrides after the spread are what the clean-up changes; the other fields must come
  // through as they were.
  expect(await summarize()).toEqual({
    ...SUMMARY,
    task: 't'.repeat(800),
    highlights: ['one', 'two'],
    evidence: ['Two faults:'],
    reviewer: 'maker/small',
    tier: 'low',
    capturedAt: snapshot?.capturedAt,
    stale: false,
  });
  // The locale was given as "zh-tw", so this also shows that it is put into canonical form.
  expect(asked[0]?.systemPrompt).toContain('Write the summary in zh-TW.');
  await agent.show('idle', 'Something else');
  // Same snapshot, new screen: the kept text returns, but its staleness is worked out again.
  expect(await summarize()).toMatchObject({ stale: true });
  // Two summaries were asked for, yet only the first reached the model.
  expect(asked).toHaveLength(1);
  // "b" names no snapshot, so this fails before the model is asked.
  await expect(results.summarize('b', { tier: 'low' })).rejects.toThrow('Capture the terminal output first.');
});

test('a task is told in one short sentence', async () => {
  answer = JSON.stringify({ task: `Find\nthe ${'x'.repeat(200)}` });
  const options = { tier: 'low', reviewerKey: 'maker/small' };
  const recap = await results.recapTask('Find the faults', options);
  // "Find the " has 9 characters, and with 170 more and the ellipsis the recap is exactly 180
  // long.
  expect(recap).toBe(`Find the ${'x'.repeat(170)}…`);
  expect(await results.recapTask('Find the faults', options)).toBe(recap);
  // A single entry here also proves that the second call was answered from what was kept.
  expect(asked).toMatchObject([{ expectedModelKey: 'maker/small' }]);
  // Another instruction is used below because the first one would be answered without asking the
  // model.
  answer = '{"task":4}';
  await expect(results.recapTask('Mend them', options)).rejects.toThrow('unreadable task recap');
});

test('a model that cannot be asked says why', async () => {
  const sessions = new LiveSessions();
  // Has no text, so the error given by the model call is the one that must reach the caller.
  const failure = { ok: false, provider: 'maker', model: 'small', latencyMs: 0, error: 'No key.' };
  const reviewer = new Reviewer({ ...scriptedModels, completeText: async () => failure });
  const lone = new AgentResultService(sessions, reviewer, new BareShellCheck(sessions));
  const other = new ScriptedAgent(sessions, 'b');
  await other.show('done', '● Done.');
  await expect(lone.select('b', 'low')).rejects.toThrow('No key.');
  // This agent is made inside the test, and afterEach disposes only of the shared one.
  other.session.monitor.dispose();
});
