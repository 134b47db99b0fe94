import { useAtomValue, useSetAtom } from 'jotai';
import { ChevronDown, ChevronRight, Maximize2, Minimize2, PanelBottom, PanelRight } from 'lucide-react';
import { type ReactNode, useEffect, useId } from 'react';
import { say } from '../../../shared/language';
import type { DockTab, DockZone } from '../../../shared/workspace';
import { IconButton, Part, type Tab, Tabs, tooltip } from '../../../ui';
import { dockStateAtom } from '../../frame/docks/dockCells';
import {
  handleCollapseDockZone,
  handleMovePanelToZone,
  openCodingPanel,
  otherZone,
  toggleMaximized,
} from '../../frame/docks/dockLayout';
import { PanelGuideButton } from '../../frame/PanelGuideButton';
import type { WindowContext } from '../../state/context';
import { dockProjectAtom } from '../cells';
import './DockFrame.css';
import { StatusLine } from './StatusLine';
import { useZone } from './useZone';

/** What every dock is given. */
export interface DockProps {
  window: WindowContext;
  zone: DockZone;
}

export type DockTabFace = Omit<Tab<DockTab>, 'id' | 'elementId'>;

interface DockFrameProps {
  zone: DockZone;
  /** How each tab looks; those that are placed in the zone are shown. */
  tabs: Partial<Record<DockTab, DockTabFace>>;
  /** What stands between the dock's own id and a tab's in the id of its element. */
  tabIdInfix?: string;
  /** What the last action has said; empty before the first. */
  status: string;
  /** Where this is a target's name, the tooltip has the project's. */
  projectLabel: string;
  /** The panel of the zone's active tab. */
  children: ReactNode;
}

/** What every dock has around its panels: the tabs, the status line, and the buttons that arrange the zone. */
export function DockFrame({
  zone,
  tabs,
  tabIdInfix = '-tab-',
  status,
  projectLabel,
  children,
}: DockFrameProps) {
  const { visibleTabs, activeTab, isVisible } = useZone(zone);
  const { projectName } = useAtomValue(dockProjectAtom);
  const changeDocks = useSetAtom(dockStateAtom);
  const id = useId();
  const activeTabId = id + tabIdInfix + activeTab;
  useEffect(() => {
    const tab = document.getElementById(activeTabId);
    if (!isVisible || !tab?.parentElement) return;
    // Also when the dock is made narrower.
    const size = new ResizeObserver(() => tab.scrollIntoView(NEAREST));
    size.observe(tab.parentElement);
    return () => size.disconnect();
  }, [activeTabId, isVisible]);

  const shownTabs = visibleTabs.flatMap((tab) => {
    const face = tabs[tab];
    const tag = face?.tag && <Part isMark>{face.tag}</Part>;
    return face ? [{ ...face, tag, id: tab, elementId: id + tabIdInfix + tab }] : [];
  });
  const p0 = zoneName(zone);
  return (
    <section
      aria-label={say('Vav {p0} Panels', { p0 })}
      className="dock-frame"
      data-tour-target={`${zone}-dock`}
      inert={!isVisible}
    >
      <Tabs
        label={say('{p0} Panels', { p0 })}
        tabs={shownTabs}
        active={activeTab}
        panelId={`${id}-panel`}
        tourTarget="dock-tabs"
        onSelect={(tab) => changeDocks((state, allowed) => openCodingPanel(state, allowed, tab))}
      />
      {status && <StatusLine text={status} />}
      <div className="dock-project" {...tooltip(projectName)}>
        <span>
          {say('project: ')}
          <b>{projectLabel}</b>
        </span>
      </div>
      <ZoneButtons zone={zone} activeTab={activeTab} />
      <div role="tabpanel" id={`${id}-panel`} aria-labelledby={activeTabId} className="dock-panel">
        <Part key={activeTab}>{children}</Part>
      </div>
    </section>
  );
}

/** Only the strip scrolls, not the split panes around it. */
const NEAREST = { block: 'nearest', inline: 'nearest', container: 'nearest' } as const;

const zoneName = (zone: DockZone) => (zone === 'bottom' ? say('Bottom Dock') : say('Right Dock'));

function ZoneButtons({ zone, activeTab }: { zone: DockZone; activeTab: DockTab }) {
  const isMaximized = useAtomValue(dockStateAtom).maximized === zone;
  const changeDocks = useSetAtom(dockStateAtom);
  const other = otherZone(zone);
  const p0 = zoneName(zone);
  return (
    <div className="dock-buttons">
      <PanelGuideButton panelId="dock" testId="panel-guide-dock" />
      <IconButton
        label={say('Move active panel to {p0}', { p0: zoneName(other) })}
        icon={other === 'right' ? <PanelRight /> : <PanelBottom />}
        onClick={() =>
          changeDocks((state, allowed) => handleMovePanelToZone(state, allowed, activeTab, other))
        }
      />
      <IconButton
        label={isMaximized ? say('Restore Split Size') : say('Maximize {p0}', { p0 })}
        icon={isMaximized ? <Minimize2 /> : <Maximize2 />}
        onClick={() => changeDocks((state) => toggleMaximized(state, zone))}
      />
      <IconButton
        label={say('Collapse {p0}', { p0 })}
        icon={zone === 'bottom' ? <ChevronDown /> : <ChevronRight />}
        onClick={() => changeDocks((state, allowed) => handleCollapseDockZone(state, allowed, zone))}
      />
    </div>
  );
}
