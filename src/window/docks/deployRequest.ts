import { atom, useAtomValue, useStore } from 'jotai';
import { useEffect, useEffectEvent } from 'react';
import type { DockZone } from '../../shared/workspace';
import { dockLayoutAtom, dockStateAtom } from '../frame/docks/dockCells';
import { openCodingPanel } from '../frame/docks/dockLayout';
import type { WindowContext } from '../state/context';

type Store = WindowContext['store'];

const deployTriggerAtom = atom(0);
/** It belongs to the window: a dock that is made anew, or gets the deploy tab later, repeats no old request. */
const claimedTriggerAtom = atom(0);

/** Opens the deploy tab and asks its dock to deploy, or to run, the active project. */
export function handleTriggerLiveDeploy(store: Store): void {
  store.set(dockStateAtom, (state, allowed) => openCodingPanel(state, allowed, 'deploy'));
  store.set(deployTriggerAtom, (count) => count + 1);
}

/** Carries out each request once, when this zone holds the deploy tab. */
export function useDeployRequest(zone: DockZone, deploy: () => void): void {
  const store = useStore();
  const trigger = useAtomValue(deployTriggerAtom);
  const holdsTab = useAtomValue(dockLayoutAtom).tabs[zone].includes('deploy');
  const deployNow = useEffectEvent(deploy);
  useEffect(() => {
    if (holdsTab && claimDeployTrigger(store, trigger)) deployNow();
  }, [store, trigger, holdsTab]);
}

function claimDeployTrigger(store: Store, trigger: number): boolean {
  if (trigger <= store.get(claimedTriggerAtom)) return false;
  store.set(claimedTriggerAtom, trigger);
  return true;
}
