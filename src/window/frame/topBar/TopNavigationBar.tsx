/*
 * Lays out the top bar in three groups and connects its buttons to the frame's state. The small
 * components below each read the atoms they need and pass a NavExpandableButton its look, its aria
 * state and its press. Some presses write an atom directly, others go through useFrameActions, and
 * the resulting atom change renders the button anew. The project data is read once in the bar
 * itself and handed to the selector and the new-terminal menu.
 */
import { useAtom, useAtomValue } from 'jotai';
import {
  Bell,
  FolderGit2,
  LayoutDashboard,
  PanelLeftClose,
  PanelLeftOpen,
  Settings,
  SquareTerminal,
  Stethoscope,
} from 'lucide-react';
import { withShortcut } from '../../../shared/keymap/display';
import { say, t } from '../../../shared/language';
import { Count } from '../../../ui';
import { PelmIcon } from '../../identity';
import { unacknowledgedCountAtom } from '../../state/alerts/alerts';
import { workbenchViewAtom } from '../../state/cells';
import { getShortcutLabelAtom } from '../../state/keybindings';
import {
  activeProjectAtom,
  activeTargetAtom,
  hasProjectListAtom,
  projectsAtom,
} from '../../state/projects/projects';
import { useFrameActions } from '../actions';
import {
  isGuidePanelOpenAtom,
  isSidebarCollapsedAtom,
  personaAtom,
  showNotificationDrawerAtom,
  totalPendingAutopilotDecisionsAtom,
} from '../cells';
import { ApplicationMenu } from './ApplicationMenu';
import { NavExpandableButton } from './NavExpandableButton';
import { NewTerminalMenu } from './NewTerminalMenu';
import { ProjectSelector } from './ProjectSelector';
import './TopNavigationBar.css';

/** Who and where on the left, the views in the middle, tools on the right. */
export function TopNavigationBar() {
  const actions = useFrameActions();
  // Decides whether the selector shows at all. A list that is there but empty still shows it,
  // disabled and with a placeholder.
  const hasProjectList = useAtomValue(hasProjectListAtom);
  const projects = useAtomValue(projectsAtom);
  const activeProject = useAtomValue(activeProjectAtom);
  // May be undefined, hence the optional id below; the selector accepts an undefined target.
  const activeTarget = useAtomValue(activeTargetAtom);
  return (
    <header className="top-bar" data-tour-target="top-bar">
      <div className="top-bar-group">
        <ApplicationMenu />
        <SidebarSwitch />
        {hasProjectList && (
          <ProjectSelector
            projects={projects}
            activeProject={activeProject}
            activeTargetId={activeTarget?.id}
            onSelect={actions.onSelectProjectContext}
          />
        )}
      </div>
      <ViewTabs />
      <div className="top-bar-group top-bar-tools">
        <NewTerminalMenu project={activeProject} />
        <GuideSwitch />
        <AlertsSwitch />
        <SettingsButton />
      </div>
    </header>
  );
}

function SidebarSwitch() {
  // The flag says collapsed while the button stands for the visible sidebar, so active and
  // aria-pressed take its negation: collapsed false gives pressed true.
  const [isCollapsed, setCollapsed] = useAtom(isSidebarCollapsedAtom);
  const shortcut = useAtomValue(getShortcutLabelAtom)('workbench.action.toggleSidebarVisibility');
  // Both texts contain the literal ⌘\ that withShortcut receives below along with the current
  // shortcut label. Keep the literal in the texts and that argument the same.
  const name = isCollapsed
    ? say('Show Left Projects & Terminals Sidebar (⌘\\)')
    : say('Collapse Left Projects & Terminals Sidebar (⌘\\)');
  return (
    <NavExpandableButton
      icon={isCollapsed ? <PanelLeftOpen /> : <PanelLeftClose />}
      label={isCollapsed ? t('navigation.sidebarShowLabel') : t('navigation.sidebarHideLabel')}
      description={t('navigation.sidebarToggleDesc')}
      tooltipAlign="left"
      active={!isCollapsed}
      aria-pressed={!isCollapsed}
      aria-label={withShortcut(name, '⌘\\', shortcut)}
      dataTestId="topbar-sidebar-toggle-btn"
      dataTourTarget="sidebar-toggle-btn"
      onClick={() => setCollapsed(!isCollapsed)}
    />
  );
}

/**
 * Draws the buttons that switch the main view. The entry whose view equals workbenchViewAtom is
 * marked active and gets aria-current; in a view that no entry names, such as 'settings', none is
 * marked.
 */
