import { randomUUID } from 'node:crypto';
import type { ResultSnapshot } from '../../../shared/terminals/results';
import { RESULT_MAX_CHARS } from '../../../shared/terminals/results';
import { resultSignature } from '../replies/terminalText';
import type { PtySession } from '../session/ptySession';

export type CapturedText = Pick<ResultSnapshot, 'scope' | 'quality' | 'text'> & {
  /** The text is only the end of what there was. */
  truncated?: boolean;
};

/** A text of the terminal's agent as others get it; of a long one the end. */
export function takeSnapshot(session: PtySession, captured: CapturedText): ResultSnapshot {
  const { scope, quality, text, truncated = false } = captured;
  return {
    id: randomUUID(),
    sessionId: session.id,
    generation: session.generation,
    title: session.title,
    agentType: session.agentType,
    cwd: session.cwd,
    capturedAt: new Date().toISOString(),
    signature: resultSignature([text]),
    scope,
    quality,
    text: text.slice(-RESULT_MAX_CHARS),
    truncated: truncated || text.length > RESULT_MAX_CHARS,
  };
}
