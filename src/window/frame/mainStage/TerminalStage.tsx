/*
 * Draws the shown terminals in one row or two, and keeps others mounted in a hidden place. The ids
 * come from the session lists, and each `SessionPane` looks up its own record, so a change to one
 * session need not redraw the rest. A terminal is visible only if it has a place on the stage, the
 * coding view is open and the terminals pane shows. With no terminal to show, `NoTerminals` says
 * what can be done next.
 */
import { Allotment, type AllotmentHandle } from 'allotment';
import { atom, useAtomValue } from 'jotai';
import { Plus } from 'lucide-react';
import { type ComponentType, memo, type ReactNode, useLayoutEffect, useMemo, useRef } from 'react';
import { say, t } from '../../../shared/language';
import type { WorkspaceSession } from '../../../shared/workspace';
import { Button, EmptyStage } from '../../../ui';
import {
  activeSessionIdAtom,
  isWorkspaceLoadedAtom,
  layoutModeAtom,
  sessionsAtom,
  workbenchViewAtom,
} from '../../state/cells';
import { activeProjectAtom } from '../../state/projects/projects';
import { effectiveVisibleIdsAtom, promptIdsAtom, registeredIdsAtom } from '../../state/sessions/sessionLists';
import { isStartingAtom } from '../../state/workspace/boot';
import { useFrameActions } from '../actions';
import { StartingNote } from '../StartingNote';
import './TerminalStage.css';
import { useArrived } from './useArrived';

/** Draws one terminal. Its program and its text live on while it is out of sight or moves to another place. */
export type TerminalPaneSlot = ComponentType<{
  session: WorkspaceSession;
  isActive: boolean;
  /** It can be seen now. */
  isVisible: boolean;
  /** It has a place on the stage. */
  isShown: boolean;
}>;

/** The shown terminals stand in two rows. */
export const isGridAtom = atom(
  (get) => get(layoutModeAtom) === 'grid-4' && get(effectiveVisibleIdsAtom).length > 2,
);

/**
 * Also used by the coding workspace to work out how far a dock may squeeze the terminals.
 */
export const LEAST_ROW_HEIGHT = 100;

interface TerminalStageProps {
  TerminalPane: TerminalPaneSlot;
  isVisible: boolean;
}

/** The shown terminals side by side, and all others where nobody sees them. */
export function TerminalStage({ TerminalPane, isVisible }: TerminalStageProps) {
  const shown = useAtomValue(effectiveVisibleIdsAtom);
  const registered = useAtomValue(registeredIdsAtom);
  // Terminals without a place on the stage are drawn out of sight only once `arrived` has their
  // id; until then they are not mounted at all.
  const arrived = useArrived(useAtomValue(promptIdsAtom), registered);
  const isGrid = useAtomValue(isGridAtom);
  // Both are needed: the main stage only hides this view when another one is open, so the
  // component goes on drawing, and the pane may be hidden within the view as well.
  const isOnStage = useAtomValue(workbenchViewAtom) === 'coding-area' && isVisible;

  // Moving between the stage and the hidden place changes the parent, so React mounts the pane
  // anew in spite of its key. That is why a `TerminalPaneSlot` has to keep its program and text
  // beyond its own life.
  const pane = (id: string, isShown: boolean) => (
    <SessionPane
      key={id}
      id={id}
      TerminalPane={TerminalPane}
      isVisible={isOnStage && isShown}
      isShown={isShown}
    />
  );
  const row = (ids: readonly string[]) => <TerminalRow ids={ids}>{(id) => pane(id, true)}</TerminalRow>;
  // Two rows take the first two ids and then the rest: three terminals stand as 2 and 1, four as 2
  // and 2. `isGridAtom` asks for more than two, so the second row is never empty.
  return (
    <div className="terminal-sheets">
      {shown.length === 0 && <NoTerminals />}
      {shown.length > 0 &&
        (isGrid ? (
          // A split cannot change its direction, so this is another one.
          <Allotment key="grid" vertical proportionalLayout separator={false}>
            <Allotment.Pane minSize={LEAST_ROW_HEIGHT}>{row(shown.slice(0, 2))}</Allotment.Pane>
            <Allotment.Pane minSize={LEAST_ROW_HEIGHT}>{row(shown.slice(2))}</Allotment.Pane>
          </Allotment>
        ) : (
          row(shown)
        ))}
      <div className="terminals-out-of-sight" aria-hidden="true">
        {registered.filter((id) => arrived.has(id) && !shown.includes(id)).map((id) => pane(id, false))}
      </div>
    </div>
  );
}

