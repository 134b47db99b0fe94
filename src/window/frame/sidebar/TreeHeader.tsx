/*
 * Heads the project tree with the number of registered sessions, a guide button, the menu for the
 * card items and the button for a new session. The menu reads the chosen items from the same atom
 * as the cards and writes them through persistWorkbenchArraySetting, so the check marks and the
 * cards follow one list.
 */
import { useAtom, useAtomValue } from 'jotai';
import { Plus, SlidersHorizontal } from 'lucide-react';
import { useRef } from 'react';
import { withShortcut } from '../../../shared/keymap/display';
import { say, t } from '../../../shared/language';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import { ALL_TERMINAL_CARD_ITEMS } from '../../../shared/settings/optionalItems';
import { IconButton, Menu, MenuDivider, MenuHeading, MenuItem } from '../../../ui';
import { getShortcutLabelAtom } from '../../state/keybindings';
import { registeredSessionsAtom } from '../../state/sessions/sessionLists';
import { useFrameActions } from '../actions';
import { openMenuAtom } from '../cells';
import { toggleItem } from '../optionalItems';
import { PanelGuideButton } from '../PanelGuideButton';
import { terminalCardItemsAtom } from './cardItems';

export function TreeHeader() {
  const { openNewSession } = useFrameActions();
  const count = useAtomValue(registeredSessionsAtom).length;
  // The label text below has ⌘N written into it, so withShortcut gets that piece together with the
  // command's current shortcut label.
  const shortcut = useAtomValue(getShortcutLabelAtom)('workbench.action.terminal.new');
  return (
    <div className="sidebar-heading" data-tour-target="sidebar-projects">
      <h2>
        {say('PROJECTS & TERMINALS (')}
        {count})
      </h2>
      <div className="sidebar-tools">
        <PanelGuideButton panelId="sidebar" testId="panel-guide-sidebar" />
        <CardMenu />
        <IconButton
          label={withShortcut(say('New Agent Terminal Session (⌘N)'), '⌘N', shortcut)}
          icon={<Plus />}
          data-tour-target="new-agent-session-btn"
          onClick={() => openNewSession()}
        />
      </div>
    </div>
  );
}

/** Chooses what the terminal cards tell. */
function CardMenu() {
  const { persistWorkbenchArraySetting } = useFrameActions();
  // The atom holds the name of one open menu or null, so opening this menu takes the place of
  // another that is kept there.
  const [openMenu, setOpenMenu] = useAtom(openMenuAtom);
  const visible = useAtomValue(terminalCardItemsAtom);
  const anchor = useRef<HTMLButtonElement>(null);
  const isOpen = openMenu === 'terminal-card';
  // Hands over a function of the shown ids, not a finished list built from this render. With a, b,
  // c as the full order, switching on a in [c] gives [a, c], and switching off c then gives [a].
  // Switching on rebuilds the list from the full order, so an id unknown there is dropped;
  // switching off merely filters and keeps it.
  const handleToggleTerminalCardItem = (id: string) =>
    persistWorkbenchArraySetting('terminal_card_items', (shown) =>
      toggleItem(shown, id, ALL_TERMINAL_CARD_ITEMS),
    );
  // Ignores the current list and writes the default one through the same path as a toggle.
  const handleResetTerminalCardItems = () =>
    persistWorkbenchArraySetting(
      'terminal_card_items',
      () => DEFAULT_SETTINGS_JSON.workbench.terminal_card_items,
    );
  // The button is also the menu's anchor, which is why it holds the ref. A press on it closes the
  // menu if this one is open and otherwise replaces whatever name the atom holds.
  return (
    <>
      <IconButton
        ref={anchor}
        label={t('terminalCard.customizeBtn')}
        icon={<SlidersHorizontal />}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpenMenu(isOpen ? null : 'terminal-card')}
      />
      {isOpen && (
        <Menu label={t('terminalCard.title')} anchor={anchor} onClose={() => setOpenMenu(null)}>
          <MenuHeading>{t('terminalCard.title')}</MenuHeading>
          {ALL_TERMINAL_CARD_ITEMS.map((item) => (
            <MenuItem
              key={item.id}
              checked={visible.includes(item.id)}
              tooltip={item.hint}
              onSelect={() => handleToggleTerminalCardItem(item.id)}
            >
              {item.label}
            </MenuItem>
          ))}
          <MenuDivider />
          <MenuItem onSelect={handleResetTerminalCardItems}>{t('terminalCard.resetDefaults')}</MenuItem>
        </Menu>
      )}
    </>
  );
}
