import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import type { WorkspaceSession } from '../../../shared/workspace';
import { focusUnlessTyping } from '../focusUnlessTyping';
import type { PersistentTermSession } from '../persistentTermSession';
import { useTerminalServices } from '../services';

const LAYOUT_SETTLES_MS = 60;

interface ShownSession {
  session: WorkspaceSession;
  isActive: boolean;
  isVisible: boolean;
}

/** Shows the session's terminal in the viewport; the first pane of a session also starts its program. */
export function useTerminal(
  viewport: RefObject<HTMLElement | null>,
  shown: ShownSession,
): RefObject<PersistentTermSession | null> {
  const { terminals, sessions } = useTerminalServices();
  const terminal = useRef<PersistentTermSession>(null);
  const latest = useRef(shown);
  latest.current = shown;
  const { session, isActive, isVisible } = shown;
  const { id, agentType } = session;

  useLayoutEffect(() => {
    const element = viewport.current;
    if (!element) return;
    const own = terminals.showIn(element, latest.current.session);
    terminal.current = own;
    own.onOscCwdChange = (folder) => sessions.changeFolder(id, folder);
    own.onStart = (answer) => sessions.noteStart(id, answer);
    // A pane that goes away before it is drawn leaves the start to the next one.
    const cancelStart = onNextFrame(async () => {
      own.wrap.fitAndSync();
      const hasStarted = await own.start(latest.current.session);
      if (hasStarted && latest.current.isActive) focusUnlessTyping(own);
    });
    return () => {
      cancelStart();
      own.leave(element);
    };
  }, [viewport, terminals, sessions, id]);

  useEffect(() => terminal.current?.wrap.setAgentType(agentType), [agentType]);

  // A program that has just started may have begun at another size.
  const isStarting = session.lastStatus === 'starting';
  useEffect(() => {
    if (!isStarting) terminal.current?.wrap.fitAndSync();
  }, [isStarting]);

  useEffect(() => {
    if (!isVisible || !isActive) return;
    const timer = setTimeout(
      () => terminal.current && focusUnlessTyping(terminal.current),
      LAYOUT_SETTLES_MS,
    );
    return () => clearTimeout(timer);
  }, [isVisible, isActive]);

  return terminal;
}

const HIDDEN_MS = 100;

/**
 * Acts when the layout stands; a moment later where nothing is drawn, as in a minimised window. Returns what cancels
 * it.
 */
function onNextFrame(action: () => void): () => void {
  const cancel = () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
  const act = () => {
    cancel();
    action();
  };
  const frame = requestAnimationFrame(act);
  const timer = setTimeout(act, HIDDEN_MS);
  return cancel;
}
