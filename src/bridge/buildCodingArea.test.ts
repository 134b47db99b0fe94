import { expect, it, vi } from 'vitest';
import type { GoalRun } from '../shared/autopilot/goalRuns';
import { MENU_READY } from '../shared/contract/members';
import { buildCodingArea } from './buildCodingArea';

/** The page's end of a wire that keeps what goes to the core. */
function openTestPort(answer?: unknown) {
  const sent: unknown[][] = [];
  const listeners = new Set<(...payload: unknown[]) => void>();
  const area = buildCodingArea({
    request: async (name, args) => {
      sent.push([name, ...args]);
      return answer;
    },
    tell: (name, args) => void sent.push([name, ...args]),
    subscribe: (_name, listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    stream: () => () => {},
  });
  const call = (name: string, ...args: unknown[]) =>
    Reflect.apply(area[name] ?? expect.fail(name), area, args);
  return {
    sent,
    call,
    emit: (payload: unknown) => {
      for (const listener of listeners) listener(payload);
    },
  };
}

it.each([
  ['writePty', ['a', 'ls\r'], [{ sessionId: 'a', data: 'ls\r' }]],
  ['openPersonaWindow', ['kest-arm'], [{ persona: 'kest-arm' }]],
  [
    'openPersonaWindow',
    ['kest-arm', { menuAction: 'about' }],
    [{ persona: 'kest-arm', menuAction: 'about' }],
  ],
  ['resetSettingPath', [], [{}]],
  ['getWorktreeOverview', ['/app'], [{ projectPath: '/app', force: false }]],
  ['notifyProjectsChanged', ['an event'], []],
  ['getAgentResult', ['a', 'reply'], ['a', 'reply']],
])('%s called with %j sends %j', (member, args, expected) => {
  const { sent, call } = openTestPort();
  call(member, ...args);
  expect(sent).toEqual([[member, ...expected]]);
});

it('tells each subscriber to menu actions, and the core that there is one', () => {
  const { sent, call, emit } = openTestPort();
  const heard: unknown[] = [];
  const unsubscribe = call('onAppMenuAction', (action: unknown) => heard.push(`first ${action}`));
  call('onAppMenuAction', (action: unknown) => heard.push(`second ${action}`));
  emit('about');
  unsubscribe();
  unsubscribe();
  emit('settings');
  expect(sent).toEqual([[MENU_READY], [MENU_READY]]);
  expect(heard).toEqual(['first about', 'second about', 'second settings']);
});

it('hands a clean-up the reports of its own request, for as long as that runs', async () => {
  const { sent, call, emit } = openTestPort();
  const heard: unknown[] = [];
  const answer = call('executeCleanGit', {}, (progress: unknown) => heard.push(progress));
  const requestId = sent[0]?.[2];
  emit({ requestId: 'another', progress: 1 });
  emit({ requestId, progress: 2 });
  await answer;
  emit({ requestId, progress: 3 });
  expect(heard).toEqual([2]);
});

it('puts the goal runs together from those that changed, and asks when one is unknown', async () => {
  const [old, fresh, changed] = [{ id: 'old' }, { id: 'new' }, { id: 'new', status: 'stopped' }].map(
    (run) => ({ ...run, commands: [] }),
  );
  const { sent, call, emit } = openTestPort([fresh, old]);
  const heard: unknown[] = [];
  call('onAutopilotGoalRunsUpdated', (runs: unknown) => heard.push(runs));
  emit({ order: ['new', 'old'], changed: [fresh] });
  await vi.waitFor(() => expect(heard).toHaveLength(1));
  emit({ order: ['new', 'old'], changed: [changed] });
  emit({ order: [], changed: [] });
  expect(heard).toEqual([[fresh, old], [changed, old], []]);
  expect(sent).toEqual([['listAutopilotGoals']]);
});

it('keeps the commands of which only the id travels, and asks when it has missed one', async () => {
  const [first, second] = [{ id: 'first' }, { id: 'second' }];
  const { sent, call, emit } = openTestPort([]);
  const heard: GoalRun[][] = [];
  call('onAutopilotGoalRunsUpdated', (runs: GoalRun[]) => heard.push(runs));
  for (const commands of [[first], ['first', second], ['first', 'missed']])
    emit({ order: ['run'], changed: [{ id: 'run', commands }] });
  expect(heard.map(([run]) => run?.commands)).toEqual([[first], [first, second]]);
  expect(heard[1]?.[0]?.commands[0]).toBe(first);
  expect(sent).toEqual([['listAutopilotGoals']]);
});
