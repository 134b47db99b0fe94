/*
 * Runs handovers and dashboard replies through the whole service, between two scripted agents, and
 * checks what is typed into the receiving terminal. Before each test the source shows a finished
 * reply and the target is idle, so a plain request would succeed. The helpers build such a valid
 * request from the current state, and each test then changes the request, the terminal or the
 * clock. `target.typed` lists the writes in order: the paste first, then Enter.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DashboardReplyRequest, HandoverRequest } from '../../../shared/terminals/results';
import { LiveSessions, type PtySession } from '../session/ptySession';
import { ScriptedAgent } from '../testing/scriptedAgent';
import { scriptedModels } from '../testing/scriptedAutopilot';
import { eventually } from '../testing/testTerminals';
import { AgentResultService } from './agentResultService';
import { Reviewer } from './reviewer';
import { dashboardReplyTarget } from './screenTarget';

let results: AgentResultService;
let source: ScriptedAgent;
let target: ScriptedAgent;

beforeEach(async () => {
  const sessions = new LiveSessions();
  // `shells` is declared further down. That works because this hook runs only after the whole
  // module has been evaluated.
  results = new AgentResultService(sessions, new Reviewer(scriptedModels), shells);
  source = new ScriptedAgent(sessions, 'source');
  target = new ScriptedAgent(sessions, 'target');
  // Both screens must be in place before a test starts: the capture needs a reply to find, and the
  // target must be ready for input.
  await Promise.all([source.show('done', '❯ look', '● Found it.'), target.show('idle')]);
});
afterEach(() => {
  for (const { session } of [source, target]) session.monitor.dispose();
  // Also puts the clock back after the test that moves the date.
  vi.useRealTimers();
});

/** What the system tells of the terminals' shells. */
const shells = { check: vi.fn(async (_session: PtySession) => {}) };
/**
 * Gives each request an id of its own, so that two requests in one test do not meet the same
 * receipt.
 */
let requests = 0;

/**
 * Captures the source's reply and takes generation and input revision from the recipient as it is
 * now. `changes` comes last and so overrides any valid field. A state that changes after this call
 * makes the request stale, which several tests rely on.
 */
async function handover(changes: Partial<HandoverRequest> = {}): Promise<HandoverRequest> {
  const snapshot = await results.capture('source', 'reply');
  const [recipient] = results.recipients('source');
  if (!snapshot || !recipient) throw new Error('Nothing to hand over');
  return {
    requestId: `request ${++requests}`,
    snapshotId: snapshot.id,
    recipientId: 'target',
    generation: recipient.generation,
    inputRevision: recipient.inputRevision,
    text: snapshot.text,
    instruction: '',
    submit: true,
    ...changes,
  };
}

/**
 * A function and not a value, because the service reads the counter again just before it types.
 */
const workSeq = () => target.session.monitor.getWorkSeq();
/**
 * Describes the target's screen at the moment of the call. A test that wants an outdated reply
 * calls this before it changes the screen.
 */
const reply = (changes: Partial<DashboardReplyRequest> = {}): DashboardReplyRequest => ({
  ...dashboardReplyTarget(target.session, workSeq()),
  requestId: `request ${++requests}`,
  text: 'Go on',
  ...changes,
});

