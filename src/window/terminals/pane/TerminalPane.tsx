/*
 * Puts header, search bar and viewport of one session together. useTerminal places the long-lived
 * terminal into the viewport and returns a ref to it, through which focus and search reach the
 * terminal. The query and whether the search is open are state of this pane and go with it.
 */
import { atom, useAtomValue } from 'jotai';
import { useRef, useState } from 'react';
import { resolveTerminalTheme } from '../../../shared/settings/terminalThemes';
import { classNames, goalColorVariables, Part } from '../../../ui';
import { useFrameActions } from '../../frame/actions';
import { sessionActiveGoalMapAtom } from '../../frame/cells';
import type { TerminalPaneSlot } from '../../frame/mainStage/TerminalStage';
import { sectionOf, settingsAtom } from '../../state/settings';
import { focusUnlessTyping } from '../focusUnlessTyping';
import { PaneHeader } from './PaneHeader';
import { SearchBar } from './SearchBar';
import './TerminalPane.css';
import { useTerminal } from './useTerminal';

/**
 * Derived from the settings, so panes follow a change of theme without being told.
 */
const terminalThemeAtom = atom((get) => resolveTerminalTheme(sectionOf(get(settingsAtom), 'terminal').theme));

/** One terminal with its header. The terminal itself lives on when the pane goes. */
export const TerminalPane: TerminalPaneSlot = ({ session, isActive, isVisible, isShown }) => {
  const { handleSelectSession } = useFrameActions();
  const goal = useAtomValue(sessionActiveGoalMapAtom).get(session.id);
  const { appearance, palette } = useAtomValue(terminalThemeAtom);
  const viewport = useRef<HTMLDivElement>(null);
  const terminal = useTerminal(viewport, { session, isActive, isVisible });
  const [isSearching, setSearching] = useState(false);
  // Outlives the search bar: opening the search again shows the last query.
  const [query, setQuery] = useState('');
  const status = session.lastStatus ?? 'starting';
  const isAsking = status === 'waiting_permission' || status === 'needs_attention';
  // The ref is empty until the terminal has been placed, and the call then does nothing.
  const focus = () => terminal.current?.wrap.focus();
  const closeSearch = () => {
    terminal.current?.wrap.keepMatch(query);
    setSearching(false);
  };
  return (
    <section
      aria-label={session.title}
      className={classNames('terminal-pane', isActive && 'active', isAsking && 'asking', goal && 'in-goal')}
      style={goal && goalColorVariables(goal.colorKey)}
      data-session-id={session.id}
      data-goal-tag={goal?.tag}
      data-goal-color={goal?.colorKey}
      onMouseDown={() => {
        // Any press in the pane selects its session, unless a child stops the event, as the search
        // bar does.
        handleSelectSession(session.id);
        // The browser moves the focus itself once the mousedown handlers are done, which could
        // undo a focus set right here; hence the wait for a frame.
        requestAnimationFrame(() => terminal.current && focusUnlessTyping(terminal.current));
      }}
    >
      {isShown && (
        <Part>
          <PaneHeader
            session={session}
            status={status}
            isAsking={isAsking}
            goal={goal}
            onFocus={focus}
            onSearch={() => (isSearching ? closeSearch() : setSearching(true))}
          />
        </Part>
      )}
      {isSearching && (
        <SearchBar
          query={query}
          onChange={setQuery}
          onFind={(text) => terminal.current?.wrap.findNext(text)}
          onClose={() => {
            // React removes the field only after this handler, so the keyboard is already in the
            // terminal when the field goes.
            closeSearch();
            focus();
          }}
        />
      )}
      <div
        ref={viewport}
        className="pane-viewport"
        data-appearance={appearance}
        style={{
          '--terminal-ground': palette.background,
          '--terminal-cursor': palette.cursor,
          colorScheme: appearance,
        }}
      />
    </section>
  );
};