/** Panes of one width, until the user moves a split handle. */
function TerminalRow({ ids, children }: { ids: readonly string[]; children: (id: string) => ReactNode }) {
  const split = useRef<AllotmentHandle>(null);
  // The number of panes at the last commit, to tell going from coming: 3 to 2 resets the widths, 2
  // to 3 does not, and an exchange of one terminal for another leaves them alone.
  const count = useRef(ids.length);
  useLayoutEffect(() => {
    // A pane that comes gets its share by itself; one that goes would leave its room to a single neighbour.
    if (ids.length < count.current) split.current?.reset();
    // Has to follow the comparison, which needs the previous number.
    count.current = ids.length;
  }, [ids.length]);
  return (
    <Allotment ref={split} proportionalLayout separator={false}>
      {ids.map((id) => (
        <Allotment.Pane key={id} minSize={120}>
          <div className="terminal-sheet">{children(id)}</div>
        </Allotment.Pane>
      ))}
    </Allotment>
  );
}

interface SessionPaneProps extends TerminalStageProps {
  id: string;
  isShown: boolean;
}

/**
 * The stage makes all its pane elements anew each time it is drawn; `memo` spares those whose
 * props are the same. It works because they are plain values and a component that does not change.
 */
const SessionPane = memo(function SessionPane({ id, TerminalPane, isVisible, isShown }: SessionPaneProps) {
  // Kept for as long as the id is the same, since a new atom in each drawing would mean a new
  // subscription each time. Its value is the session's own object, so the pane is drawn again only
  // when that object is replaced.
  const sessionAtom = useMemo(
    () => atom((get) => get(sessionsAtom).find((session) => session.id === id)),
    [id],
  );
  const session = useAtomValue(sessionAtom);
  // The active session can be one without a place on the stage; its pane must not count as active
  // there.
  const isActive = useAtomValue(activeSessionIdAtom) === id && isShown;
  // The ids and the records come from different atoms, so an id may have no session; nothing is
  // drawn for it.
  if (!session) return null;
  return <TerminalPane session={session} isActive={isActive} isVisible={isVisible} isShown={isShown} />;
});

/**
 * Tells three cases apart, in this order: the workspace is not ready, there is an active project,
 * there is none.
 */
function NoTerminals() {
  const { openNewSession, onOpenProjectHub } = useFrameActions();
  const project = useAtomValue(activeProjectAtom);
  const isStarting = useAtomValue(isStartingAtom);
  const isLoaded = useAtomValue(isWorkspaceLoadedAtom);
  // An empty list means nothing yet at this point, so neither invitation is shown. The place stays
  // blank, with a note only while `isStarting` holds.
  if (isStarting || !isLoaded) {
    return <div className="terminal-sheet-empty">{isStarting && <StartingNote />}</div>;
  }
  // The new terminal is asked for by the project's id, so it belongs to the project that the text
  // names.
  if (project) {
    return (
      <div className="terminal-sheet-empty">
        <EmptyStage
          heading={say('No Active Coding Agent Sessions')}
          action={
            <Button
              look="primary"
              size="large"
              icon={<Plus />}
              onClick={() => openNewSession(undefined, project.id)}
            >
              {t('navigation.newTerminal')}
            </Button>
          }
        >
          {say('Start a terminal for ')}
          <code>{project.name}</code>
          {say('.')}
        </EmptyStage>
      </div>
    );
  }
  // Without an active project a terminal would have nowhere to belong, so the button leads to the
  // project hub instead.
  return (
    <div className="terminal-sheet-empty">
      <EmptyStage
        heading={say('No projects registered')}
        action={
          <Button
            look="primary"
            size="large"
            icon={<Plus />}
            tooltip={say('Open Project Hub to create, import, or manage IPC projects')}
            onClick={() => onOpenProjectHub(true)}
          >
            {say('New / Import Project…')}
          </Button>
        }
      >
        {say(
          'Create or import a project in Project Hub first. Both the sidebar and Project Hub share the same project list.',
        )}
      </EmptyStage>
    </div>
  );
}
