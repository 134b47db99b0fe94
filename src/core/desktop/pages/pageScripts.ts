import { randomUUID } from 'node:crypto';
import layerSource from '../page/layer?script';
import openSource from '../page/open?script';
import portSource from '../page/port?script';
import stoppedKeysSource from '../page/stoppedKeys?script';
import type { Session } from '../protocol/connection';

/** Scripts of the layer run beside the page's own in a world of their own, which page code cannot look into. */
export const LAYER_WORLD = 'desktop-layer';

const unguessable = randomUUID();
export const PORT_BINDING = `port-${unguessable}`;
export const LAYER_BINDING = `layer-${unguessable}`;
export const RECEIVER = `receiver-${unguessable}`;
/** The page's worker that carries long texts; any other worker has another name. */
export const COURIER = `courier-${unguessable}`;
/** Page code never sees this name: it stands in the layer's own world. */
export const LAYER_COMMANDS = 'layerCommands';

const LAYER_NAMES = JSON.stringify({ binding: LAYER_BINDING, commands: LAYER_COMMANDS });
/** In a function, since the page may have a variable of the same name. */
const MAIN_WORLD = `(() => {
${openSource};script.refuseOpen();
${stoppedKeysSource};script.guardStoppedKeys();
})();`;
const PORT_NAMES = JSON.stringify({ binding: PORT_BINDING, receiver: RECEIVER, courier: COURIER });

/** Prepares a page so that the layer's scripts run in it, and in its frames, before the first of their own. */
export async function installPageScripts(session: Session, bridge: string): Promise<void> {
  await Promise.all([
    session.send('Runtime.addBinding', { name: PORT_BINDING }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: portScript(bridge) }),
    installFrameScripts(session, ['iframe', 'worker']),
  ]);
}

/** A frame from elsewhere lives in another process, which never gets the port's binding: not even for a moment. */
export async function installFrameScripts(session: Session, follow = ['iframe']): Promise<void> {
  await Promise.all([
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    // To place an error, the browser compiles the whole script again that made it: too dear while a page comes up.
    session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    session.send('Runtime.addBinding', { name: LAYER_BINDING, executionContextName: LAYER_WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: MAIN_WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `{${layerSource};script.startLayer(${LAYER_NAMES})}`,
      worldName: LAYER_WORLD,
    }),
    session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: follow.map((type) => ({ type })),
    }),
    session.send('Runtime.runIfWaitingForDebugger'),
  ]);
}

function portScript(bridge: string): string {
  return `(() => {
${portSource}
const port = script.openPort(${PORT_NAMES});
if (port) ((port) => {
${bridge}
})(port);
})();`;
}