function ViewTabs() {
  const actions = useFrameActions();
  const persona = useAtomValue(personaAtom);
  const currentView = useAtomValue(workbenchViewAtom);
  // Built on each render because the last entry depends on the persona. In an entry, name makes
  // the React key and the test id, so 'doctor' gives topbar-doctor-btn, while view is what the
  // current view is compared with. An accessibleName replaces the label for assistive technology
  // alone.
  const tabs = [
    {
      name: 'projects-hub',
      tourTarget: 'topbar-projects-hub-tab',
      view: 'projects-hub',
      icon: <FolderGit2 />,
      label: say('Project Hub'),
      description: t('navigation.projectHubDesc'),
      // Calls the action without its addProject argument, which asks for the hub itself and not
      // for its add-project page.
      open: () => actions.onOpenProjectHub(),
    },
    {
      name: 'workspace',
      tourTarget: 'workspace-tab',
      view: 'coding-area',
      icon: <SquareTerminal />,
      label: say('Workspace'),
      accessibleName: t('navigation.workspace'),
      description: t('navigation.workspaceDesc'),
      open: actions.onOpenWorkspace,
    },
    {
      name: 'dashboard',
      tourTarget: 'dashboard-tab',
      view: 'agent-dashboard',
      icon: <LayoutDashboard />,
      label: t('dashboard.tab'),
      description: t('navigation.dashboardDesc'),
      open: actions.onOpenDashboard,
    },
    {
      name: 'doctor',
      tourTarget: 'doctor-tab',
      view: 'board-doctor',
      icon: <Stethoscope />,
      label: say('Hardware Doctor'),
      description: t('navigation.doctorDesc'),
      open: persona === 'kest-arm' ? actions.onOpenBoardDoctor : undefined,
    },
  ];
  // An entry whose open is undefined is left out altogether, not shown disabled. That is how the
  // doctor tab disappears for personas other than 'kest-arm'.
  return (
    <nav className="top-bar-group" aria-label={t('navigation.views')} data-tour-target="view-tabs">
      {tabs.map(
        (tab) =>
          tab.open && (
            <NavExpandableButton
              key={tab.name}
              icon={tab.icon}
              label={tab.label}
              description={tab.description}
              tooltipAlign="center"
              active={currentView === tab.view}
              aria-current={currentView === tab.view ? 'page' : undefined}
              aria-label={tab.accessibleName ?? tab.label}
              dataTestId={`topbar-${tab.name}-btn`}
              dataTourTarget={tab.tourTarget}
              onClick={tab.open}
            />
          ),
      )}
    </nav>
  );
}

function GuideSwitch() {
  // Reads the open flag from its atom but changes it through the action, which passes the store to
  // toggleGuidePanel. The sidebar and alerts buttons set their atoms themselves.
  const { onToggleGuidePanel } = useFrameActions();
  const isOpen = useAtomValue(isGuidePanelOpenAtom);
  return (
    <NavExpandableButton
      icon={<PelmIcon name={isOpen ? 'pelm-wave' : 'pelm-mascot'} size={15} strokeWidth={1.5} />}
      label={say('Pelm Guide')}
      description={t('navigation.guidesDesc')}
      tooltipAlign="right"
      active={isOpen}
      aria-pressed={isOpen}
      aria-label={say('Toggle the Pelm Guide panel (AI chat & interactive Tours dialog)')}
      dataTestId="topbar-guides-btn"
      dataTourTarget="topbar-guides-btn"
      onClick={onToggleGuidePanel}
    />
  );
}

/**
 * Toggles the notification drawer and shows how much is waiting. The one total decides the
 * has-unread class, the accessible name and the badge together, so these three cannot disagree.
 */
function AlertsSwitch() {
  const [isOpen, setOpen] = useAtom(showNotificationDrawerAtom);
  // Adds two separate sources: 2 unacknowledged alerts and 1 pending autopilot decision show as 3.
  // At 0 the badge is false, which React renders as nothing, and the name falls back to the plain
  // word.
  const totalAlertCount =
    useAtomValue(unacknowledgedCountAtom) + useAtomValue(totalPendingAutopilotDecisionsAtom);
  // While the drawer is closed, aria-controls is left off, so it does not refer to an id of
  // something not shown.
  return (
    <NavExpandableButton
      icon={<Bell />}
      label={say('Alerts')}
      description={t('navigation.alertsDesc')}
      tooltipAlign="right"
      className={totalAlertCount > 0 ? 'notif-drawer-btn has-unread' : 'notif-drawer-btn'}
      active={isOpen}
      aria-expanded={isOpen}
      aria-controls={isOpen ? 'alerts-drawer' : undefined}
      aria-label={
        totalAlertCount > 0 ? t('navigation.unreadAlerts', { count: totalAlertCount }) : say('Alerts')
      }
      badge={
        totalAlertCount > 0 && (
          <Count waiting data-testid="alerts-unread-pill">
            {totalAlertCount}
          </Count>
        )
      }
      dataTestId="alerts-drawer-btn"
      dataTourTarget="alerts-drawer-btn"
      onClick={() => setOpen(!isOpen)}
    />
  );
}

/**
 * Opens the settings and marks itself as the current page while they show. Settings are a value of
 * the same view atom that the tabs read, so this button and a tab are not current at once.
 */
function SettingsButton() {
  const { onOpenSettings } = useFrameActions();
  const getShortcutLabel = useAtomValue(getShortcutLabelAtom);
  // The atom's value is a plain string, so comparing it in place is enough; the hook itself still
  // runs on every render, as hooks must.
  const isCurrent = useAtomValue(workbenchViewAtom) === 'settings';
  return (
    <NavExpandableButton
      icon={<Settings />}
      label={say('Settings…')}
      description={t('navigation.settingsDesc')}
      shortcut={getShortcutLabel('workbench.action.openSettings')}
      tooltipAlign="right"
      active={isCurrent}
      aria-current={isCurrent ? 'page' : undefined}
      aria-label={say('Settings…')}
      dataTestId="topbar-settings-btn"
      dataTourTarget="topbar-settings-btn"
      onClick={() => onOpenSettings()}
    />
  );
}
