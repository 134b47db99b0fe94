/*
 * Feeds hand-made hook events to a real HookIntake and checks what they leave on the session: its
 * task, its told reply, and the prompts passed on to the autopilot. Sessions, monitor, result
 * service and capture are the real ones; the agent's screen, the models and the autopilot are
 * scripted. The intake looks a session up by its id, so the ScriptedAgent, which registers the
 * session when it is constructed, has to exist before the first event is sent.
 */
import { expect, test } from 'vitest';
import { BareShellCheck } from '../foreground/bareShell';
import { AgentResultService } from '../results/agentResultService';
import { ResultCapture } from '../results/resultCapture';
import { Reviewer } from '../results/reviewer';
import { LiveSessions } from '../session/ptySession';
import { ScriptedAgent } from '../testing/scriptedAgent';
import { scriptedModels } from '../testing/scriptedAutopilot';
import { HookIntake } from './hookIntake';

/**
 * Of the autopilot only the prompt text can be observed here; replies and conversation notes are
 * dropped.
 */
function intakeOf(sessions: LiveSessions, promptTold = (_prompt: string) => {}): HookIntake {
  const results = new AgentResultService(
    sessions,
    new Reviewer(scriptedModels),
    new BareShellCheck(sessions),
  );
  const capture = new ResultCapture(sessions, results);
  const autopilot = { promptTold: (_: unknown, prompt: string) => promptTold(prompt), replyTold: () => {} };
  return new HookIntake(sessions, capture, results, autopilot, { note: () => {} });
}

test('a conversation that is gone has no task, and one that was only shortened keeps it', async () => {
  const sessions = new LiveSessions();
  const intake = intakeOf(sessions);
  const { session } = new ScriptedAgent(sessions, 'a');
  const begin = (cliSessionId: string) =>
    intake.handleAgentHook({
      ...{ sessionId: 'a', agentType: 'claude', event: 'SessionStart', cliSessionId },
      at: Date.now(),
    });
  // With no conversation id known yet, the first one is merely recorded and does not count as a
  // change.
  begin('first');
  const task = { id: '1', text: 'Add a cart' };
  session.dashboardInstruction = task;
  begin('first');
  expect(session.dashboardInstruction).toBe(task);
  // 'second' differs from the recorded 'first' and comes with SessionStart, so the session begins
  // a new conversation, which drops the task.
  begin('second');
  expect(session.dashboardInstruction).toBeUndefined();
  session.monitor.dispose();
});

test("Codex may tell its answer before it reports the turn's end", async () => {
  const sessions = new LiveSessions();
  const intake = intakeOf(sessions);
  const agent = new ScriptedAgent(sessions, 'a', 'codex');
  const { session } = agent;
  await agent.show('working');
  const stop = { sessionId: 'a', agentType: 'codex', event: 'Stop' } as const;
  intake.handleAgentHook({ ...stop, reply: 'Found.', at: Date.now() });
  // The event was refused while the screen still shows work. Had it been taken, the reply would be
  // set already, as that happens synchronously.
  expect(session.toldReply).toBeUndefined();
  await agent.show('done');
  // The intake offers the same event again after 700 ms, so the reply appears by itself;
  // expect.poll waits up to 1000 ms by default.
  await expect.poll(() => session.toldReply).toBe('Found.');
  session.monitor.dispose();
});

test.each([
  ['/fix the login', ['/fix the login']],
  ['!git status', []],
])('of a turn whose beginning was not told, the end tells that %j was a task or none', (text, told) => {
  const sessions = new LiveSessions();
  const prompts: string[] = [];
  const intake = intakeOf(sessions, (prompt) => {
    prompts.push(prompt);
  });
  const { session } = new ScriptedAgent(sessions, 'a');
  // Stands for a turn whose UserPromptSubmit did not arrive, since that event would have cleared
  // the flag. The Stop carries no prompt, so what is told can only come from the command, and only
  // if it starts with a slash.
  session.runsOwnCommand = true;
  session.dashboardInstruction = { id: '1', text };
  intake.handleAgentHook({ sessionId: 'a', agentType: 'claude', event: 'Stop', at: Date.now() });
  expect(prompts).toEqual(told);
  session.monitor.dispose();
});
