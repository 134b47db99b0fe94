import { useAtomValue } from 'jotai';
import { Settings } from 'lucide-react';
import type { RefObject } from 'react';
import { t } from '../../../shared/language';
import { ALL_STATUS_BAR_ITEMS, type OptionalItem } from '../../../shared/settings/optionalItems';
import { Menu, MenuDivider, MenuHeading, MenuItem } from '../../../ui';
import { useFrameActions } from '../actions';
import { personaAtom } from '../cells';
import { allowedDockTabsAtom } from '../docks/dockCells';
import { toggleItem } from '../optionalItems';
import { DEFAULT_STATUS_BAR_ITEMS, statusBarItemsAtom } from './visibleItems';

interface StatusBarMenuProps {
  anchor: RefObject<HTMLButtonElement | null>;
  onClose: () => void;
}

export function StatusBarMenu({ anchor, onClose }: StatusBarMenuProps) {
  const { persistWorkbenchArraySetting, onOpenSettings } = useFrameActions();
  const visible = useAtomValue(statusBarItemsAtom);
  const isHostProject = useAtomValue(personaAtom) === 'kest-desktop';
  const save = (items: readonly string[]) => persistWorkbenchArraySetting('status_bar_items', [...items]);
  const handleToggleStatusBarItem = (id: string) => save(toggleItem(visible, id, ALL_STATUS_BAR_ITEMS));
  const handleResetStatusBarItems = () => save(DEFAULT_STATUS_BAR_ITEMS);
  const isOffered: Record<string, boolean> = {
    target_ssh: !isHostProject,
    panel_toggles: useAtomValue(allowedDockTabsAtom).length > 0,
    llm_tier: onOpenSettings !== undefined,
  };
  const items = ALL_STATUS_BAR_ITEMS.filter(({ id }) => isOffered[id] !== false);
  return (
    <Menu
      label={t('ui.daceb0c76652')}
      anchor={anchor}
      align="end"
      onClose={onClose}
      className="status-bar-menu"
    >
      <MenuHeading>{t('ui.df067835604f')}</MenuHeading>
      {items.map((item) => {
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
      <MenuItem hint={t('ui.d56143d3af31')} onSelect={handleResetStatusBarItems}>
        {t('ui.97d8ca5e5867')}
      </MenuItem>
      {onOpenSettings && (
        <MenuItem icon={<Settings />} hint="⌘," onSelect={() => onOpenSettings('workbench')}>
          {t('ui.ee4c7659db62')}
        </MenuItem>
      )}
    </Menu>
  );
}

const hostRuntime = (): Omit<OptionalItem, 'id'> => ({
  label: t('desktop.statusbar.customizeHostRuntime'),
  hint: t('desktop.statusbar.customizeHostRuntimeHint'),
});
