// Runs in a project's page, possibly before its root element exists.
import type { BridgeCommand, BridgeReport } from '../../../shared/inspectorMessages';
import { Picker } from './picker';
import { quietly } from './quietly';
import { watchErrors } from './uiErrors';

declare global {
  interface Window {
    __KEST_DESKTOP_INSPECTOR__?: boolean;
    __KEST_INSPECTOR_READY__?: boolean;
    __KEST_DEFAULT_SOURCE_FILE__?: string;
    __kestInspectorEmit?(report: string): void;
    __kestInspectorCommand?(command: BridgeCommand | null): void;
    __kestApplyScenario?(scenario: string): void;
  }
}

/**
 * Live means that the page runs in a program's own window; otherwise reports go to the window
 * around it.
 */
const isLive = Boolean(window.__KEST_DESKTOP_INSPECTOR__);
// A second run in the same page does nothing, which prevents double listeners. In a live window
// the frames inside it are left out.
if (!window.__KEST_INSPECTOR_READY__ && !(isLive && window !== window.top)) install();

function install(): void {
  window.__KEST_INSPECTOR_READY__ = true;
  const picker = new Picker(isLive, window.__KEST_DEFAULT_SOURCE_FILE__ ?? '', send);
  window.__kestInspectorCommand = (command) => quietly(() => obey(picker, command));
  if (!isLive) window.addEventListener('message', ({ data }) => quietly(() => obey(picker, data)));
  watchErrors((message) => send({ type: 'kest-inspector:ui-error', message }));
  // Sent last, when commands can already be obeyed.
  if (isLive) send({ type: 'kest-inspector:ready' });
}

function send(report: BridgeReport): void {
  quietly(() => {
    // A live page without the emit function falls back to posting the message.
    if (isLive && window.__kestInspectorEmit) window.__kestInspectorEmit(JSON.stringify(report));
    else window.parent.postMessage(report, '*');
  });
}

/**
 * Null and unknown types match no branch and are ignored.
 */
function obey(picker: Picker, command: BridgeCommand | null): void {
  if (command?.type === 'kest-inspector:set-picking') picker.setPicking(Boolean(command.enabled));
  else if (command?.type === 'kest-inspector:show-hint') picker.allowHint(command.visible !== false);
  else if (command?.type === 'kest-inspector:clear') picker.clear();
  else if (command?.type === 'kest-inspector:set-scenario' && command.scenario) {
    const scenario = String(command.scenario);
    // Has its own guard, so that an error in the page's function does not hold back the event
    // below.
    quietly(() => window.__kestApplyScenario?.(scenario));
    window.dispatchEvent(new CustomEvent('kest:scenario', { detail: { scenario } }));
    // The scenario may move or replace elements, so the boxes are placed again 30 ms later.
    setTimeout(() => quietly(() => picker.draw()), 30);
  }
}
