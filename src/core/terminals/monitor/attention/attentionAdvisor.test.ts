/*
 * Follows a screen from the advisor's excerpt to its verdict, and through the gate that decides
 * whether the advisor is asked at all. The model is a mock throughout, and the gate takes its time
 * as an argument, so the intervals need no fake clock.
 */
import { expect, test, vi } from 'vitest';
import { buildAttentionExcerpt, createAttentionAdvisor } from './attentionAdvisor';
import { AttentionGate } from './attentionGate';

const DIALOG = ['Sign in with your browser?'];

/** What the model answers, and what is made of it. */
const ANSWERS: [string, { blocked: boolean; summary: string } | undefined][] = [
  ['Sure: {"blocked": true, "summary": " sign in "}.', { blocked: true, summary: 'sign in' }],
  ['{"blocked": false}', { blocked: false, summary: '' }],
  ['{"blocked": "true"}', undefined],
  ['{"blocked": true} or {"blocked": false}', undefined],
  ['I cannot tell.', undefined],
];

test.each(ANSWERS)('reads the verdict %s', async (text, verdict) => {
  // The advisor logs a line for each request; the mock keeps that out of the test output.
  vi.spyOn(console, 'log').mockImplementation(() => undefined);
  const completeText = vi.fn(async () => ({
    ok: true,
    provider: 'maker',
    model: 'small',
    latencyMs: 1,
    text,
  }));
  const advise = createAttentionAdvisor({ completeText }, () => ({ enabled: true, tier: 'low' }));
  expect(await advise(DIALOG)).toEqual(verdict);
  expect(completeText).toHaveBeenCalledWith(expect.objectContaining({ tier: 'low', timeoutMs: 15_000 }));
});

test('asks nothing while it is switched off', async () => {
  const completeText = vi.fn();
  expect(
    await createAttentionAdvisor({ completeText }, () => ({ enabled: false, tier: '' }))(DIALOG),
  ).toBeUndefined();
  expect(completeText).not.toHaveBeenCalled();
});

test('shows the model the end of the screen', () => {
  const rows = Array.from({ length: 40 }, (_, row) => (row < 35 ? `row ${row + 1}` : '  '));
  // Rows 36 to 40 are blank and drop out, so the last 28 rows with content start at index 7.
  expect(buildAttentionExcerpt(rows).split('\n')).toEqual(rows.slice(7, 35));
  // One row passes the row limit, so here only the character limit cuts.
  expect(buildAttentionExcerpt(['a'.repeat(3000)])).toHaveLength(2400);
});

test('lets few screens through, and none twice in a row', async () => {
  const advisor = vi.fn(async () => ({ blocked: true, summary: '' }));
  const gate = new AttentionGate(advisor);
  const ask = (question: string, at: number) => gate.ask([question], at);
  expect(await ask('No question', 10_000)).toBeUndefined();
  // Just one second after the refused screen: a refusal does not start the waiting interval.
  expect(await ask('First?', 11_000)).toEqual({ signature: 'First?', summary: '' });
  expect(await ask('Second?', 15_000)).toBeUndefined();
  // The interval has passed, but this signature was the last one asked about.
  expect(await ask('First?', 30_000)).toBeUndefined();
  advisor.mockRejectedValueOnce(new Error('no network'));
  expect(await ask('Third?', 40_000)).toBeUndefined();
  // Shows that the failed call before it did not leave the gate busy.
  expect(await ask('Fourth?', 50_000)).toBeDefined();
  expect(advisor).toHaveBeenCalledTimes(3);
});
