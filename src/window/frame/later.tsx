import { useStore } from 'jotai';
import { type ComponentType, type ReactNode, useEffect, useState } from 'react';
import { say } from '../../shared/language';
import { Part } from '../../ui';
import { showNotice } from '../state/notice';

/**
 * A component whose code is loaded when it is first drawn, in the place of which `meanwhile` stands until then. Where
 * the code cannot be loaded, the window says so, and each click tries again.
 */
export function later<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  meanwhile: (props: Props) => ReactNode = () => null,
): ComponentType<Props> {
  let loaded: ComponentType<Props> | undefined;
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each component, like `lazy` of React
  return function Later(props) {
    const store = useStore();
    const [Loaded, setLoaded] = useState(() => loaded);
    useEffect(() => {
      const presence = new AbortController();
      const { signal } = presence;
      const tryLoading = async () => {
        try {
          loaded ??= await load();
          setLoaded(() => loaded);
        } catch (error) {
          if (signal.aborted) return;
          console.error(error);
          showNotice(store, say('A part of the window could not be loaded. Click anywhere to try again.'));
          addEventListener('click', tryLoading, { once: true, signal });
        }
      };
      void tryLoading();
      return () => presence.abort();
    }, [store]);
    if (!Loaded) return meanwhile(props);
    return (
      <Part>
        <Loaded {...props} />
      </Part>
    );
  };
}

/** Whether this has held at any time: what was shown once stays in the page and keeps its state. */
export function useEver(holds: boolean): boolean {
  const [hasHeld, setHasHeld] = useState(holds);
  if (holds && !hasHeld) setHasHeld(true);
  return hasHeld;
}
