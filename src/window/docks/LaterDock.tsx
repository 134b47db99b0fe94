import { useAtomValue } from 'jotai';
import type { ComponentType } from 'react';
import type { WorkbenchPersona } from '../../shared/persona';
import { later, useEver } from '../frame/later';
import { isZoneShownAtoms } from './cells';
import type { DockProps } from './frame/DockFrame';

const DOCKS: Record<WorkbenchPersona, ComponentType<DockProps>> = {
  'kest-arm': later(async () => (await import('./board/BoardDock')).BoardDock),
  'kest-desktop': later(async () => (await import('./desktop/DesktopCodingPanels')).DesktopCodingPanels),
};

/** Nothing until the zone is first shown; from then on its dock stays in the page and keeps what it knows. */
export function LaterDock({ window, zone }: DockProps) {
  const wasShown = useEver(useAtomValue(isZoneShownAtoms[zone]));
  const Dock = DOCKS[window.persona];
  return wasShown && <Dock window={window} zone={zone} />;
}
