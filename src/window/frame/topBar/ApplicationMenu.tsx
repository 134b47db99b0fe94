import { useAtom, useAtomValue } from 'jotai';
import {
  FolderGit2,
  Info,
  Keyboard,
  Map as MapIcon,
  Plus,
  Settings,
  Stethoscope,
  WandSparkles,
} from 'lucide-react';
import { useRef } from 'react';
import { t } from '../../../shared/language';
import { otherPersona } from '../../../shared/persona';
import { Menu, MenuDivider, MenuHeading, MenuItem } from '../../../ui';
import { PersonaAppIcon } from '../../identity';
import { useFrameActions } from '../actions';
import { displayVersionAtom, openMenuAtom, personaAtom } from '../cells';
import { NavExpandableButton } from './NavExpandableButton';

/** The menu behind the persona's icon. */
export function ApplicationMenu() {
  const persona = useAtomValue(personaAtom);
  const displayVersion = useAtomValue(displayVersionAtom);
  const actions = useFrameActions();
  const [openMenu, setOpenMenu] = useAtom(openMenuAtom);
  const isOpen = openMenu === 'application';
  const trigger = useRef<HTMLButtonElement>(null);
  const isHostProject = persona === 'kest-desktop';
  const brand = t(isHostProject ? 'persona.desktop.brand' : 'persona.arm.brand').toUpperCase();
  const { onOpenAbout, onOpenSettings, onOpenBoardDoctor, onOpenGuideTours, onOpenSetup, getShortcutLabel } =
    actions;
  return (
    <div className="top-bar-group">
      <NavExpandableButton
        ref={trigger}
        icon={<PersonaAppIcon persona={persona} size={22} className="persona-icon" />}
        label={t('navigation.appMenuLabel')}
        description={t('navigation.appMenuDesc')}
        tooltipAlign="left"
        active={isOpen}
        suppressExpand={isOpen}
        aria-label={t('ui.d79194552215')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        dataTestId="topbar-persona-menu-btn"
        dataTourTarget="persona-menu"
        dataPersona={persona}
        onClick={() => setOpenMenu(isOpen ? null : 'application')}
      />
      {isOpen && (
        <Menu
          label={t('ui.3559d9c0869b')}
          anchor={trigger}
          onClose={() => setOpenMenu(null)}
          className="application-menu"
        >
          <MenuHeading>
            {brand} · {displayVersion}
          </MenuHeading>
          {onOpenAbout && (
            <MenuItem icon={<Info />} hint={displayVersion} onSelect={onOpenAbout}>
              {t('ui.0bf7f38adc87')}
            </MenuItem>
          )}
          <MenuDivider />
          {onOpenSettings && (
            <>
              <MenuItem
                icon={<Settings />}
                hint={getShortcutLabel('workbench.action.openSettings')}
                onSelect={() => onOpenSettings('workbench')}
              >
                {t('ui.7a04083baf8d')}
              </MenuItem>
              <MenuItem
                icon={<Keyboard />}
                hint={getShortcutLabel('workbench.action.openKeybindings')}
                onSelect={() => onOpenSettings('keybindings')}
              >
                {t('keymap.title')}
              </MenuItem>
            </>
          )}
          <MenuItem
            icon={<Plus />}
            hint={getShortcutLabel('workbench.action.terminal.new')}
            onSelect={() => actions.openNewSession()}
          >
            {t('ui.dd0027a507b8')}
          </MenuItem>
          <MenuDivider />
          <MenuItem icon={<FolderGit2 />} hint="projects.hub" onSelect={() => actions.onOpenProjectHub()}>
            {t('ui.92c0146aa68d')}
          </MenuItem>
          {onOpenBoardDoctor && !isHostProject && (
            <MenuItem icon={<Stethoscope />} hint="board.doctor" onSelect={onOpenBoardDoctor}>
              {t('ui.37242164aacb')}
            </MenuItem>
          )}
          {onOpenGuideTours && (
            <MenuItem
              icon={<MapIcon />}
              hint="guides"
              data-testid="app-menu-guides-btn"
              onSelect={onOpenGuideTours}
            >
              {t('guides.menu.openTours')}
            </MenuItem>
          )}
          {onOpenSetup && (
            <MenuItem
              icon={<WandSparkles />}
              hint="setup"
              data-testid="app-menu-setup-btn"
              onSelect={onOpenSetup}
            >
              {t('onboarding.menu.openSetup')}
            </MenuItem>
          )}
          <MenuDivider />
          <MenuItem
            icon={<PersonaAppIcon persona={otherPersona(persona)} size={14} />}
            hint={otherPersona(persona)}
            tooltip={isHostProject ? t('persona.menu.switchArmHint') : t('persona.menu.switchDesktopHint')}
            onSelect={() => actions.onOpenPersonaWindow(otherPersona(persona))}
          >
            {isHostProject ? t('persona.menu.openArm') : t('persona.menu.openDesktop')}
          </MenuItem>
        </Menu>
      )}
    </div>
  );
}
