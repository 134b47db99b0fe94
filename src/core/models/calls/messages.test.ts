/*
 * Pins down how raw failures become readable messages and how thoughts are separated from answers.
 */
import { expect, test } from 'vitest';
import { assistantMessage, failureOf, TIMED_OUT, textOfAnswer } from './messages';

/**
 * Metadata beside the message keeps the whole text, as the reason stands only there.
 */
const ROUTED = '429: {"message":"Provider returned error","metadata":{"raw":"Out of credit"}}';

// The third row is unwrapped twice, since its message is itself JSON; without a message the text
// stays whole.
test.each([
  ['401 {"type":"error","error":{"type":"auth","message":"invalid key"}}', '401 invalid key'],
  ['404: {"error":"No such model"}', '404: No such model'],
  [JSON.stringify({ error: { message: '{"error":{"message":"Bad key"}}' } }), 'Bad key'],
  ['Unexpected { in the stream', 'Unexpected { in the stream'],
  ['500: {"code":7}', '500: {"code":7}'],
  [ROUTED, ROUTED],
  ['Request aborted', TIMED_OUT],
])('the refusal %s reads "%s"', (errorMessage, words) => {
  expect(failureOf({ stopReason: 'error', errorMessage })).toBe(words);
});

/**
 * This closing tag lies inside an object that parses, so it must not cut the answer.
 */
const VERDICT = '{"action":"answer","answer":"Drop the </think> tag"}';

test.each([
  ['<think>I answer {"action":"none"}</think>\n{"action":"wait"}', '{"action":"wait"}'],
  ['I answer {"action":"none"}, so </think>{"action":"wait"}', '{"action":"wait"}'],
  [`<think>Well.</think>${VERDICT}`, VERDICT],
  [`My verdict: ${VERDICT}`, `My verdict: ${VERDICT}`],
  ['The tag `</think>` is left open.', 'The tag `</think>` is left open.'],
])('the answer in %j is %j', (said, answer) => {
  expect(textOfAnswer(assistantMessage(said))).toBe(answer);
});
