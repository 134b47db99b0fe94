/*
 * Checks how sending, clearing and deciding change one run's input, with requests that the test
 * itself answers. Calls are started without await, so that a second call or a clear can come in
 * between, and awaited once the answer is given.
 */
import { expect, test } from 'vitest';
import { heldRequest, testAutopilot } from '../testAutopilot';
import { changeInput, clearChat, decideProposal, inputOf, sendChat } from './chat';

function chat() {
  const { request, answer } = heldRequest();
  const desk = testAutopilot({ sendAutopilotGoalChat: request, confirmAutopilotGoalChatProposal: request });
  // The trailing space tells two rules apart: 'Why?' is sent trimmed, while a failed send restores
  // 'Why? ' as it was typed.
  changeInput(desk.store, 'run', { draft: 'Why? ' });
  return { ...desk, answer, input: (runId = 'run') => inputOf(desk.store, runId) };
}

// Each row is an outcome, then the draft and the error it leaves. A stopped send restores the
// draft but shows no error, and an empty error gets the general message.
test.each([
  [{ ok: true }, '', ''],
  [{ ok: false, error: 'Timed out.' }, 'Why? ', 'Timed out.'],
  [{ ok: false, error: 'Aborted.', stopped: true }, 'Why? ', ''],
  [{ ok: false, error: '' }, 'Why? ', 'Goal Chat request failed.'],
])('after %j the draft is "%s"', async (outcome, draft, error) => {
  const { window, called, answer, input } = chat();
  const sending = sendChat(window, 'run');
  // This returns at once because isSending is set, so its text never reaches the recorded calls.
  await sendChat(window, 'run', 'And meanwhile?');
  expect([input(), input('other')]).toMatchObject([{ draft: '', isSending: true }, { isSending: false }]);
  answer(outcome);
  await sending;
  expect(called('sendAutopilotGoalChat')).toEqual([[{ goalRunId: 'run', text: 'Why?', locale: 'en' }]]);
  expect(input()).toMatchObject({ draft, error, isSending: false });
});

test('a quick prompt leaves the draft alone, also when it fails', async () => {
  const { window, answer, input } = chat();
  const sending = sendChat(window, 'run', 'Status?');
  answer({ ok: false, error: 'No model.' });
  await sending;
  expect(input().draft).toBe('Why? ');
});

test('a message that was cut off by a clear neither returns nor ends the next one', async () => {
  const { window, answer, input } = chat();
  const cutOff = sendChat(window, 'run');
  clearChat(window, 'run');
  void sendChat(window, 'run', 'Status?');
  // The first send took sequence 1, the clear made it 2 and the second send 3, so this outcome
  // finds 3 and is dropped.
  answer({ ok: false, error: 'Aborted.' });
  await cutOff;
  expect(input()).toMatchObject({ draft: '', error: '', isSending: true });
});

test('one proposal of a run is decided at a time, and a refused one keeps its edited text', async () => {
  const { window, store, called, answer, input } = chat();
  const request = { goalRunId: 'run', messageId: 'reply', proposalId: 'first', decision: 'confirm' } as const;
  changeInput(store, 'run', { edits: { first: 'Use a file' } });
  const deciding = decideProposal(window, request);
  // Another proposal id is refused as well, since decidingId is held once for the run.
  await decideProposal(window, { ...request, proposalId: 'second' });
  answer({ ok: false, error: 'It is running.' });
  await deciding;
  expect(called('confirmAutopilotGoalChatProposal')).toEqual([[request]]);
  expect(input()).toMatchObject({
    decidingId: null,
    error: 'It is running.',
    edits: { first: 'Use a file' },
  });
});
