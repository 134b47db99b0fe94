/*
 * Renders the menu in which the user picks the status bar's items, restores the default set or
 * goes on to the workbench settings. Ticks are read from the settings atom, and a choice is
 * written back to the same list through the frame actions, so the menu holds no copy that could
 * drift. In a desktop window the list of choices is adapted to the host.
 */
import { useAtomValue } from 'jotai';
import { Settings } from 'lucide-react';
import type { RefObject } from 'react';
import { say, t } from '../../../shared/language';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import { ALL_STATUS_BAR_ITEMS, type OptionalItem } from '../../../shared/settings/optionalItems';
import { Menu, MenuDivider, MenuHeading, MenuItem } from '../../../ui';
import { getShortcutLabelAtom } from '../../state/keybindings';
import { useFrameActions } from '../actions';
import { personaAtom } from '../cells';
import { toggleItem } from '../optionalItems';
import { statusBarItemsAtom } from './visibleItems';

interface StatusBarMenuProps {
  anchor: RefObject<HTMLButtonElement | null>;
  onClose: () => void;
}

export function StatusBarMenu({ anchor, onClose }: StatusBarMenuProps) {
  const { persistWorkbenchArraySetting, onOpenSettings } = useFrameActions();
  const getShortcutLabel = useAtomValue(getShortcutLabelAtom);
  // The list of the user's choices as the settings hold it, not the narrower set of what is
  // actually drawn at the moment.
  const visible = useAtomValue(statusBarItemsAtom);
  const isHostProject = useAtomValue(personaAtom) === 'kest-desktop';
  // Passes a function of the stored list instead of a finished one, so the change is applied to
  // the list that the action hands in.
  const handleToggleStatusBarItem = (id: string) =>
    persistWorkbenchArraySetting('status_bar_items', (shown) => toggleItem(shown, id, ALL_STATUS_BAR_ITEMS));
  // Ignores the stored list altogether and replaces it with the defaults.
  const handleResetStatusBarItems = () =>
    persistWorkbenchArraySetting('status_bar_items', () => DEFAULT_SETTINGS_JSON.workbench.status_bar_items);
  // The board link is never drawn in a desktop window, so its switch is left out there. A stored
  // 'target_ssh' is not removed by that.
  const items = ALL_STATUS_BAR_ITEMS.filter(({ id }) => !isHostProject || id !== 'target_ssh');
  return (
    <Menu
      label={say('Customize Status Bar Items')}
      anchor={anchor}
      align="end"
      onClose={onClose}
      className="status-bar-menu"
    >
      <MenuHeading>{say('STATUS BAR ITEMS (SETTINGS.JSON)')}</MenuHeading>
      {items.map((item) => {
        // The item keeps its id and only its wording changes, so both personas share one stored
        // setting.
        const { label, hint } = isHostProject && item.id === 'toolchain_abi' ? hostRuntime() : item;
        return (
          <MenuItem
            key={item.id}
            checked={visible.includes(item.id)}
            hint={item.id}
            tooltip={hint}
            onSelect={() => handleToggleStatusBarItem(item.id)}
          >
            {label}
          </MenuItem>
        );
      })}
      <MenuDivider />
      <MenuItem hint={say('5 items')} onSelect={handleResetStatusBarItems}>
        {say('Reset Status Bar Defaults')}
      </MenuItem>
      <MenuItem
        icon={<Settings />}
        hint={getShortcutLabel('workbench.action.openSettings')}
        onSelect={() => onOpenSettings('workbench')}
      >
        {say('Open Workbench Settings…')}
      </MenuItem>
    </Menu>
  );
}

/**
 * A function and not a constant, so that the texts are looked up when the menu renders and not
 * once when the module loads.
 */
const hostRuntime = (): Omit<OptionalItem, 'id'> => ({
  label: t('desktop.statusbar.customizeHostRuntime'),
  hint: t('desktop.statusbar.customizeHostRuntimeHint'),
});
