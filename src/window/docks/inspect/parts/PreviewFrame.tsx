import { useAtomValue } from 'jotai';
import { useEffect, useEffectEvent } from 'react';
import type { BridgeReport, Scenario } from '../../../../shared/inspectorMessages';
import { UI_ERROR_MAX_CHARS } from '../../../../shared/inspectorMessages';
import { isJsonObject, trimmed } from '../../../../shared/jsonValues';
import type { PickedElement } from '../../handoff/drafts';
import type { InspectTab } from '../inspectTab';
import { readPickedElement } from '../pickedElement';

interface PreviewFrameProps {
  tab: InspectTab;
  title: string;
  scenario?: Scenario;
  onSelection(selection: PickedElement | null): void;
  onUiError(message: string): void;
}

/** The backend's preview page of the tab's target, and the talk with the element picker in it. */
export function PreviewFrame({ tab, title, scenario, onSelection, onUiError }: PreviewFrameProps) {
  const { inspectMode, reloadNonce } = useAtomValue(tab.viewAtom);
  const address = tab.addressOf('/api/apps/gui-preview', {
    ...(scenario && { scenario }),
    v: String(reloadNonce),
  });

  const setPicking = () => tab.tellFrame({ type: 'kest-inspector:set-picking', enabled: inspectMode });
  // Not with each change of the mode: it would undo what the user has brought about in order to pick it.
  const prime = () => {
    setPicking();
    if (scenario) tab.tellFrame({ type: 'kest-inspector:set-scenario', scenario });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a change of the mode is news to the page
  useEffect(setPicking, [inspectMode]);

  const hear = useEffectEvent(({ source, data }: MessageEvent) => {
    if (!source || source !== tab.frame.current?.contentWindow || !isJsonObject(data)) return;
    const is = (type: BridgeReport['type']) => data.type === type;
    const selection = readPickedElement(data.selection);
    const message = trimmed(data.message).slice(0, UI_ERROR_MAX_CHARS);
    if (is('kest-inspector:selected') && selection) onSelection(selection);
    else if (is('kest-inspector:cleared')) onSelection(null);
    else if (is('kest-inspector:ui-error') && message) onUiError(message);
    else if (is('kest-inspector:ready')) setPicking();
  });
  useEffect(() => {
    const listener = (event: MessageEvent) => hear(event);
    window.addEventListener('message', listener);
    return () => window.removeEventListener('message', listener);
  }, []);

  return (
    <iframe
      // A frame that is given another address would add to the window's history.
      key={address}
      ref={tab.frame}
      className="inspect-frame"
      title={title}
      src={address}
      sandbox="allow-scripts allow-forms"
      onLoad={prime}
    />
  );
}
