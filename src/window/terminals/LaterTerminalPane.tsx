import { lazy, Suspense } from 'react';
import type { TerminalPaneSlot } from '../frame/mainStage/TerminalStage';
import { loadWidget } from './loadWidget';
import { TerminalPane } from './TerminalPane';

const widgetLoaded = loadWidget();
const LoadedPane = lazy(async () => {
  await widgetLoaded;
  return { default: TerminalPane };
});

/** A terminal pane that shows once the widget has been loaded. The rest of the window does not wait for that. */
export const LaterTerminalPane: TerminalPaneSlot = (props) => (
  <Suspense>
    <LoadedPane {...props} />
  </Suspense>
);
