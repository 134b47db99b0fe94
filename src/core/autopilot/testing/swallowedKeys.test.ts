/*
 * Checks against real terminal processes that a run recovers when the agent swallows a key. Each
 * case starts a goal for its own terminal, waits until the first key has been logged, and calls a
 * sweep a set time later. The run must then complete, and the log must show exactly one repeated
 * key. The model is scripted: it gives each agent one step, approves permissions, and fails on
 * whatever else it is asked, so the recovery works by itself.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, test, vi } from 'vitest';
import { installAgentTools } from '../../../../test/standins/agentTools';
import { readIfThere } from '../../../node/readIfThere';
import { withoutChat } from '../../terminals/testing/scriptedAutopilot';
import { eventually, TestTerminals } from '../../terminals/testing/testTerminals';
import { AutopilotController } from '../controller';
import { questionOf } from './goalBench';
import { type ModelAnswer, type ModelRequest, ScriptedModel } from './scriptedModel';

// Real terminals, the stand-in agent and the real clock. bench/autopilot/swallowedKeys.mjs tries every moment.
const MOMENTS_MS = (process.env.PELM_SWEEP_MOMENTS ?? '1500').split(',').map(Number);
const pasted = (text: string) => `\x1b[200~${text}\x1b[201~`;
/**
 * `first` tells that the key to be swallowed has arrived, and `all` is the whole input once the
 * run is over. For the approval "\r1" meets `first`, and "\r11" meets `all`: one answer lost, one
 * taken. `first` has no end mark, so it still matches if the second key is already there.
 */
const STEPS = {
  Enter: { text: 'tidy up and miss the Enter', first: /^\r/, all: /^\r\r$/ },
  // An agent that is slow on a busy machine gets its Enter again before it asks.
  approval: { text: 'run ls and miss the answer', first: /^\r+1/, all: /^\r+11$/ },
};

let terminals: TestTerminals;
const steps = new Map<string, string>();

beforeAll(async () => {
  const model = Object.assign(new ScriptedModel(), { answer, latencyMs: 300 });
  vi.stubEnv('AGENT_INPUT_LOG', 'typed');
  terminals = new TestTerminals({
    createAutopilot: (services) =>
      withoutChat(
        () =>
          new AutopilotController({
            ...services,
            complete: (request) => model.complete(request),
            runToolLoop: (request) => model.runToolLoop(request),
          }),
      ),
  });
  installAgentTools(join(terminals.userData, 'tools', 'bin'));
  await terminals.manager.ensureHookBridgeReady();
});
afterAll(async () => {
  await terminals.close();
  vi.unstubAllEnvs();
});

/** One step for each agent. The recovery has to do without a model. */
function answer(request: ModelRequest): ModelAnswer {
  const question = questionOf(request);
  if (question === 'permission') return { decision: 'approve' };
  if (question === 'completion') return { status: 'completed' };
  if (question !== 'turn') return new Error('down');
  // The agent is known only from this line of the prompt; its id leads to its step in `steps`.
  const id = /^- Triggering agent: (\S+)/m.exec(request.userText)?.[1] ?? '';
  // Once anything has been typed there is no more work to give. Without this the same step would
  // be assigned after every turn.
  return typedInto(id) ? { action: 'none' } : { action: 'answer', answer: steps.get(id) };
}

const typedInto = (id: string) => readIfThere(join(terminals.home, id, 'typed.agy')) ?? '';
/**
 * Only the first paste is taken out. A text typed twice would leave its second paste behind, and
 * `all` would not match.
 */
const keysInto = (id: string, text: string) => typedInto(id).replace(pasted(text), '');

/**
 * Every moment is combined with every step; the default gives "Enter-1500" and "approval-1500".
 */
const cases = MOMENTS_MS.flatMap((ms) => Object.entries(STEPS).map(([key, step]) => ({ key, ms, ...step })));

// The cases run side by side, so each has its own id, folder and project, and uses the `expect` of
// its own test context.
test.concurrent.for(cases)(
  'the run goes on when its first $key is swallowed, and a sweep comes $ms ms later',
  async ({ key, ms, text, first, all }, { expect }) => {
    const { manager } = terminals;
    const id = `${key}-${ms}`;
    steps.set(id, text);
    mkdirSync(join(terminals.home, id));
    terminals.create(id, {
      agentType: 'agy',
      autoStartAgent: true,
      cwd: join(terminals.home, id),
      projectId: id,
    });
    await eventually(() => manager.getSession(id)?.monitor.inputBox() !== undefined);
    // An input box alone is not enough: the goal starts only when the terminal also counts as
    // waiting for input.
    await eventually(() => manager.getSessionStatus(id) === 'waiting_input');
    await manager.goals.startAutopilotGoal({
      goal: 'Tidy up',
      projectId: id,
      participants: [{ sessionId: id }],
    });

    // The delay is counted from the key's arrival, not from the start of the goal, which varies
    // with the machine.
    await eventually(() => first.test(keysInto(id, text)));
    await sleep(ms);
    // Only this case's terminal is swept; a sweep of all would reach the others at moments they do
    // not test.
    const own = manager.autopilot.adapters().filter((adapter) => adapter.id === id);
    manager.autopilot.getAutopilot().sweep(own);

    const run = () => manager.goals.listAutopilotGoals().find(({ projectId }) => projectId === id);
    await expect.poll(() => run()?.status).toBe('completed');
    expect(keysInto(id, text)).toMatch(all);
  },
);
