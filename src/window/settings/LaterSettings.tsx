import { lazy, Suspense } from 'react';
import type { WindowContext } from '../state/context';

const VavSettingsView = lazy(async () => ({ default: (await import('./VavSettingsView')).VavSettingsView }));

export function LaterSettings({ window }: { window: WindowContext }) {
  return (
    <Suspense>
      <VavSettingsView window={window} />
    </Suspense>
  );
}
