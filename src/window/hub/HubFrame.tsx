import { useAtomValue } from 'jotai';
import { useLayoutEffect } from 'react';
import { say } from '../../shared/language';
import { workbenchViewAtom } from '../state/cells';
import { backendReadyAtom, backendUrlAtom } from '../state/projects/backendClient';
import './HubFrame.css';
import { type HubLink, hubSettingsAtom } from './hubLink';

/** The hub page. It stays loaded while another view shows. */
export function HubFrame({ hub }: { hub: HubLink }) {
  const backendUrl = useAtomValue(backendUrlAtom);
  const address = hub.address(useAtomValue(workbenchViewAtom), useAtomValue(hubSettingsAtom));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each address brings another page
  useLayoutEffect(() => hub.leavePage(), [hub, address]);
  if (!useAtomValue(backendReadyAtom)) return null;
  return (
    <iframe
      key={backendUrl}
      ref={hub.attach}
      className="studio-iframe"
      title={say('Pelm — Project Hub & Hardware Doctor')}
      src={address}
      // A press in the window can open a dialog of the page, which has the keyboard then.
      allow="focus-without-user-activation"
      onLoad={hub.frameLoaded}
    />
  );
}
