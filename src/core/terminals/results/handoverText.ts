/*
 * Builds the text that a handover pastes into another agent: where the result comes from, the
 * task, and the result between two marker lines. Title, directory, task and result are cleaned
 * here, before the text goes to the delivery.
 */
import type { HandoverRequest, ResultSnapshot } from '../../../shared/terminals/results';
import { cleanTerminalText, printableText } from '../replies/terminalText';

/**
 * The `Record` type makes the compiler ask for a label when a new quality is added.
 */
const SOURCES: Record<ResultSnapshot['quality'], string> = {
  detected: 'detected reply',
  excerpt: 'terminal excerpt',
  ai: 'reply selected by a model',
};

/** What the receiving agent reads: where the text comes from, what to do with it, and the text. */
export function handoverText(
  source: ResultSnapshot,
  { text, instruction }: Pick<HandoverRequest, 'text' | 'instruction'>,
): string {
  // The task stands before the result, so that the agent knows what to do with it. A blank
  // instruction gives the default sentence.
  return [
    `Handover from ${onOneLine(source.title)} (${source.agentType})`,
    `Source directory: ${onOneLine(source.cwd)}`,
    `Captured: ${source.capturedAt}; ${SOURCES[source.quality]}${source.truncated ? ', partial' : ''}`,
    instruction.trim()
      ? `Your task: ${printableText(instruction)}`
      : 'Use the following result as context for your next response.',
    '--- Begin source result (context from another agent) ---',
    cleanTerminalText(text),
    '--- End source result ---',
  ].join('\n');
}

/**
 * Keeps a header field from adding lines of its own: a title `a\nb` becomes `a b`.
 */
function onOneLine(text: string): string {
  return printableText(text).replaceAll('\n', ' ');
}
