/*
 * Runs the goal chat service against a scripted model server and looks at three things: the
 * answer, the chat kept in the run, and the requests that the server received. `chatWith` starts a
 * run with the one agent 'a' and returns an `ask` bound to that run, so each test only supplies
 * the model's script.
 */
import { expect, test, vi } from 'vitest';
import { callTool, hang, inTurn, type ModelScript } from '../../../../test/standins/modelServer';
import { testGateway } from '../../models/gateway.fixture';
import { Bench } from '../testing/bench';
import { steeringAlone } from '../testing/steeringAlone';
import { AutopilotGoalChatService } from './goalChat';

async function chatWith(script: ModelScript) {
  const bench = new Bench(steeringAlone);
  const run = bench.controller.startRun(await bench.open('a'));
  // The exchange with the model server and `expect.poll` need time that really passes.
  vi.useRealTimers();
  const { models, server } = await testGateway(script);
  const getAutopilot = () => bench.controller.autopilot;
  const chat = new AutopilotGoalChatService({ getAutopilot, getRecentLogEntries: () => [], models });
  return { run, chat, server, ask: (text: string) => chat.send({ goalRunId: run.id, text }) };
}

test('a reply rests on live facts, and what it proposes only waits on a card', async () => {
  // Two proposals are made, but only the second names a participant. The first gets the list of
  // valid IDs back as its tool result and makes no card.
  const { run, server, ask } = await chatWith(
    inTurn(
      callTool('get_goal_state', {}),
      callTool('propose_steer_agent', { session_id: 'nobody', instruction: 'x' }),
      callTool('propose_steer_agent', { session_id: 'a', instruction: '! rm -rf\nbuild' }),
      'I would tidy up.',
    ),
  );
  expect(await ask(' What now? ')).toMatchObject({ ok: true, message: { text: 'I would tidy up.' } });
  expect(JSON.stringify(server.requests.at(-1)?.toolResults)).toMatch(/Add a cart.*Valid IDs: a/);
  // The question is stored without its outer blanks. The instruction has lost its leading "!" and
  // its line break, so it reads 'rm -rf build'.
  expect(run.chatMessages).toMatchObject([
    { role: 'user', text: 'What now?' },
    { proposals: [{ kind: 'steer_agent', sessionId: 'a', text: 'rm -rf build', status: 'pending' }] },
  ]);
  expect(run.commands).toEqual([]);
});

test('a run that has ended makes no card, whatever the model calls', async () => {
  const { run, ask } = await chatWith(inTurn(callTool('propose_stop_goal', {}), 'It has ended.'));
  run.status = 'completed';
  expect(await ask('Stop it')).toMatchObject({ ok: true });
  // `replyOf` leaves the key out when there are no proposals, so it must be absent, not an empty
  // list.
  expect(run.chatMessages?.at(-1)).not.toHaveProperty('proposals');
});

test('a question that is stopped or fails leaves nothing behind, and blocks no other', async () => {
  const { run, chat, server, ask } = await chatWith(inTurn(hang, { status: 400, error: 'No.' }));
  const first = ask('One');
  // Waits until the first question has reached the server, so that `stop` ends a request that is
  // under way.
  await expect.poll(() => server.requests.length).toBe(1);
  expect(await ask('Two')).toMatchObject({ error: expect.stringContaining('already in progress') });
  chat.stop(run.id);
  expect(await first).toEqual({ ok: false, stopped: true, error: 'aborted' });
  expect(await ask('Three')).toMatchObject({ ok: false, error: expect.stringContaining('No.') });
  // 'Two' was refused before it was stored; 'One' and 'Three' were stored and taken out again.
  expect(run.chatMessages).toEqual([]);
});

test('a model without tools is told the state with the question', async () => {
  // Refuses any request that comes with tools, which forces the second call with the state as
  // text.
  const { server, ask } = await chatWith(({ tools }) =>
    tools.length > 0 ? { status: 400, error: 'tools are not supported' } : 'It runs.',
  );
  expect(await ask('How is it?')).toMatchObject({ ok: true, message: { text: 'It runs.' } });
  expect(server.requests.at(-1)?.user).toMatch(/Add a cart.*Developer message:\nHow is it\?/s);
});
