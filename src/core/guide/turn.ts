/*
 * Answers one question: it loads the manual index, builds the prompt, runs the tool loop and
 * reduces what comes back to one result. A model that cannot use tools gets a second, plain call.
 * The abort signal goes along through all of this, and a stop outranks an answer that is already
 * there. Only a successful turn reaches the memory or hands back messages for the conversation.
 */
import { type GuideChatRequest, type GuideChatResult, isStepMessage } from '../../shared/guide/chat';
import { withLanguageMetadata } from '../../shared/language/authoredText';
import type { WorkbenchPersona } from '../../shared/persona';
import {
  ABORTED,
  type CompleteTextRequest,
  type CompleteTextResult,
  type ConversationMessage,
  type ToolCall,
  type ToolCallResult,
  type ToolLoopResult,
} from '../models/calls/records';
import { unlessAborted } from '../models/calls/signals';
import { type GuideParts, logLine, MAX_TOKENS, STOPPED, STOPPED_BY_USER } from './guideParts';
import { buildGuideSystemPrompt } from './systemPrompt';
import { GUIDE_TOOL_SPECS } from './tools/toolSpecs';

const MAX_STEPS = 10;
const TIMEOUT_MS = 60_000;
export const STOPPED_EARLY_NOTICE =
  'I stopped before finishing because this took too many steps. Ask me to continue or narrow the question.';

export interface Turn extends GuideChatRequest {
  persona: WorkbenchPersona;
  history: readonly ConversationMessage[];
  signal: AbortSignal;
}

interface TurnEnd {
  result: GuideChatResult;
  /** The conversation with this turn, when the turn is to stay in it. */
  messages?: ConversationMessage[];
}

/** Answers one question, and notes it in the guide's memory. */
export async function runTurn(parts: GuideParts, turn: Turn): Promise<TurnEnd> {
  const { persona, text, locale, context = {}, history, signal } = turn;
  // A backend that is still starting must not keep a stopped turn alive.
  const index = await unlessAborted(parts.docs.index(persona), signal).catch(() => []);
  // A failed or stopped index has become an empty list by now, and the prompt then says that the
  // manual could not be loaded.
  const systemPrompt = buildGuideSystemPrompt(persona, locale, context, index);
  // Shared by the loop and the plain call. History and tools are added for the loop only, so the
  // plain call sees just this question.
  const call = {
    tier: parts.getTier(),
    systemPrompt,
    userText: text,
    maxTokens: MAX_TOKENS,
    timeoutMs: TIMEOUT_MS,
    signal,
  };
  const loop = await parts.loop({
    ...call,
    history,
    tools: GUIDE_TOOL_SPECS,
    maxSteps: MAX_STEPS,
    executeTool: (toolCall) => executeTool(parts, turn, toolCall),
  });

  // A stopped turn must not start a second call.
  const needsPlainCall = !loop.ok && loop.toolsUnsupported && !signal.aborted;
  const answered = needsPlainCall ? await answerWithoutTools(parts, call) : resultOf(loop);
  const result = signal.aborted || loop.error === ABORTED ? STOPPED : answered;
  // A rough measure of the prompt for the log, in characters and not tokens.
  const chars = systemPrompt.length + text.length + JSON.stringify(history).length;
  const { provider, model, steps = 0 } = loop;
  parts.log(logLine('guide', { chars, provider, model, steps, outcome: outcomeOf(result) }));
  if (!result.ok) return { result };

  // A step signal reports progress and asks nothing, so it is not remembered as a question.
  if (!isStepMessage(text)) {
    const { tourId, panelId } = context;
    parts.memory.recordQuestion({
      persona,
      source: 'ask-guide',
      question: text,
      answerSummary: result.answer,
      tourId,
      panelId,
    });
  }
  // A limited answer leaves no messages, so the turn stays out of the conversation.
  return { result, messages: result.limited ? undefined : loop.messages };
}

async function executeTool(
  parts: GuideParts,
  { persona, signal }: Turn,
  call: ToolCall,
): Promise<ToolCallResult> {
  if (signal.aborted) return { content: STOPPED_BY_USER, isError: true };
  // No tool leaves anything half done, so Stop does not wait for a slow one.
  const { content, isError, activity } = await unlessAborted(parts.tools(persona, call), signal);
  // Checked again because the stop may have come while the tool ran.
  if (!signal.aborted && activity) parts.onProgress(withLanguageMetadata({ persona, activity }));
  return { content, isError };
}

async function answerWithoutTools(parts: GuideParts, call: CompleteTextRequest): Promise<GuideChatResult> {
  const plain = await parts.complete(call);
  const { ok, text: answer, provider, model } = plain;
  // An empty text counts as a failure even when the call reports ok.
  return ok && answer ? { ok, answer, provider, model, limited: true } : failure(plain);
}

function resultOf(loop: ToolLoopResult): GuideChatResult {
  const { ok, text = '', provider, model, steps = 0, messages } = loop;
  if (!ok) return failure(loop);
  // Reaching the limit is not enough. Ten steps that end in an assistant text are a finished
  // answer, while ten that end in a tool result, or bring no text, get the notice.
  const isUnfinished = steps >= MAX_STEPS && (messages.at(-1)?.role === 'toolResult' || !text);
  if (!isUnfinished) return { ok, answer: text, provider, model, steps };
  // The filter drops an empty text, so the notice then stands without blank lines before it.
  const answer = [text, STOPPED_EARLY_NOTICE].filter(Boolean).join('\n\n');
  return { ok, answer, provider, model, steps, stoppedEarly: true };
}

function failure({ provider, model, error }: CompleteTextResult): GuideChatResult {
  return { ok: false, provider, model, error: error || 'Unable to reach the configured model.' };
}

function outcomeOf(result: GuideChatResult): string {
  if (!result.ok) return result.stopped ? 'stopped' : 'error';
  if (result.limited) return 'limited';
  return result.stoppedEarly ? 'stopped-early' : 'ok';
}
