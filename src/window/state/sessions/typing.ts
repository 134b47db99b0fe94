import { say, t } from '../../../shared/language';
import { formatAgentPrompt } from '../../../shared/terminals/paste';
import type { AgentType } from '../../../shared/terminals/records';
import { activeSessionIdAtom, sessionsAtom, visiblePaneIdsAtom } from '../cells';
import type { WindowContext } from '../context';
import { showNotice } from '../notice';
import type { Sessions } from './sessions';

const ENTER_DELAY_MS = 250;

/** A terminal as it was when the user chose it. */
export interface TypingTarget {
  /** What reads the keys. A prompt is for an agent alone: a shell would run parts of it. */
  runs: AgentType;
  /** Where the shell or the agent works now; undefined where the system does not tell. */
  folder: string | undefined;
  /**
   * Types, and submits the line a moment later unless the user is to do so. A terminal that was closed, restarted,
   * left by its agent, asks for a permission or runs another program meanwhile gets nothing: the user is told, and
   * the answer is false.
   */
  type(text: string, submits?: boolean): Promise<boolean>;
}

/**
 * The way of every text that the window types: asks the core what runs there. Says so when that is nothing, or a
 * program that would take the text for something else.
 */
export async function typingTarget(
  { core, store }: WindowContext,
  sessionId: string,
  projectPath?: string,
): Promise<TypingTarget | undefined> {
  const ask = () => core.getTerminalProgram(sessionId, projectPath).catch(() => null);
  const chosen = await ask();
  if (!chosen || chosen.isBusy) {
    showNotice(store, whyNotTyped(chosen?.isBusy));
    return undefined;
  }
  const press = async (keys: string, refusal?: string) => {
    const now = await ask();
    const isStillMeant =
      now?.generation === chosen.generation &&
      now.runs === chosen.runs &&
      !now.isBusy &&
      now.status !== 'waiting_permission';
    if (isStillMeant) core.writePty(sessionId, keys);
    else showNotice(store, refusal ?? whyNotTyped(now?.isBusy));
    return isStillMeant;
  };
  return {
    runs: chosen.runs,
    folder: chosen.folder,
    type: async (text, submits = true) => {
      // A command must not join what stands on the shell's line already.
      const line = submits ? (chosen.emptyLine ?? '') + text : text;
      const keys = chosen.runs === 'shell' ? line : formatAgentPrompt(text, chosen.acceptsPaste);
      if (!(await press(keys))) return false;
      if (!submits) return true;
      await new Promise((resolve) => setTimeout(resolve, ENTER_DELAY_MS));
      return press('\r', t('terminal.notSubmitted'));
    },
  };
}

const whyNotTyped = (isBusy: boolean | undefined) =>
  isBusy
    ? t('terminal.notTyped')
    : say('Nothing was typed: the terminal has ended, runs something else by now or asks for a permission.');

/** Sends a command of a panel or the status bar to the terminal that the user works in. */
export async function handleSendCommandToActiveTerminal(
  window: WindowContext,
  sessions: Sessions,
  command: string,
): Promise<void> {
  const { store } = window;
  sessions.revealTerminals();
  const target =
    store.get(activeSessionIdAtom) ?? store.get(visiblePaneIdsAtom)[0] ?? store.get(sessionsAtom)[0]?.id;
  if (!target) return;
  window.widgets.focus(target);
  const line = /^([^\r]+)\r$/.exec(command)?.[1];
  const terminal = await typingTarget(window, target);
  await terminal?.type(line ?? command, line !== undefined);
}
