import { join } from 'node:path';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { AgentType } from '../../../shared/terminals/records';
import { claudeConversations } from './claudeConversations';
import { fileLength, jsonLines } from './jsonLines';
import type { PromptReply } from './screenReply';

/** Yields the reply to the bookmarked prompt once it stands in the tool's own transcript. */
export type TranscriptReader = () => Promise<PromptReply | undefined>;

const SESSION_UUID = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/i;

/**
 * Remembers how long Claude Code's transcript is before the prompt is typed, so that the reader sees only what
 * follows. The other tools have no transcript that is read.
 */
export function bookmarkHandoffTranscript(
  agentType: AgentType,
  cwd: string,
  prompt: string,
  cliSessionId: string | undefined,
): TranscriptReader | undefined {
  if (agentType !== 'claude' || !cliSessionId || !SESSION_UUID.test(cliSessionId)) return undefined;
  const path = join(claudeConversations(cwd), `${cliSessionId}.jsonl`);
  const start = fileLength(path);
  return () => readReply(path, start, cliSessionId, prompt).catch(() => undefined);
}

async function readReply(
  path: string,
  start: number,
  cliSessionId: string,
  prompt: string,
): Promise<PromptReply | undefined> {
  const turn = new TranscriptTurn(prompt);
  for await (const line of jsonLines(path, start)) {
    const entry = readEntry(line, cliSessionId);
    if (entry && !turn.take(entry)) return undefined;
  }
  return turn.reply;
}

interface TranscriptEntry {
  type: unknown;
  messageId: unknown;
  stopReason: unknown;
  text: string;
  blockTypes: readonly unknown[];
}

/** An entry of the conversation itself; notes of the tool and side conversations do not count. */
function readEntry(line: Record<string, unknown>, cliSessionId: string): TranscriptEntry | undefined {
  const { message } = line;
  if (line.sessionId !== cliSessionId || line.isSidechain || line.isMeta || !isPlainObject(message))
    return undefined;
  const blocks = Array.isArray(message.content) ? message.content.filter(isPlainObject) : [];
  const texts = blocks.filter((block) => block.type === 'text').map((block) => block.text);
  return {
    type: line.type,
    messageId: message.id,
    stopReason: message.stop_reason,
    text: typeof message.content === 'string' ? message.content : texts.join('\n'),
    blockTypes: blocks.map((block) => block.type),
  };
}

/** Gathers the reply of the one turn that began with the prompt. */
class TranscriptTurn {
  reply: PromptReply | undefined;
  private hasBegun = false;
  private lastMessageId: unknown;

  constructor(private readonly prompt: string) {}

  /** False when another turn has come in between. */
  take(entry: TranscriptEntry): boolean {
    if (entry.type === 'user') return entry.blockTypes.includes('tool_result') || this.begin(entry);
    if (entry.type === 'assistant' && this.hasBegun) this.gather(entry);
    return true;
  }

  private begin(entry: TranscriptEntry): boolean {
    const isOther = this.hasBegun || entry.text !== this.prompt;
    this.hasBegun = true;
    return !isOther;
  }

  private gather({ messageId, text, blockTypes, stopReason }: TranscriptEntry): void {
    const goesOn = this.reply !== undefined && messageId === this.lastMessageId;
    this.lastMessageId = messageId;
    if (blockTypes.includes('tool_use')) {
      this.reply = undefined;
    } else if (text !== '') {
      const fullText = goesOn ? `${this.reply?.fullText}\n${text}` : text;
      this.reply = { fullText, partial: stopReason === 'max_tokens' };
    }
  }
}
