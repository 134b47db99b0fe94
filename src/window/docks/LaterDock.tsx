import { useAtomValue } from 'jotai';
import { type ComponentType, lazy, Suspense, useState } from 'react';
import type { WorkbenchPersona } from '../../shared/persona';
import type { DockZone } from '../../shared/workspace';
import type { WindowContext } from '../state/context';
import { isZoneShownAtoms } from './cells';

export interface DockProps {
  window: WindowContext;
  zone: DockZone;
}

const DOCKS: Record<WorkbenchPersona, ComponentType<DockProps>> = {
  'kest-arm': lazy(async () => ({ default: (await import('./board/BoardDock')).BoardDock })),
  'kest-desktop': lazy(async () => ({
    default: (await import('./desktop/DesktopCodingPanels')).DesktopCodingPanels,
  })),
};

/** Nothing until the zone is first shown; from then on its dock stays in the page and keeps what it knows. */
export function LaterDock({ window, zone }: DockProps) {
  const isShown = useAtomValue(isZoneShownAtoms[zone]);
  const [wasShown, setWasShown] = useState(false);
  if (isShown && !wasShown) setWasShown(true);
  const Dock = DOCKS[window.persona];
  return <Suspense>{wasShown && <Dock window={window} zone={zone} />}</Suspense>;
}
