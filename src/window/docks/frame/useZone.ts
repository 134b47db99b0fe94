/*
 * Joins the dock layout with a zone's own visibility, so that a component redraws when either
 * changes.
 */
import { useAtomValue } from 'jotai';
import type { DockTab, DockZone } from '../../../shared/workspace';
import { dockLayoutAtom } from '../../frame/docks/dockCells';
import { isZoneShownAtoms } from '../cells';

export interface ZoneView {
  /** The tabs that are placed in the zone, in their order. */
  visibleTabs: DockTab[];
  activeTab: DockTab;
  /**
   * Separate from the layout: a hidden zone still has its tabs and active tab.
   */
  isVisible: boolean;
}

export function useZone(zone: DockZone): ZoneView {
  const { tabs, active } = useAtomValue(dockLayoutAtom);
  const isVisible = useAtomValue(isZoneShownAtoms[zone]);
  return { visibleTabs: tabs[zone], activeTab: active[zone], isVisible };
}
