import type { Written } from './fakeAgent';
import type { FakeTerminal } from './fakeTerminal';

/** All that the user and hand-overs type in a trial holds this letter, and nothing that the Autopilot types. */
export const USERS_LETTER = 'ü';

/** Each text that the Autopilot is given to type in a trial ends in a mark of its own. */
export const markOf = (number: number) => `<${number}>`;
const MARK = /<\d+>/g;

/** Watches every write into a terminal, and tells which of the Autopilot's should not have been. */
export function watchBytes(terminal: FakeTerminal, broken: (rule: string, written: Written) => void): void {
  const entered = new Set<string>();
  let awaitsEnter = false;
  terminal.agent.onWritten = (written) => {
    const { by, data, mode, box } = written;
    if (by !== 'autopilot') return;
    const asks = mode === 'permission' || mode === 'dialog';
    const isText = data.search(MARK) >= 0;
    if (terminal.session.transferring) broken('into a hand-over', written);
    else if (mode === 'exited') broken('into the bare shell', written);
    else if (!asks && box.includes(USERS_LETTER)) broken("into the user's draft", written);
    else if (mode === 'permission' && isText) broken('a text into a permission', written);
    // Any other Enter is a key for the prompt.
    else if (data === '\r' && asks && awaitsEnter && terminal.session.pendingSubmit)
      broken("a text's Enter into a prompt", written);
    else if (data === '\r' && !asks) {
      const marks = box.match(MARK) ?? [];
      if (marks.length > 1) broken('two texts as one', written);
      if (marks.some((mark) => entered.has(mark))) broken('a second Enter for a text', written);
      if (!terminal.agent.willSwallow(data)) for (const mark of marks) entered.add(mark);
    }
    awaitsEnter = isText && !asks;
  };
}
