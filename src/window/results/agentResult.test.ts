/*
 * Drives AgentResult without any rendering: a fake core answers its calls, and the tests read its
 * state from the store. The dialog helper opens a result the way the real dialog does and can open
 * further ones on the same store, which is how kept drafts are tested. Time is faked throughout,
 * so polling moves only when a test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { t } from '../../shared/language';
import type { HandoverRecipient } from '../../shared/terminals/results';
import { completeCore } from '../state/core';
import { project, session, testWindow } from '../state/testWindow';
import { AgentResult, canHandOver, sharesProject } from './agentResult';
import type { ResultMode } from './resultAction';

// Polling for recipients runs on setInterval; with real timers the tests would have to wait for
// whole seconds.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The id equals the text, so a later assertion on a snapshot id also tells which capture was used.
 */
const captured = (text: string) => ({ ok: true, snapshot: { id: text, text } });
const RECIPIENT = { sessionId: 'to', title: 'Reviewer', generation: 'first', inputRevision: 3, ready: true };

/**
 * Entries in answers replace the defaults of the same name, since they are spread last.
 */
async function dialog(mode: ResultMode, answers: Record<string, () => unknown>) {
  const { window, called } = testWindow({
    core: { getAgentResult: () => captured('reply'), getHandoverRecipients: () => [RECIPIENT], ...answers },
  });
  // Holds the listeners for terminal output, so that a test can play the part of a terminal
  // through write.
  const outputs = new Set<(event: { sessionId: string; data: string }) => void>();
  const {
    getAgentResult,
    getHandoverRecipients,
    handoverAgentResult,
    selectAgentReply,
    summarizeAgentActivity,
  } = window.core;
  // The functions come from window.core, so called still sees their calls; only onPtyData is
  // replaced by one that the tests can trigger.
  const core = completeCore({
    ...{
      getAgentResult,
      getHandoverRecipients,
      handoverAgentResult,
      selectAgentReply,
      summarizeAgentActivity,
    },
    onPtyData: (listener) => {
      outputs.add(listener);
      return () => outputs.delete(listener);
    },
  });
  const opened: string[] = [];
  const action = { session: session('from', 'project'), mode };
  const open = async () => {
    const result = new AgentResult({ ...window, core }, action, (id) => opened.push(id));
    const close = result.open();
    // Zero milliseconds let the first capture and the first list of recipients arrive without
    // reaching the next poll.
    await vi.advanceTimersByTimeAsync(0);
    result.chooseRecipient('to');
    return { result, close, state: () => window.store.get(result.stateAtom) };
  };
  // Reaches each listener whatever the session; telling its own terminal from others is left to
  // AgentResult.
  const write = (sessionId: string) => {
    for (const output of outputs) output({ sessionId, data: '.' });
  };
  return { ...(await open()), open, called, opened, write };
}

// The third row has a draft that arrived although ok is false: it shows an error and still opens
// the recipient. The last row rejects the call itself, which must end as uncertain, with the
// reason after it.
test.each([
  ['submitted', true, { notice: t('handover.submitted', { title: 'Reviewer' }) }, ['to']],
  ['draft', true, { notice: t('handover.drafted', { title: 'Reviewer' }) }, ['to']],
  ['draft', false, { error: t('handover.sendFailed') }, ['to']],
  ['rejected', false, { error: t('handover.sendFailed') }, []],
  ['lost', false, { error: `${t('handover.uncertain')} Timed out.` }, []],
])('a hand-over that ends as %s (ok: %s)', async (outcome, ok, said, shown) => {
  const { result, called, opened, state } = await dialog('handover', {
    handoverAgentResult: () =>
      outcome === 'lost' ? Promise.reject(new Error('Timed out.')) : { ok, outcome },
  });
  result.editText('edited');
  // The first call sets work before it waits for anything, so the second finds canHandOver false
  // and sends nothing. That is why a single request is expected.
  await Promise.all([result.handOver(true), result.handOver(true)]);
  expect(called('handoverAgentResult')).toMatchObject([
    [{ snapshotId: 'reply', recipientId: 'to', inputRevision: 3, text: 'edited', submit: true }],
  ]);
  expect(state()).toMatchObject({ ...said, text: 'edited' });
  expect(opened).toEqual(shown);
  // Only a rejection proves that nothing was typed, so only then may the user send again.
  expect(canHandOver(state())).toBe(outcome === 'rejected');
});

