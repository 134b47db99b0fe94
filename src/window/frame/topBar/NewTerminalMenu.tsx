/*
 * Shows the top bar's button for new sessions and, while it is open, the menu below it. With a
 * project, the menu has an item per entry of AGENT_MENU_ORDER that starts that agent there;
 * without one, it offers to add a project through the hub. The last item opens the launcher with
 * neither agent nor project preset. Whether the menu shows is kept in openMenuAtom, not in the
 * component.
 */
import { useAtom, useAtomValue } from 'jotai';
import { ChevronDown, Plus } from 'lucide-react';
import { useRef } from 'react';
import { AGENT_PROFILES } from '../../../shared/agents/profiles';
import { say, t } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import { Menu, MenuDivider, MenuHeading, MenuItem } from '../../../ui';
import { getShortcutLabelAtom } from '../../state/keybindings';
import { useFrameActions } from '../actions';
import { AGENT_MENU_ORDER, AgentDot } from '../agentMenu';
import { openMenuAtom } from '../cells';
import { NavExpandableButton } from './NavExpandableButton';

/** Starts an agent or a shell for the active project. */
export function NewTerminalMenu({ project }: { project: EnrichedProject | undefined }) {
  const actions = useFrameActions();
  // The atom holds a function from command id to label. The result serves both the button's
  // tooltip and the hint of the last menu item.
  const shortcut = useAtomValue(getShortcutLabelAtom)('workbench.action.terminal.new');
  const [openMenu, setOpenMenu] = useAtom(openMenuAtom);
  // The atom holds a single value, so setting 'new-terminal' replaces the name of whichever menu
  // was open before. The button's press toggles between that name and null, and isOpen also keeps
  // the button folded so its tooltip does not cover the menu.
  const isOpen = openMenu === 'new-terminal';
  // Goes to the button as its ref and to the menu as its anchor, so the menu has an element to
  // align its end with.
  const trigger = useRef<HTMLButtonElement>(null);
  return (
    <div className="top-bar-group" data-tour-target="new-terminal-btn">
      <NavExpandableButton
        ref={trigger}
        icon={<Plus />}
        label={t('navigation.newTerminal')}
        expandedTrailing={<ChevronDown />}
        description={t('navigation.newTerminalDesc')}
        shortcut={shortcut}
        tooltipAlign="right"
        active={isOpen}
        suppressExpand={isOpen}
        aria-label={t('navigation.newTerminal')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        dataTestId="topbar-new-terminal-btn"
        onClick={() => setOpenMenu(isOpen ? null : 'new-terminal')}
      />
      {isOpen && (
        <Menu
          label={t('navigation.newTerminal')}
          anchor={trigger}
          align="end"
          onClose={() => setOpenMenu(null)}
        >
          <MenuHeading tooltip={project?.name}>{project?.name ?? say('No projects registered')}</MenuHeading>
          {project ? (
            AGENT_MENU_ORDER.map((agent) => (
              <MenuItem
                key={agent}
                icon={<AgentDot agent={agent} />}
                hint={AGENT_PROFILES[agent].command || 'zsh'}
                onSelect={() => actions.openNewSession(agent, project.id)}
              >
                {AGENT_PROFILES[agent].name}
              </MenuItem>
            ))
          ) : (
            <MenuItem icon={<Plus />} hint="projects.hub" onSelect={() => actions.onOpenProjectHub(true)}>
              {say('New / Import Project…')}
            </MenuItem>
          )}
          <MenuDivider />
          <MenuItem hint={shortcut} onSelect={() => actions.openNewSession()}>
            {say('Custom Agent / Directory…')}
          </MenuItem>
        </Menu>
      )}
    </div>
  );
}
