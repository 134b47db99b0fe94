import { errorText } from '../../../shared/errorText';
import { say } from '../../../shared/language';
import { collectDebugContext } from '../../debugContext/debugContext';
import type { PickedElement } from '../handoff/drafts';
import { type Announce, type Handover, handOff, type Recipient } from '../handoff/handOff';
import type { InspectTab } from './inspectTab';

/** What a hand-off has put into the target's debug context. */
export interface Stored {
  selection: PickedElement | null;
  uiError: string;
  /** Both are empty where nothing was stored this time: an older record would mislead the agent. */
  path: string;
  screenshotPath: string;
}

/** Where the two tabs differ. */
export interface Sending {
  announce: Announce;
  /** Asked after each wait. Once it answers false, nothing more is stored, typed or said. */
  isWanted?(): boolean;
  needsScreenshot?: boolean;
  /** Asked when the picture has been taken. */
  selection(): PickedElement | null;
  forShell(path: string): Handover;
  prompt(stored: Stored): string;
  /** For the status line, where the tab has words of its own. */
  sent?(stored: Stored, agent: string): string | undefined;
}

/** Takes a picture, stores it with the draft in the debug context, and points the focused terminal to that. */
export async function sendDraft(tab: InspectTab, sending: Sending): Promise<void> {
  const { window } = tab;
  const { announce, isWanted = () => true } = sending;
  const { uiError } = tab.draft;
  const write = async (to: Recipient) => {
    const screenshot_b64 = await tab.capture();
    if (!isWanted() || (sending.needsScreenshot && !screenshot_b64)) return undefined;
    const selection = sending.selection();
    const request = { ...tab.scope, ui_selection: selection, ui_error: uiError, screenshot_b64 };
    const { error, ...found } = await collectDebugContext(window.backend, window.persona, request);
    if (!isWanted()) return undefined;
    const screenshotPath = screenshot_b64 && found.screenshotPath;
    if (screenshotPath) tab.show({ lastSavedScreenshot: screenshotPath });
    const stored = {
      selection,
      uiError,
      path: error === undefined ? to.pathOf(found.path) : '',
      screenshotPath: screenshotPath && to.pathOf(screenshotPath),
    };
    return error === undefined ? handoverOf(stored, to, sending) : withoutFile(stored, error, to, sending);
  };
  tab.show({ isSending: true });
  try {
    await handOff(window, announce, write);
  } catch (error) {
    if (isWanted()) announce(say('Nothing was typed: {error}', { error: errorText(error) }), 'err');
  } finally {
    if (isWanted()) tab.show({ isSending: false });
  }
}

function handoverOf(stored: Stored, to: Recipient, sending: Sending): Handover {
  if (to.isShell) return sending.forShell(stored.path);
  const usualWords = say('✓ Sent {p0}{p1} to {p2}', {
    p0: stored.selection?.component_id || say('GUI context'),
    p1: stored.screenshotPath && ' + preview-screen.png',
    p2: to.title,
  });
  return { line: sending.prompt(stored), said: sending.sent?.(stored, to.title) ?? usualWords };
}

/** An agent can do with the prompt alone; a shell would have nothing to show. */
function withoutFile(stored: Stored, error: string, to: Recipient, sending: Sending): Handover | undefined {
  if (to.isShell) {
    sending.announce(
      say('debug-context.json was not saved, so nothing was typed: {error}', { error }),
      'err',
    );
    return undefined;
  }
  const said = say('✗ Sent to {agent} without debug-context.json, which was not saved: {error}', {
    agent: to.title,
    error,
  });
  return { line: sending.prompt(stored), said };
}