test('what was written for a hand-over is there when the dialog opens again, until it has left', async () => {
  let reply = 'reply';
  const { result, close, open } = await dialog('handover', {
    getAgentResult: () => captured(reply),
    handoverAgentResult: () => ({ ok: true, outcome: 'submitted' }),
  });
  result.editText('edited');
  result.editInstruction('Review it');
  close();
  expect((await open()).state()).toMatchObject({ text: 'edited', instruction: 'Review it' });
  // The draft was written against 'reply'. Once the agent says 'news', the edited text no longer
  // fits and the new reply wins, but the instruction is kept.
  reply = 'news';
  const later = await open();
  expect(later.state()).toMatchObject({ text: 'news', instruction: 'Review it' });
  await later.result.handOver(true);
  expect((await open()).state()).toMatchObject({ text: 'news', instruction: '' });
});

test('a selection that fails leaves the edited text', async () => {
  // Taken from the front: the first selection fails, the second succeeds.
  const answers = [{ ok: false, error: 'No model.' }, captured('selected')];
  const { result, state } = await dialog('copy', { selectAgentReply: () => answers.shift() });
  result.editText('edited');
  await result.selectWithModel();
  expect(state()).toMatchObject({ text: 'edited', error: 'No model.' });
  await result.selectWithModel();
  expect(state()).toMatchObject({ text: 'selected', error: undefined });
});

test('a summary is made of a fresh capture, and ages with the output of its own terminal', async () => {
  // Taken from the end: opening reads 'first', the summary reads 'second' and the abandoned one
  // reads 'third'.
  const screens = ['third', 'second', 'first'];
  const { result, close, called, write, state } = await dialog('summary', {
    getAgentResult: () => captured(screens.pop() ?? ''),
    summarizeAgentActivity: () => ({ ok: true, summary: {} }),
  });
  // Marks the first capture as old, so the false expected below shows that the summary's own
  // capture reset the mark.
  write('from');
  result.chooseTier('low');
  await result.summarize();
  write('other');
  expect(state()).toMatchObject({ summary: {}, hasNewOutput: false });
  write('from');
  expect(state().hasNewOutput).toBe(true);

  // Closing comes before the capture has answered, so the model is not asked about 'third' and
  // only the call for 'second' is on record.
  const abandoned = result.summarize();
  close();
  await abandoned;
  expect(called('summarizeAgentActivity')).toEqual([['second', 'low']]);
});

test('recipients are asked for every second until the dialog closes', async () => {
  const { close, called } = await dialog('handover', {});
  await vi.advanceTimersByTimeAsync(2000);
  close();
  await vi.advanceTimersByTimeAsync(2000);
  // One request on opening, then one at 1000 and one at 2000 ms; the two seconds after closing add
  // none.
  expect(called('getHandoverRecipients')).toHaveLength(3);
});

test('an agent in another worktree belongs to the same project', () => {
  // Each session has a folder of its own, so the worktree can count as near only through the
  // group. The third session is in neither the group nor the source's folder.
  const inFolder = (id: string) => session(id, 'shop', { cwd: `/${id}` });
  const [source, worktree, other] = [inFolder('source'), inFolder('worktree'), inFolder('other')];
  const shop = { project: project('shop'), sessions: [source, worktree] };
  const isNear = sharesProject(source, [shop]);
  const recipients = [worktree, other].map(({ id, cwd }) => ({ ...RECIPIENT, sessionId: id, cwd }));
  expect(recipients.map((recipient) => isNear(recipient as HandoverRecipient))).toEqual([true, false]);
});
