/*
 * Runs suggestProjectMilestone through a Reviewer whose completeText is a stub, so the model's
 * text is fixed and the way from request to parsed suggestion is covered. One test compares
 * suggestions with given answers; the other records requests to see which contexts reach the
 * model.
 */
import { expect, test } from 'vitest';
import type { CompleteTextRequest } from '../../models/calls/records';
import { Reviewer } from '../results/reviewer';
import { scriptedModels } from '../testing/scriptedAutopilot';
import { suggestProjectMilestone } from './milestone';

const milestone = (criteria: unknown, title: unknown = ' Ship it ') => JSON.stringify({ title, criteria });

/**
 * The 21 items all differ, so their number alone is the reason for refusal, not a duplicate.
 */
const ANSWERS = [
  [milestone([' a ', 'b']), { title: 'Ship it', criteria: ['a', 'b'] }],
  [`\`\`\`json\n${milestone(['a'])}\n\`\`\``, { title: 'Ship it', criteria: ['a'] }],
  [milestone(['a', 'a ']), undefined],
  [milestone(['a\nb']), undefined],
  [milestone(['a', 4]), undefined],
  [milestone([]), undefined],
  [milestone(Array.from({ length: 21 }, (_, item) => `${item}`)), undefined],
  [milestone(['a'], ' '), undefined],
  ['Ship it', undefined],
] as const;

test.each(ANSWERS)('%s', async (text, suggestion) => {
  const completeText = async () => ({ ok: true, provider: '', model: '', latencyMs: 0, text });
  const reviewer = new Reviewer({ ...scriptedModels, completeText });
  expect(await suggestProjectMilestone(reviewer, 'medium', 'The shop')).toEqual(suggestion);
});

test('a context that is too long is sent to nobody', async () => {
  const asked: CompleteTextRequest[] = [];
  const completeText = async (request: CompleteTextRequest) => {
    asked.push(request);
    return { ok: false, provider: '', model: '', latencyMs: 0 };
  };
  const reviewer = new Reviewer({ ...scriptedModels, completeText });
  // Length 0 is blank and 6001 is over the limit, so both return before the reviewer is asked;
  // only the 6000 characters exactly at the limit are recorded.
  for (const length of [0, 6000, 6001]) await suggestProjectMilestone(reviewer, 'low', 'x'.repeat(length));
  expect(asked.map(({ userText }) => userText.length)).toEqual([6000]);
});
