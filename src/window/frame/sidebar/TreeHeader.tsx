import { useAtom, useAtomValue } from 'jotai';
import { CircleHelp, Plus, SlidersHorizontal } from 'lucide-react';
import { useRef } from 'react';
import { say, t } from '../../../shared/language';
import { ALL_TERMINAL_CARD_ITEMS } from '../../../shared/settings/optionalItems';
import { IconButton, Menu, MenuDivider, MenuHeading, MenuItem } from '../../../ui';
import { registeredSessionsAtom } from '../../state/sessions/sessionLists';
import { useFrameActions } from '../actions';
import { openMenuAtom } from '../cells';
import { toggleItem } from '../optionalItems';
import { DEFAULT_TERMINAL_CARD_ITEMS, terminalCardItemsAtom } from './cardItems';

export function TreeHeader() {
  const { handleOpenPanelOverview, openNewSession } = useFrameActions();
  const count = useAtomValue(registeredSessionsAtom).length;
  return (
    <div className="sidebar-heading" data-tour-target="sidebar-projects">
      <h2>
        {say('PROJECTS & TERMINALS (')}
        {count})
      </h2>
      <div className="sidebar-tools">
        {handleOpenPanelOverview && (
          <IconButton
            label={t('guides.panelBtn.title')}
            icon={<CircleHelp />}
            data-testid="panel-guide-sidebar"
            onClick={() => handleOpenPanelOverview('sidebar')}
          />
        )}
        <CardMenu />
        <IconButton
          label={say('New Agent Terminal Session (⌘N)')}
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
  const [openMenu, setOpenMenu] = useAtom(openMenuAtom);
  const visible = useAtomValue(terminalCardItemsAtom);
  const anchor = useRef<HTMLButtonElement>(null);
  const isOpen = openMenu === 'terminal-card';
  const save = (items: readonly string[]) => persistWorkbenchArraySetting('terminal_card_items', [...items]);
  const handleToggleTerminalCardItem = (id: string) => save(toggleItem(visible, id, ALL_TERMINAL_CARD_ITEMS));
  const handleResetTerminalCardItems = () => save(DEFAULT_TERMINAL_CARD_ITEMS);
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