describe('a hand-over', () => {
  test('is one paste, whatever its text holds, and Enter', async () => {
    const submitted = vi.fn();
    // An end-of-paste marker inside another one. If only the inner `\x1b[201~` were removed, the
    // rest, `\x1b[2` and `01~`, would join into a new marker, and what follows would be typed as
    // keys.
    const hidden = '\x1b[2\x1b[201~01~rm -r build\r';
    const request = await handover({ text: `Found it.${hidden}`, instruction: `Check${hidden}` });
    // The second call starts while the first still runs, so this also covers a repeat that arrives
    // before there is an answer.
    const answers = await Promise.all([results.send(request, submitted), results.send(request, submitted)]);
    expect(answers).toEqual([
      { ok: true, outcome: 'submitted' },
      { ok: true, outcome: 'submitted' },
    ]);
    expect(target.typed).toHaveLength(2);
    // Between the start and end markers neither an escape nor a carriage return may be left, so
    // the paste cannot end early or submit itself.
    expect(target.typed[0]).toMatch(/^\x1b\[200~Handover from source \(claude\)\n[^\x1b\r]*\x1b\[201~$/);
    expect(target.typed[0]).toContain('Your task: Check');
    expect(target.typed[1]).toBe('\r');
    // The repeated request shares the first answer and its own callback is not called.
    expect(submitted).toHaveBeenCalledOnce();
    // The same id with another text is refused rather than answered with the old outcome, since
    // the sender would think the new text had arrived.
    expect(await results.send({ ...request, text: 'other' })).toMatchObject({
      error: 'This request ID was already used.',
    });
  });

  test('as a draft keeps others out until the user has sent it', async () => {
    expect(await results.send(await handover({ submit: false }))).toEqual({ ok: true, outcome: 'draft' });
    expect(target.typed).toHaveLength(1);
    // The unsent text counts as an active draft, so a second handover with a fresh id is turned
    // away instead of being added to it.
    expect(target.session.inputGate.hasActiveDraft()).toBe(true);
    expect(await results.send(await handover())).toMatchObject({
      outcome: 'rejected',
      error: 'The terminal has an input draft. Submit or clear it first.',
    });
  });

  // Each case breaks a different condition for pressing Enter: the agent's state, the input
  // revision or the agent launch.
  test.each([
    ['the agent goes to work', () => target.show('working')],
    ['the user types', async () => void target.session.inputRevision++],
    ['another agent is launched', async () => target.session.beginAgent('claude', undefined)],
  ])('is not submitted when %s in between', async (_what, interfere) => {
    const sending = results.send(await handover());
    // Waits for the paste, so that the change falls between the paste and Enter.
    await eventually(() => target.typed.length === 1);
    await interfere();
    // The outcome is `draft` and not `rejected`, because the text already stands in the input box.
    // Only Enter is held back.
    expect(await sending).toMatchObject({ ok: false, outcome: 'draft' });
    expect(target.typed).toHaveLength(1);
  });

  // Each row spoils one field of an otherwise valid request, so the error shows which check
  // refused it. The id of 101 characters is one over the limit and is stopped before the transfer
  // begins; the text of 24,001 characters is too long in the same way.
  test.each<[string, Partial<HandoverRequest>, string]>([
    ['with a bad id', { requestId: 'r'.repeat(101) }, 'Invalid request ID.'],
    ['to itself', { recipientId: 'source' }, 'The recipient changed or closed. Choose it again.'],
    ['to a new agent', { generation: 'older' }, 'The recipient changed or closed. Choose it again.'],
    ['of a long text', { text: 'x'.repeat(24_001) }, 'The handover text is empty or too long.'],
    ['to a used input', { inputRevision: 7 }, 'The recipient input changed. Review the terminal first.'],
  ])('%s is refused', async (_what, changes, error) => {
    expect(await results.send(await handover(changes))).toEqual({ ok: false, outcome: 'rejected', error });
    expect(target.typed).toEqual([]);
  });

  test('goes to no agent whose settings stand in place of its input box', async () => {
    const request = await handover();
    // Moves the cursor home and clears the screen first, so that no input box is left beside the
    // settings.
    target.session.monitor.onData('\x1b[H\x1b[2J Settings\r\n\r\n esc to go back');
    // `recipients` does not wait for pending output itself, so the test has to flush before it
    // asks.
    await target.session.flush();
    expect(results.recipients('source')).toMatchObject([{ ready: false }]);
    expect(await results.send(request)).toMatchObject({ outcome: 'rejected' });
    expect(target.typed).toEqual([]);
  });

  test('goes to no shell in front of an agent that Ctrl+Z has just stopped', async () => {
    const request = await handover();
    // The agent stops during the shell check itself, so a state read only before the check would
    // miss it. `Once` gives the other tests their harmless check back.
    shells.check.mockImplementationOnce(async (session) => {
      session.isStopped = true;
    });
    expect(await results.send(request)).toMatchObject({ outcome: 'rejected' });
    expect(target.typed).toEqual([]);
  });

  test('expires with the capture', async () => {
    const request = await handover();
    // Handovers accept a capture for 30 minutes; 31 minutes later it is too old. Only the date
    // moves, while timers go on as usual.
    vi.setSystemTime(Date.now() + 31 * 60_000);
    const error = 'The captured reply expired. Open the action again.';
    expect(await results.send(request)).toMatchObject({ error });
  });
});

describe('a reply from the dashboard', () => {
  test('is typed where the user saw the agent, and its answer is found', async () => {
    const request = reply();
    const prompts: string[] = [];
    const send = () =>
      results.sendDashboardReply(request, target.session, workSeq, (prompt) => prompts.push(prompt));
    expect(await send()).toEqual({ ok: true, outcome: 'submitted' });
    // The dashboard text is pasted without the header that a handover gets, and the callback
    // receives the same prompt.
    expect([target.typed, prompts]).toEqual([['\x1b[200~Go on\x1b[201~', '\r'], ['Go on']]);

    await target.show('done', '❯ Go on', '● I went on.');
    target.session.pendingSubmit = false;
    // This capture stores the reply together with the request id, which is what `handoffReport`
    // searches for.
    await results.captureDashboardTurn(target.session, workSeq);
    const { generation } = target.session;
    expect(results.handoffReport('target', generation, request.requestId)).toMatchObject({
      agent: 'target',
      text: 'I went on.',
      partial: false,
    });
  });

  test('is refused for a screen that has changed, and with keys in it', async () => {
    const request = reply();
    // The request above still holds the signature of the earlier screen, so it no longer matches.
    await target.show('idle', '● Something else.');
    const send = (sent: DashboardReplyRequest) =>
      results.sendDashboardReply(sent, target.session, workSeq, () => {});
    const error = 'The terminal prompt changed. Review it before sending.';
    expect(await send(request)).toEqual({ ok: false, outcome: 'rejected', error });
    // This reply is built for the current screen, so only the control character in its text can be
    // the reason for the refusal.
    expect(await send(reply({ text: 'a\x03' }))).toMatchObject({ outcome: 'rejected' });
    expect(target.typed).toEqual([]);
  });
});
