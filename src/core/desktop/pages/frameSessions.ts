import type { PageMessage } from '../page/port';
import type { LayerMessage } from '../page/types';
import type { Session } from '../protocol/connection';
import type { FrameTree } from './frameTree';
import { installFrameScripts, LAYER_BINDING, PORT_BINDING } from './pageScripts';

/** One run of a script in one frame. */
export interface World {
  session: Session;
  contextId: number;
}

export interface FrameMessages {
  fromPage(message: PageMessage, frameId: string, world: World): void;
  fromLayer(message: LayerMessage, frameId: string, world: World): void;
}

/**
 * Follows a page and all its frames, and tells what their scripts say together with the frame that says it. Frames
 * from other addresses live in other processes and have sessions of their own.
 */
export function followFrames(session: Session, frames: FrameTree, messages: FrameMessages): void {
  const frameOfContext = new Map<number, string>();
  frames.follow(session);
  session.on('Runtime.executionContextCreated', ({ context }) => {
    frameOfContext.set(context.id, context.auxData.frameId);
  });
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
    frameOfContext.delete(executionContextId);
  });
  session.on('Runtime.executionContextsCleared', () => frameOfContext.clear());
  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId: contextId }) => {
    const frameId = frameOfContext.get(contextId) ?? '';
    const world = { session, contextId };
    if (name === PORT_BINDING) messages.fromPage(JSON.parse(payload), frameId, world);
    if (name === LAYER_BINDING) messages.fromLayer(JSON.parse(payload), frameId, world);
  });
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const frame = session.connection.session(sessionId);
    if (targetInfo.type === 'worker') {
      frame.send('Runtime.runIfWaitingForDebugger').catch(() => {});
      return;
    }
    followFrames(frame, frames, messages);
    // It may be gone already.
    installFrameScripts(frame).catch(() => {});
  });
  session.on('Target.detachedFromTarget', ({ sessionId }) => session.connection.drop(sessionId));
}
