import { later } from '../frame/later';
import type { TerminalPaneSlot } from '../frame/mainStage/TerminalStage';
import { TerminalPane } from './pane/TerminalPane';
import { loadWidget } from './widget/loadWidget';

// On its way before the first pane is drawn.
loadWidget().catch(() => {});

/** A terminal pane, an empty sheet until the widget has been loaded. The rest of the window does not wait for that. */
export const LaterTerminalPane: TerminalPaneSlot = later(
  async () => {
    await loadWidget();
    return TerminalPane;
  },
  ({ isShown }) => isShown && <section className="terminal-pane" />,
);
