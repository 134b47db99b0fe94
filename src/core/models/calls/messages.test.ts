import { expect, test } from 'vitest';
import { failureOf } from './messages';

const ROUTED = '429: {"message":"Provider returned error","metadata":{"raw":"Out of credit"}}';

test.each([
  ['401 {"type":"error","error":{"type":"auth","message":"invalid key"}}', '401 invalid key'],
  ['404: {"error":"No such model"}', '404: No such model'],
  [JSON.stringify({ error: { message: '{"error":{"message":"Bad key"}}' } }), 'Bad key'],
  ['Unexpected { in the stream', 'Unexpected { in the stream'],
  ['500: {"code":7}', '500: {"code":7}'],
  [ROUTED, ROUTED],
])('the refusal %s reads "%s"', (errorMessage, words) => {
  expect(failureOf({ stopReason: 'error', errorMessage })).toBe(words);
});
