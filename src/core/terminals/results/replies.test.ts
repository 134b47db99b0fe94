/*
 * Checks which text becomes an agent's reply and when it counts as the answer to a message from
 * the dashboard. Each test puts a scripted agent's screen and state in place, captures the turn
 * and reads the result back through the service. Messages from the dashboard are followed by the
 * events that the agent's tool would report, since these decide whether the capture still belongs
 * to the message.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { BareShellCheck } from '../foreground/bareShell';
import { LiveSessions } from '../session/ptySession';
import { ScriptedAgent } from '../testing/scriptedAgent';
import { scriptedModels } from '../testing/scriptedAutopilot';
import { AgentResultService } from './agentResultService';
import { Reviewer } from './reviewer';
import { dashboardReplyTarget } from './screenTarget';

let sessions: LiveSessions;
let results: AgentResultService;
let agent: ScriptedAgent;

beforeEach(() => {
  sessions = new LiveSessions();
  // The real shell check runs here, on the same sessions as the service.
  results = new AgentResultService(sessions, new Reviewer(scriptedModels), new BareShellCheck(sessions));
  agent = new ScriptedAgent(sessions, 'a');
});
afterEach(() => agent.session.monitor.dispose());

/**
 * Reads the work counter through a function, as the service expects, so that it can be read again
 * during the capture.
 */
const capture = (session = agent.session) =>
  results.captureDashboardTurn(session, () => session.monitor.getWorkSeq());

test('a reply is what the tool told, and only otherwise what the screen shows', async () => {
  await agent.show('done', '❯ look', '● The end of it.');
  expect(await capture()).toMatchObject({ fullText: 'The end of it.', quality: 'detected' });
  // The told text is longer than what the screen shows, so the result reveals which of the two was
  // taken.
  agent.session.toldReply = 'All of it.\n\nThe end of it.';
  expect(await capture()).toMatchObject({ fullText: 'All of it.\n\nThe end of it.', partial: false });
  // A capture that the user asks for gives the told text too, although the screen still shows only
  // its last line.
  expect(await results.capture('a', 'reply')).toMatchObject({ text: 'All of it.\n\nThe end of it.' });
});

test('an unchanged reply stays the same one until another turn gives it again', async () => {
  await agent.show('done', '❯ look', '● Done.');
  const first = await capture();
  // Same screen and same turn give the same id, so nothing downstream sees a new reply.
  expect((await capture())?.id).toBe(first?.id);
  // Ends the turn without any change on the screen. The text stays "Done.", but the next capture
  // gets a new id.
  results.invalidateHandoff(agent.session);
  const second = await capture();
  expect(second?.id).not.toBe(first?.id);
  expect(results.latestReply('a', agent.session.generation)).toBe(second);
  // A reply belongs to one agent launch and is not given out for another generation of the same
  // terminal.
  expect(results.latestReply('a', 'older')).toBeUndefined();
});

test('a long reply keeps its beginning whole and its end at hand', async () => {
  await agent.show('done');
  // 65,537 characters, one over the limit of the full text. The final `b` is cut off, and the
  // shorter `text` ends after 24,000.
  agent.session.toldReply = `${'a'.repeat(65_536)}b`;
  const reply = await capture();
  expect(reply).toMatchObject({ partial: true, truncated: true, text: 'a'.repeat(24_000) });
  expect(reply?.fullText).toHaveLength(65_536);
});

test('nothing is taken while the agent works or the user writes', async () => {
  await agent.show('working', '❯ look', '✻ Looking… (3s · esc to interrupt)');
  expect([await capture(), await results.capture('a', 'reply')]).toEqual([undefined, undefined]);
  // The recent screen may be captured while the agent works, because it does not claim to be a
  // finished reply.
  expect(await results.capture('a', 'recent')).toMatchObject({ scope: 'recent', quality: 'excerpt' });
  await agent.show('done', '❯ look', '● Done.');
  // The screen shows a finished reply again, so the draft alone prevents this capture.
  agent.session.typeDraft('and');
  expect(await capture()).toBeUndefined();
});

/** Sends a message from the dashboard as request "r". */
async function send(text: string, { session } = agent): Promise<void> {
  const readWorkSeq = () => session.monitor.getWorkSeq();
  const request = { ...dashboardReplyTarget(session, readWorkSeq()), requestId: 'r', text };
  // The request is built from the current screen just before, so it passes the checks for a
  // changed terminal.
  await results.sendDashboardReply(request, session, readWorkSeq, () => {});
  session.pendingSubmit = false;
}

/**
 * The events reported after the message, and whether the reply then counts as its answer. Without
 * `Stop` the turn is not over. A prompt after `Stop`, or a second one before it, belongs to
 * another turn and drops the message.
 */
const TURNS = [
  ['the turn that it began', ['UserPromptSubmit', 'Stop'], true],
  ['a turn that goes on', ['UserPromptSubmit'], false],
  ['a turn after it', ['UserPromptSubmit', 'Stop', 'UserPromptSubmit', 'Stop'], false],
  ['two prompts', ['UserPromptSubmit', 'UserPromptSubmit', 'Stop'], false],
] as const;

test.each(TURNS)('a message from the dashboard and %s', async (_turn, events, isAnswered) => {
  await agent.show('idle');
  const { session } = agent;
  await send('look');
  // The events come before the screen shows the answer, so the capture finds the message already
  // confirmed or dropped.
  for (const event of events) results.noteHandoffLifecycle(session, event);
  await agent.show('done', '❯ look', '● Found.');
  await capture();
  const report = results.handoffReport('a', session.generation, 'r');
  // The same reply stands on the screen in all cases; only its link to the request differs.
  expect(report?.text).toBe(isAnswered ? 'Found.' : undefined);
});

test('Codex names the prompt that it answers', async () => {
  const codex = new ScriptedAgent(sessions, 'codex', 'codex');
  await codex.show('idle');
  const { session } = codex;
  await send('look', codex);
  // An answer to another prompt is not credited to the message, and it does not drop the message
  // either: the next notification still finds it.
  results.captureCodexNotification(session, 'another', 'No.');
  expect(results.handoffReport('codex', session.generation, 'r')).toBeUndefined();
  results.captureCodexNotification(session, 'look', 'Found.');
  expect(results.handoffReport('codex', session.generation, 'r')).toMatchObject({ text: 'Found.' });
  // The common cleanup knows only the agent that `beforeEach` made.
  session.monitor.dispose();
});
