import { say, t } from '../../../shared/language';
import { formatAgentPrompt } from '../../../shared/terminals/paste';
import type { AgentType, TerminalProgram } from '../../../shared/terminals/records';
import { activeSessionIdAtom, sessionsAtom, visiblePaneIdsAtom } from '../cells';
import type { WindowContext } from '../context';
import { showNotice } from '../notice';

const ENTER_DELAY_MS = 250;

/** A terminal as it was when the user chose it. */
export interface TypingTarget {
  /** What reads the keys. A prompt is for an agent alone: a shell would run parts of it. */
  runs: AgentType;
  shell: TerminalProgram['shell'];
  /** Where the shell or the agent works now; undefined where the system does not tell. */
  folder: string | undefined;
  /**
   * Types, and submits the line a moment later unless the user is to do so. A terminal that meanwhile was closed,
   * restarted or left by its agent, asks something, holds unsent text or runs another program gets nothing: the user
   * is told, and the answer is false.
   */
  type(text: string, submits?: boolean): Promise<boolean>;
}

export interface TypingOptions {
  /** Also hears why nothing is typed. */
  tell?: (refusal: string) => void;
  /** The text is a command that the user has written for such places: a shell behind `ssh` gets it, too. */
  isUsersOwn?: boolean;
}

/**
 * The way of every text that the window types: asks the core what runs there. Says so when that is nothing, or would
 * take the text for something else.
 */
export async function typingTarget(
  { core, store }: WindowContext,
  sessionId: string,
  projectPath?: string,
  { tell, isUsersOwn = false }: TypingOptions = {},
): Promise<TypingTarget | undefined> {
  const ask = () => core.getTerminalProgram(sessionId, projectPath).catch(() => null);
  const refuse = (reason = goneText()) => {
    showNotice(store, reason);
    tell?.(reason);
  };
  const whyNot = (program: TerminalProgram | null, isEnter?: boolean) =>
    program?.isElsewhere && !program.isBusy && !isUsersOwn ? elsewhereText() : whyNotTyped(program, isEnter);
  const chosen = await ask();
  const obstacle = whyNot(chosen);
  if (!chosen || obstacle) {
    refuse(obstacle);
    return undefined;
  }
  const press = async (keys: string) => {
    const now = await ask();
    const isEnter = keys === '\r';
    const reason = whyNot(now, isEnter);
    const isSame = now?.generation === chosen.generation && now.runs === chosen.runs;
    if (isSame && !reason) core.writePty(sessionId, keys);
    else refuse(isEnter ? t('terminal.notSubmitted') : reason);
    return isSame && !reason;
  };
  return {
    runs: chosen.runs,
    shell: chosen.shell,
    folder: chosen.folder,
    type: async (text, submits = true) => {
      // A command must not join what stands on the shell's line already.
      const line = submits ? (chosen.emptyLine ?? '') + text : text;
      const keys = chosen.runs === 'shell' ? line : formatAgentPrompt(text, chosen.acceptsPaste);
      if (!(await press(keys))) return false;
      if (!submits) return true;
      await new Promise((resolve) => setTimeout(resolve, ENTER_DELAY_MS));
      return press('\r');
    },
  };
}

/** Before Enter, the text itself stands in the input box, and may fill a low pane. */
function whyNotTyped(program: TerminalProgram | null, isEnter = false): string | undefined {
  if (!program) return goneText();
  const { isBusy, status, obstacle } = program;
  if (isBusy) return t('terminal.notTyped');
  if (status === 'waiting_permission' || obstacle === 'dialog' || (obstacle === 'other' && !isEnter))
    return say('Nothing was typed: a question or a menu is open in the terminal. Answer or close it first.');
  return obstacle === 'draft' && !isEnter
    ? say('Nothing was typed: unsent text stands in the agent’s input box. Send or clear it first.')
    : undefined;
}

const elsewhereText = () =>
  say(
    'Nothing was typed: ssh, screen or a similar program has the terminal, and Pelm cannot see what reads the keys behind it.',
  );
const goneText = () => say('Nothing was typed: the terminal has ended or runs something else by now.');

/** Sends a command of a panel or the status bar to the terminal that the user works in. */
export async function handleSendCommandToActiveTerminal(
  window: WindowContext,
  sessions: { showTerminals(): void },
  command: string,
): Promise<void> {
  const { store } = window;
  sessions.showTerminals();
  const target =
    store.get(activeSessionIdAtom) ?? store.get(visiblePaneIdsAtom)[0] ?? store.get(sessionsAtom)[0]?.id;
  if (!target) return;
  window.widgets.focus(target);
  const line = /^([^\r]+)\r$/.exec(command)?.[1];
  const terminal = await typingTarget(window, target);
  await terminal?.type(line ?? command, line !== undefined);
}
