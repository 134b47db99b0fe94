/*
 * Checks reply drafts, permission answers and the text helpers without rendering a component. The
 * tests give testWindow a faked core, drive Reply or Permissions directly and read the outcome
 * from the atoms in the store. The recorded core calls show how many requests went out and with
 * what.
 */
import { expect, test } from 'vitest';
import { t } from '../../../shared/language';
import { workbenchViewAtom } from '../../state/cells';
import { testWindow } from '../../state/testWindow';
import { asking, row } from '../gallery/samples';
import { liveRowsAtom, storeRows } from '../liveRows';
import { elapsed, hasMeaningfulNote } from './cardTexts';
import { isAnsweringAtom, noticeMatchesRuntime, Permissions, permissionNoticesAtom } from './permissions';
import { canPin, canSend, Reply, replyStatus } from './reply';

/**
 * The two targets differ in screenSignature alone, so that field is what makes them different
 * prompts below.
 */
const prompt = (screenSignature: string) => ({
  sessionId: 'one',
  generation: 'first',
  inputRevision: 0,
  workSeq: 0,
  screenSignature,
});
const [FIRST, SECOND] = [prompt('first'), prompt('second')];

function replyBox(outcome = 'submitted') {
  // 'lost' stands for a call that fails without any answer; the other outcomes are returned as the
  // core's reply.
  const sendDashboardReply = () => (outcome === 'lost' ? Promise.reject(new Error()) : { outcome });
  const { window, called } = testWindow({ core: { sendDashboardReply } });
  const reply = new Reply(window);
  return { reply, state: () => window.store.get(reply.stateAtom), sent: () => called('sendDashboardReply') };
}

test('a draft answers the prompt at which it was begun, until the user takes another', () => {
  const { reply, state } = replyBox();
  const offers = (target: typeof FIRST) => ({ send: canSend(state(), target), pin: canPin(state(), target) });
  // Begun without a target, the draft belongs to no prompt, so FIRST can be pinned but not yet
  // answered.
  reply.edit('y', undefined);
  expect(replyStatus(state(), undefined)).toBe(t('dashboard.waitToSend'));
  expect(offers(FIRST)).toEqual({ send: false, pin: true });
  reply.pin(FIRST);
  expect(offers(FIRST)).toEqual({ send: true, pin: false });

  // Changing a draft that has text keeps it tied to FIRST, although the box now offers SECOND.
  reply.edit('yes', SECOND);
  expect(offers(SECOND)).toEqual({ send: false, pin: true });
  expect(replyStatus(state(), SECOND)).toBe(t('dashboard.promptChanged'));
  // Emptying the box ends the old draft, so the 'n' that follows begins a new one, tied to SECOND.
  reply.edit('', SECOND);
  reply.edit('n', SECOND);
  expect(offers(SECOND)).toEqual({ send: true, pin: false });
});

test('one prompt gets one message', async () => {
  const { reply, state, sent } = replyBox();
  reply.edit(' yes\n', FIRST);
  // Both sends start before either has finished, which is how a double press would arrive.
  await Promise.all([reply.send(FIRST), reply.send(FIRST)]);
  expect(state().draft).toBe('');
  expect(replyStatus(state(), FIRST)).toBe(t('dashboard.sent'));
  reply.edit('again', FIRST);
  expect(replyStatus(state(), FIRST)).toBeUndefined();
  await reply.send(FIRST);
  // Three sends leave one call: neither the parallel one nor 'again' for the same prompt went out.
  // The text was trimmed from ' yes\n' to 'yes'.
  expect(sent()).toEqual([[{ ...FIRST, text: 'yes', requestId: expect.any(String) }]]);
});

// The second column says whether the same prompt may be answered again. A rejected message may be;
// after the other outcomes it may have arrived, so sending stays blocked.
test.each([
  ['rejected', true, 'dashboard.promptChanged'],
  ['draft', false, 'dashboard.uncertain'],
  ['uncertain', false, 'dashboard.uncertain'],
  ['lost', false, 'dashboard.uncertain'],
])('a message that ends as %s stays in its box', async (outcome, sendsAgain, status) => {
  const { reply, state } = replyBox(outcome);
  reply.edit('yes', FIRST);
  await reply.send(FIRST);
  expect([state().draft, canSend(state(), FIRST)]).toEqual(['yes', sendsAgain]);
  expect(replyStatus(state(), SECOND)).toBe(t(status));
  reply.edit('', FIRST);
  reply.edit('no', FIRST);
  // A new draft clears the status of a rejected message, but the uncertain one stays for this
  // prompt.
  expect(replyStatus(state(), FIRST)).toBe(sendsAgain ? undefined : t(status));
});

// In each case the first row is what the refresh finds after the refused answer, and the second is
// the change that has to remove the notice.
test.each([
  ['another prompt', row('one', asking('one', 'rm -r .')), row('one', asking('one', 'make'))],
  ['no prompt', row('one', { status: 'running' }), row('one', asking('one', 'make'))],
  ['no prompt, then a new launch', row('one'), row('one', { generation: 'second' })],
])('a late answer is said while the agent stays as it was found: %s', async (_case, found, later) => {
  const { window, called } = testWindow({
    core: {
      respondDashboardPermission: () => ({ ok: false, stale: true }),
      getAgentDashboard: () => [found],
    },
  });
  const { store } = window;
  // A notice is stored only while the dashboard is shown, so its view has to be open before the
  // answer.
  store.set(workbenchViewAtom, 'agent-dashboard');
  const permissions = new Permissions(window);
  const hide = permissions.watch();
  const answer = () => permissions.handleRespondPermission(asking('one', 'ls').permissionTarget, 'approve');
  // The first call sets isAnsweringAtom before it awaits anything, so the second returns at once
  // and the core is asked once.
  await Promise.all([answer(), answer()]);
  expect(called('respondDashboardPermission')).toHaveLength(1);
  expect(store.get(isAnsweringAtom)).toBe(false);
  expect(noticeMatchesRuntime(store.get(permissionNoticesAtom).one, store.get(liveRowsAtom).get('one'))).toBe(
    true,
  );

  // The watch listens to the rows, so storing the changed one is enough to drop the notice.
  storeRows(store, [later]);
  expect(store.get(permissionNoticesAtom)).toEqual({});
  // This answer is refused again and finds the first row once more, which leaves a new notice for
  // hide to clear.
  await answer();
  hide();
  expect(store.get(permissionNoticesAtom)).toEqual({});
});

test('running times and empty notes', () => {
  // 999 ms rounds down to zero seconds, the next two values lie on either side of the first hour,
  // and the last is 100 hours, which padding to two digits does not cut.
  expect([999, 3_599_999, 3_600_000, 360_000_000].map(elapsed)).toEqual([
    '00:00',
    '59:59',
    '01:00:00',
    '100:00:00',
  ]);
  const empty = [
    ' ',
    'None.',
    'N/A',
    'no pending decisions!',
    'Nothing needed',
    '無需使用者決定。',
    '沒有待處理事項',
  ];
  expect(empty.filter(hasMeaningfulNote)).toEqual([]);
  // These begin with the same words as empty notes, so they would be lost if the pattern matched
  // only the start.
  const meant = ['None of the tests ran.', 'No backup exists', '無法連線'];
  expect(meant.filter(hasMeaningfulNote)).toEqual(meant);
});
