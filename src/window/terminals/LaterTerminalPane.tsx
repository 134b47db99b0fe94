import { lazy, Suspense } from 'react';
import type { TerminalPaneSlot } from '../frame/mainStage/TerminalStage';
import { TerminalPane } from './pane/TerminalPane';
import { loadWidget } from './widget/loadWidget';

const widgetLoaded = loadWidget();
const LoadedPane = lazy(async () => {
  await widgetLoaded;
  return { default: TerminalPane };
});

/** A terminal pane, an empty sheet until the widget has been loaded. The rest of the window does not wait for that. */
export const LaterTerminalPane: TerminalPaneSlot = (props) => (
  <Suspense fallback={props.isShown && <section className="terminal-pane" />}>
    <LoadedPane {...props} />
  </Suspense>
);
