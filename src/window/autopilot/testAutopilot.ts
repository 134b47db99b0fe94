import type { CodingArea } from '../../shared/contract/codingArea';
import { sessionsAtom } from '../state/cells';
import { projectsAtom } from '../state/projects/projects';
import { project, session, testWindow } from '../state/testWindow';
import { followAutopilot } from './state/lists';

type Core = NonNullable<Parameters<typeof testWindow>[0]>['core'];
type Listener = (payload: unknown) => void;

/** A window with two projects and their agents, which follows the Autopilot of a core that a test plays. */
export function testAutopilot(core: Core = {}) {
  const { window, called } = testWindow({ core: { getAutopilotReport: () => [], ...core } });
  const { store } = window;
  store.set(projectsAtom, [project('shop'), project('blog')]);
  store.set(sessionsAtom, [
    session('a', 'shop', { agentType: 'claude' }),
    session('b', 'shop', { agentType: 'codex' }),
    session('ended', 'shop', { agentType: 'pi', lastStatus: 'agent_exited' }),
    session('shell', 'shop'),
    session('c', 'blog', { agentType: 'claude' }),
  ]);
  followAutopilot(window);
  const push = (event: keyof CodingArea, payload?: unknown) => {
    for (const [listener] of called(event)) (listener as Listener)(payload);
  };
  return { window, store, called, push };
}

/** A request that is answered when the test says so, the oldest first. */
export function heldRequest() {
  const waiting: Listener[] = [];
  return {
    request: () => new Promise((resolve) => waiting.push(resolve)),
    answer: (value: unknown) => waiting.shift()?.(value),
  };
}
