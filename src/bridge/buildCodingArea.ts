import { EVENT_NAMES, MENU_READY, MESSAGE_NAMES, REQUEST_NAMES } from '../shared/contract/members';
import { cleanGitMembers } from './cleanGit';
import type { CorePort } from './corePort';
import { goalRunMembers } from './goalRuns';
import { packArguments } from './packedMembers';

type Callback = (...payload: unknown[]) => unknown;
type Subscribe = (callback: Callback) => () => void;

/**
 * Builds the object through which a window page reaches the core. The page knows it as `CodingArea`; here
 * every member is made from the contract's lists.
 */
export function buildCodingArea(port: CorePort): Record<string, (...args: never[]) => unknown> {
  const requests = REQUEST_NAMES.map((name) => [
    name,
    (...args: unknown[]) => port.request(name, packArguments(name, args)),
  ]);
  const messages = MESSAGE_NAMES.map((name) => [
    name,
    (...args: unknown[]) => port.tell(name, packArguments(name, args)),
  ]);
  const events = EVENT_NAMES.map((name) => [
    name,
    (callback: Callback) => port.subscribe(name, (...payload) => void callback(...payload)),
  ]);
  return {
    ...Object.fromEntries([...requests, ...messages, ...events]),
    ...cleanGitMembers(port),
    ...goalRunMembers(port),
    onPtyData: terminalOutput(port),
    onAppMenuAction: menuActions(port),
  };
}

/** Output flows as fast as the callbacks take it: a promise that one answers holds the next part back. */
function terminalOutput(port: CorePort): Subscribe {
  const listeners = new Set<Callback>();
  port.stream('onPtyData', async (sessionId, data) => {
    await Promise.all([...listeners].map((listener) => listener({ sessionId, data })));
  });
  return (callback) => {
    const listener = async (output: unknown) => callback(output);
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };
}

/** A page that listens to menu actions can act on what the core has kept for it. */
function menuActions(port: CorePort): Subscribe {
  return (callback) => {
    const unsubscribe = port.subscribe('onAppMenuAction', (action) => void callback(action));
    port.tell(MENU_READY, []);
    return unsubscribe;
  };
}
