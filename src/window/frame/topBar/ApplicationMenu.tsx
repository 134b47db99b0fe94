/*
 * Renders the top bar's persona button and the menu that drops from it, with the ways to the about
 * box, settings, new terminals, projects, guides, setup and the other persona's window. The button
 * sets a shared atom, and the menu is mounted only while that atom names it. Each entry hands over
 * to a frame action. The persona decides the brand, whether the hardware doctor is offered, and
 * which window the last entry opens.
 */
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
import { say, t } from '../../../shared/language';
import { otherPersona } from '../../../shared/persona';
import { Menu, MenuDivider, MenuHeading, MenuItem } from '../../../ui';
import { PersonaAppIcon } from '../../identity';
import { getShortcutLabelAtom } from '../../state/keybindings';
import { useFrameActions } from '../actions';
import { displayVersionAtom, openMenuAtom, personaAtom } from '../cells';
import { NavExpandableButton } from './NavExpandableButton';

/** The menu behind the persona's icon. */
export function ApplicationMenu() {
  // Also passed to the button as a data attribute and to `otherPersona`, which supplies the icon,
  // hint and target of the last entry.
  const persona = useAtomValue(personaAtom);
  // Appears twice in the menu, in the heading and as the hint of the about entry.
  const displayVersion = useAtomValue(displayVersionAtom);
  const actions = useFrameActions();
  // The atom's value is itself a function from a command's id to its label, so the hints are
  // looked up by command and not written out here.
  const getShortcutLabel = useAtomValue(getShortcutLabelAtom);
  // Shared with the status bar's menu. As the atom holds a single name, setting it to
  // 'application' closes that one.
  const [openMenu, setOpenMenu] = useAtom(openMenuAtom);
  // Besides mounting the menu, this marks the button as active and keeps it from expanding, so its
  // label does not unfold while the menu hangs from it.
  const isOpen = openMenu === 'application';
  // Handed to the menu as its anchor, so it has to reach the real button element inside the
  // expandable one.
  const trigger = useRef<HTMLButtonElement>(null);
  // A desktop window has no board to look after, so the hardware doctor's entry is left out there.
  // The texts of the last entry depend on this too: each persona offers the other one.
  const isHostProject = persona === 'kest-desktop';
  // The translated name is put in capitals here, so the language tables can keep it in normal
  // spelling.
  const brand = t(isHostProject ? 'persona.desktop.brand' : 'persona.arm.brand').toUpperCase();
  // These are taken out by name because they are passed on directly or called with a settings
  // category. The remaining actions are called through `actions` in arrow functions, which fix the
  // arguments themselves.
  const { onOpenAbout, onOpenSettings, onOpenBoardDoctor, onOpenGuideTours, onOpenSetup } = actions;
  // The menu is a sibling of its button within the group, not a child, since a button may not
  // contain other interactive elements.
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
        aria-label={say('Application menu')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        dataTestId="topbar-persona-menu-btn"
        dataTourTarget="persona-menu"
        dataPersona={persona}
        onClick={() => setOpenMenu(isOpen ? null : 'application')}
      />
      {isOpen && (
        <Menu
          label={say('Pelm Application Menu')}
          anchor={trigger}
          onClose={() => setOpenMenu(null)}
          className="application-menu"
        >
          <MenuHeading>
            {brand} · {displayVersion}
          </MenuHeading>
          <MenuItem icon={<Info />} hint={displayVersion} onSelect={onOpenAbout}>
            {say('About Me')}
          </MenuItem>
          <MenuDivider />
          <MenuItem
            icon={<Settings />}
            hint={getShortcutLabel('workbench.action.openSettings')}
            onSelect={() => onOpenSettings('workbench')}
          >
            {say('Settings…')}
          </MenuItem>
          <MenuItem
            icon={<Keyboard />}
            hint={getShortcutLabel('workbench.action.openKeybindings')}
            onSelect={() => onOpenSettings('keybindings')}
          >
            {t('keymap.title')}
          </MenuItem>
          <MenuItem
            icon={<Plus />}
            hint={getShortcutLabel('workbench.action.terminal.new')}
            onSelect={() => actions.openNewSession()}
          >
            {say('New Agent Terminal…')}
          </MenuItem>
          <MenuDivider />
          <MenuItem icon={<FolderGit2 />} hint="projects.hub" onSelect={() => actions.onOpenProjectHub()}>
            {say('Project Hub')}
          </MenuItem>
          {!isHostProject && (
            <MenuItem icon={<Stethoscope />} hint="board.doctor" onSelect={onOpenBoardDoctor}>
              {say('Hardware Doctor')}
            </MenuItem>
          )}
          <MenuItem
            icon={<MapIcon />}
            hint="guides"
            data-testid="app-menu-guides-btn"
            onSelect={onOpenGuideTours}
          >
            {t('guides.menu.openTours')}
          </MenuItem>
          <MenuItem
            icon={<WandSparkles />}
            hint="setup"
            data-testid="app-menu-setup-btn"
            onSelect={onOpenSetup}
          >
            {t('onboarding.menu.openSetup')}
          </MenuItem>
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
