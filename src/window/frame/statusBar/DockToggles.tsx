/*
 * Draws the group of pressed-or-not buttons that show and hide the panels of the coding stage. The
 * terminals button comes first, then those that the persona's table lists and the allowed dock
 * tabs let through. Each button reports its panel to one shared handler, and its pressed state is
 * read back from the dock atoms, so nothing is remembered here. The whole group goes when
 * 'panel_toggles' is not among the visible status bar items.
 */
import { useAtomValue } from 'jotai';
import { Activity, Bug, FileText, Play, Rocket, Scan, SquareTerminal } from 'lucide-react';
import type { ReactNode } from 'react';
import { withShortcut } from '../../../shared/keymap/display';
import { say, t } from '../../../shared/language';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { DockTab, DockZone } from '../../../shared/workspace';
import { classNames, tooltip } from '../../../ui';
import { getShortcutLabelAtom } from '../../state/keybindings';
import { useFrameActions } from '../actions';
import { personaAtom } from '../cells';
import { allowedDockTabsAtom, dockLayoutAtom, dockStateAtom } from '../docks/dockCells';
import { isDockPanelVisibleOnStage } from '../docks/dockLayout';
import { visibleStatusBarItemsAtom } from './visibleItems';

/**
 * One row of the persona tables. The title is a function because the dock's name and keys are
 * known only while rendering.
 */
interface DockToggle {
  panel: DockTab;
  icon: ReactNode;
  label: string;
  /** `dock` names the dock in which the panel is, and its keys. */
  title: (dock: string) => string;
}

/**
 * Maps the zone in which a panel is placed to the name shown in its tooltip and to the command
 * whose shortcut is looked up.
 */
const DOCKS: Record<DockZone, { name: string; command: string }> = {
  right: { name: 'Right Dock', command: 'workbench.action.toggleAuxiliaryBar' },
  bottom: { name: 'Bottom Dock', command: 'workbench.action.togglePanel' },
};

/** Switches for what stands on the coding stage. */
export function DockToggles() {
  const { handleToggleCodingPanel } = useFrameActions();
  const getShortcutLabel = useAtomValue(getShortcutLabelAtom);
  const persona = useAtomValue(personaAtom);
  const allowed = useAtomValue(allowedDockTabsAtom);
  // Gives both the zone of each panel and whether the stage is on screen at all.
  const state = useAtomValue(dockStateAtom);
  const { showTerminalsPane } = useAtomValue(dockLayoutAtom);
  const isWanted = useAtomValue(visibleStatusBarItemsAtom).has('panel_toggles');
  // This return has to stay below the hooks, since React needs the same hooks in the same order on
  // each render.
  if (!isWanted) return null;

  // Both the terminals button and the persona's rows are built here, so they share markup and
  // handler. The panel's id serves as the key in the mapped list, so a panel may stand only once
  // in a persona's table.
  const button = (
    panel: 'terminals' | DockTab,
    icon: ReactNode,
    label: string,
    title: string,
    isOn: boolean,
  ) => (
    <button
      key={panel}
      type="button"
      className={classNames('status-bar-item', isOn && 'active')}
      aria-pressed={isOn}
      aria-label={label}
      {...tooltip(title)}
      onClick={() => handleToggleCodingPanel(panel)}
    >
      {icon}
      <span className="status-bar-roomy">{label}</span>
    </button>
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own layout
    <div
      role="group"
      aria-label={say('Toggle Workspace Panels')}
      className="status-bar-toggles"
      data-tour-target="statusbar-dock-toggles"
    >
      {button(
        'terminals',
        <SquareTerminal />,
        'terminals',
        say('Toggle Agent Terminals Split Stage'),
        state.isOnScreen && showTerminalsPane,
      )}
      {TOGGLES[persona]
        .filter(({ panel }) => allowed.includes(panel))
        .map(({ panel, icon, label, title }) => {
          // A panel can be placed in either dock, so the name and command follow its current
          // placement and not its row in the table.
          const { name, command } = DOCKS[state.placement[panel]];
          // A command without a shortcut yields just the name: 'Bottom Dock' and not 'Bottom Dock
          // · ', because empty parts are filtered out before joining.
          const dock = [name, getShortcutLabel(command)].filter(Boolean).join(' · ');
          // Visibility is worked out from the state, the allowed tabs and the panel together, so
          // the button agrees with the stage and not merely with a stored flag.
          return button(panel, icon, label, title(dock), isDockPanelVisibleOnStage(state, allowed, panel));
        })}
    </div>
  );
}

/**
 * The order of the rows is the order of the buttons. The component above may use this constant
 * although it is declared later, because it is read only when rendering, after the module has been
 * evaluated.
 */
const TOGGLES: Record<WorkbenchPersona, DockToggle[]> = {
  'kest-arm': [
    {
      panel: 'deploy',
      icon: <Rocket />,
      label: 'deploy',
      title: (p0) => withShortcut(say('Toggle Deploy & Target Apps ({p0} · ⌘J)', { p0 }), '⌘J', ''),
    },
    {
      panel: 'output',
      icon: <Activity />,
      label: 'board.io',
      title: (p0) => say('Toggle Board I/O & Digital Twin ({p0})', { p0 }),
    },
    {
      panel: 'debug',
      icon: <Bug />,
      label: 'diagnose',
      title: (p0) => withShortcut(say('Toggle Crash Diagnostics & Logs ({p0} · ⌘J)', { p0 }), '⌘J', ''),
    },
    {
      panel: 'preview',
      icon: <Scan />,
      label: 'gui.sim',
      title: (p0) => say('Toggle GUI Simulation Preview ({p0})', { p0 }),
    },
  ],
  'kest-desktop': [
    {
      panel: 'deploy',
      icon: <Play />,
      label: 'run',
      // The desktop titles ignore the dock's name and keys that the caller passes in.
      title: () => t('desktop.tab.runTitle'),
    },
    {
      panel: 'debug',
      icon: <FileText />,
      label: 'logs',
      title: () => t('desktop.tab.logsTitle'),
    },
    {
      panel: 'preview',
      icon: <Scan />,
      label: 'inspect',
      title: () => t('desktop.tab.inspectTitle'),
    },
  ],
};
