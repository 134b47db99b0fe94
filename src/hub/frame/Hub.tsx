/*
 * Lays out the whole page and places the parts that float above it: dialogs, tooltips and
 * messages. The parts get no props from here; they read the shared atoms themselves. Both views
 * are mounted side by side at all times, so this component does not choose between them.
 */
import { useAtom, useAtomValue } from 'jotai';
import { say } from '../../shared/language';
import { Message, Part, Parts, Toast, TooltipLayer } from '../../ui';
import { languageAtom, loadErrorAtom, messageAtom, payloadAtom } from '../page/state';
import { ProjectsView } from '../projects/ProjectsView';
import { SetupView } from '../setup/SetupView';
import { HardwareDock } from './HardwareDock';
import './Hub.css';
import { HubDialogs } from './HubDialogs';
import { TopBar } from './TopBar';
import { ViewTabs } from './ViewTabs';

/** The page: its bar, the hardware column, and one of the two views. */
export function Hub() {
  // The value is not used. Reading the atom subscribes the page to it, so that a change of
  // language draws it again with new texts.
  useAtomValue(languageAtom);
  return (
    <div className="hub">
      <Part>
        <TopBar />
      </Part>
      <div className="hub-middle">
        <Part>
          <HardwareDock />
        </Part>
        <main className="hub-main">
          <Parts>
            <ViewTabs />
            <div className="hub-canvas">
              <ServiceWarning />
              <ProjectsView />
              <SetupView />
            </div>
            <PageMessage />
          </Parts>
        </main>
      </div>
      <HubDialogs />
      <TooltipLayer />
    </div>
  );
}

function ServiceWarning() {
  const path = useAtomValue(payloadAtom)?.store_path;
  // A load error goes before the unreadable project list, which a `store_path` in the payload
  // signals. The hook must stay on the left of `??`, where it runs on each draw.
  const text =
    useAtomValue(loadErrorAtom) ??
    (path &&
      say(
        'The project list {path} cannot be read, so nothing can be changed until it is repaired. Moving the file away empties the list; terminals and their agents stay.',
        { path },
      ));
  return (
    text && (
      <Message tone="err" className="hub-warning">
        {text}
      </Message>
    )
  );
}

function PageMessage() {
  const [message, setMessage] = useAtom(messageAtom);
  // A timer may run out while the next message is already on its way.
  const close = () => setMessage((current) => (current === message ? null : current));
  // The toast is keyed by its text, so a message with other words mounts a new one instead of
  // changing the old.
  return (
    <div id="toast" className="hub-toast">
      {message?.tone === 'ok' && (
        <Toast key={message.text} onDismiss={close}>
          {message.text}
        </Toast>
      )}
      {message?.tone === 'err' && (
        <Message tone="err" onDismiss={close}>
          {message.text}
        </Message>
      )}
    </div>
  );
}
