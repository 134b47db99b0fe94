import { atom } from 'jotai';
import { say } from '../../../shared/language';
import { dockStateAtom } from '../../frame/docks/dockCells';
import { onOneLine } from '../../quickActions/template';
import type { WindowContext } from '../../state/context';
import { projectTerminalAtom } from '../../state/sessions/sessionLists';
import { typingTarget } from '../../state/sessions/typing';
import { dockProjectAtom } from '../cells';
import { pathSeenFrom } from './promptText';

/** Writes a dock's status line. */
export type Announce = (text: string, tone?: 'ok' | 'err') => void;

/** The terminal that was focused at the click. */
export interface Recipient {
  title: string;
  /** Also when its agent has ended: a shell would run parts of a prompt. */
  isShell: boolean;
  /** How a file of the project is named there: in full where it works in a worktree or another folder. */
  pathOf(relativePath: string): string;
}

export interface Handover {
  /** Without Enter. */
  line: string;
  /** For the status line, once the line has been typed and submitted. */
  said?: string;
}

/** The status line says that nothing was typed, which must not stay there once something has been. */
const hasRefusedAtom = atom(false);

/** What buttons call the terminal that a hand-off would go to; undefined without one. */
export const recipientTitleAtom = atom((get) => get(projectTerminalAtom)?.title);

/**
 * Types one line into the terminal that is focused now, however long `write` takes, and says what became of it.
 * Where `write` answers nothing, nothing is typed or said. True when the line was submitted.
 */
export async function handOff(
  window: WindowContext,
  announce: Announce,
  write: (to: Recipient) => Handover | undefined | Promise<Handover | undefined>,
): Promise<boolean> {
  const chosen = await chooseTerminal(window, announce);
  if (!chosen) return false;
  const handover = await write(chosen.to);
  if (!handover || !(await chosen.submit(onOneLine(handover.line)))) return false;
  if (chosen.hasLostAgent) {
    const values = { agent: chosen.to.title };
    announce(
      say('No agent runs in {agent} anymore. Its shell shows the file; the prompt was not sent.', values),
    );
  } else if (handover.said) announce(handover.said, 'ok');
  return true;
}

/** Types a project's own command into the focused terminal, whatever runs there. */
export async function runInTerminal(
  window: WindowContext,
  announce: Announce,
  command: string,
): Promise<boolean> {
  const chosen = await chooseTerminal(window, announce);
  if (!chosen) return false;
  const submitted = chosen.submit(
    chosen.to.isShell ? command.split('\n').map(onOneLine).join('\n') : onOneLine(command),
  );
  window.widgets.focus(chosen.id);
  return submitted;
}

async function chooseTerminal(window: WindowContext, announce: Announce) {
  const refuse = (reason: string): undefined => {
    window.store.set(hasRefusedAtom, true);
    announce(reason, 'err');
  };
  const session = window.store.get(projectTerminalAtom);
  if (!session) return refuse(say('Nothing was typed: open a terminal first.'));
  const { projectPath } = window.store.get(dockProjectAtom);
  const values = { agent: session.title };
  if (session.lastStatus === 'exited') return refuse(say('Nothing was typed: {agent} has exited.', values));
  const terminal = await typingTarget(window, session.id, projectPath, { tell: refuse });
  if (!terminal) return undefined;
  const pathOf = (path: string) => pathSeenFrom(terminal.folder ?? session.cwd, projectPath, path);
  const isShell = terminal.runs === 'shell';
  return {
    id: session.id,
    to: { title: session.title, isShell, pathOf },
    hasLostAgent: isShell && session.agentType !== 'shell',
    submit: async (line: string) => {
      window.store.set(dockStateAtom, (docks) => ({
        ...docks,
        isOnScreen: true,
        terminals: true,
        maximized: null,
      }));
      if (window.store.get(hasRefusedAtom)) announce('');
      window.store.set(hasRefusedAtom, false);
      return terminal.type(line);
    },
  };
}
