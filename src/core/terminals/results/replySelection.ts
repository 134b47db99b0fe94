/*
 * Has a model choose row numbers and cuts the reply out of the terminal's own rows. The session
 * must be idle; its rows are read once, numbered and sent, then read again after the answer,
 * because the numbers mean nothing on a changed screen. The chosen rows are cleaned and remembered
 * as a snapshot of quality "ai". Each failure is thrown with a message that tells what went wrong.
 */
import type { ResultSnapshot } from '../../../shared/terminals/results';
import { readJsonAnswer } from '../../models/answers/jsonAnswer';
import { cleanTerminalText, dedent, printableText, resultSignature } from '../replies/terminalText';
import type { LiveSessions, PtySession } from '../session/ptySession';
import type { HeldResults } from './heldResults';
import { SELECT_PROMPT } from './prompts';
import type { Reviewer } from './reviewer';
import type { ScreenCapture } from './screenCapture';
import { takeSnapshot } from './snapshot';

/** Lets the application's model say where a reply begins and ends. The text itself always comes from the screen. */
export class ReplySelection {
  constructor(
    private readonly sessions: LiveSessions,
    private readonly held: HeldResults,
    private readonly screens: ScreenCapture,
    private readonly reviewer: Reviewer,
  ) {}

  async select(sessionId: string, tier: string): Promise<ResultSnapshot> {
    const session = await this.idleSession(sessionId);
    // Kept from before the model call, since the session object can stay live while its generation
    // moves on.
    const { generation } = session;
    const rows = readRows(session);
    if (rows.length === 0) throw new Error('The terminal has no output to select from.');
    const { start, end } = await this.askForRows(session, rows, tier);

    const isSame = this.sessions.isLive(session) && session.generation === generation;
    // Compares the content of the rows, so output that leaves the same text does not void the
    // selection.
    if (!isSame || resultSignature(readRows(session)) !== resultSignature(rows)) {
      throw new Error('The terminal changed during selection. Try again.');
    }
    // Rows are numbered from 1 and the end is included: start 3 and end 5 become slice(2, 5). The
    // answer's bullet is taken off the first row before the common indent is removed.
    const [first = '', ...rest] = rows.slice(start - 1, end);
    const text = cleanTerminalText(dedent([first.replace(/^[●•]\s*/u, ''), ...rest])).trim();
    if (!text) throw new Error('The reviewer selected empty rows. Try again.');
    return this.held.remember(takeSnapshot(session, { scope: 'reply', quality: 'ai', text }));
  }

  private async idleSession(sessionId: string): Promise<PtySession> {
    const session = this.sessions.get(sessionId);
    await session?.flush();
    // Checked after the flush, because the terminal may have closed while it was awaited.
    if (!session || session.agentType === 'shell' || !this.sessions.isLive(session)) {
      throw new Error('The terminal is no longer available.');
    }
    if (this.screens.busy(session)) throw new Error('The agent is busy. Let it finish the turn first.');
    return session;
  }

  private async askForRows(
    { agentType }: PtySession,
    rows: readonly string[],
    tier: string,
  ): Promise<{ start: number; end: number }> {
    // The numbers are written into the text so that the model can copy them instead of counting
    // rows.
    const numbered = rows.map((row, index) => `${index + 1}| ${row}`);
    const { text } = await this.reviewer.ask('AgentReplySelect', `${rows.length} rows`, {
      tier,
      systemPrompt: SELECT_PROMPT,
      wantsJson: true,
      userText: [`Agent: ${agentType}`, 'Terminal rows:', '<<<', ...numbered, '>>>'].join('\n'),
      maxTokens: 1000,
    });
    const answer = readJsonAnswer(text);
    if (!answer) throw new Error('The reviewer returned an unreadable selection. Try again.');
    // Whatever is not a number, such as "3" in quotes or a missing field, becomes NaN. It then
    // fails the integer check and is not mistaken for the answer 0 and 0, which means that there
    // is no reply.
    const [start = 0, end = 0] = [answer.start, answer.end].map((row) =>
      typeof row === 'number' ? row : Number.NaN,
    );
    if (start === 0 && end === 0) {
      throw new Error('The reviewer found no reply in the recent terminal output.');
    }
    const isValid = Number.isInteger(start) && Number.isInteger(end) && start >= 1 && start <= end;
    if (!isValid || end > rows.length) {
      throw new Error('The reviewer returned an invalid selection. Try again.');
    }
    return { start, end };
  }
}

/** The result window without blank rows at its end. */
function readRows(session: PtySession): string[] {
  // When all rows are blank, findLastIndex gives -1 and the slice is empty, which select reports
  // as no output.
  const rows = session.rows().map((row) => printableText(row).trimEnd());
  return rows.slice(0, rows.findLastIndex((row) => row !== '') + 1);
}
