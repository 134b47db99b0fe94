import { errorText } from '../../../shared/errorText';
import { failureOf, TIMED_OUT, textOfAnswer, toolCallsOf, toolResultMessage, withCallIds } from './messages';
import type { ConversationMessage, ModelCall, ToolCall, ToolCallResult, ToolLoopRequest } from './records';
import { unlessAborted, withSignal } from './signals';

const MOST_STEPS = 10;
/** A tool that is typing into a terminal must get to book what it has typed. */
const TOOL_GRACE_MS = 5_000;
const REFUSES_TOOLS = [
  /(?:tool|function).*(?:not\s+(?:support|enabled)|unsupport|invalid|requires\s+--)/i,
  /(?:\bnot?\b|n't\b).*\bsupport.*(?:tool|function)/i,
  /(?:unsupport|unrecogni[sz]ed).*(?:tool|function)/i,
];

export class ToolsUnsupported extends Error {}

export interface LoopEnd {
  text: string;
  steps: number;
  finishedByTool?: true;
}

/** Lets the model call tools until it has nothing more to ask, adding each turn to `messages`. Throws what ends it early. */
export async function converse(
  call: ModelCall,
  request: ToolLoopRequest,
  messages: ConversationMessage[],
  signal: AbortSignal,
): Promise<LoopEnd> {
  const { systemPrompt, tools, wantsJson, maxSteps = 6, maxTokens = 500, stepTimeoutMs } = request;
  const budget = Math.min(MOST_STEPS, Math.max(1, Math.floor(maxSteps) || 1));
  let text = '';
  for (let steps = 1; steps <= budget; steps += 1) {
    const context = { systemPrompt, messages: [...messages], tools: [...tools] };
    const asked = withSignal({ signal, timeoutMs: stepTimeoutMs }, (ofStep) =>
      call(context, { signal: ofStep, maxTokens, wantsJson }),
    );
    const answer = withCallIds(await unlessAborted(asked, request.signal));
    request.signal?.throwIfAborted();
    const failure = failureOf(answer);
    if (failure) {
      const { stopReason, errorMessage = '' } = answer;
      const isRefusal = REFUSES_TOOLS.some((pattern) => pattern.test(errorMessage));
      throw isRefusal && steps === 1 && stopReason === 'error'
        ? new ToolsUnsupported(failure)
        : new Error(failure);
    }
    text = textOfAnswer(answer) || text;
    messages.push(answer);
    const toolCalls = toolCallsOf(answer);
    if (toolCalls.length === 0) return { text, steps };
    for (const toolCall of toolCalls) {
      const result = await unlessAborted(execute(request, toolCall, signal), signal, TOOL_GRACE_MS);
      messages.push(toolResultMessage(toolCall, result));
      if (signal.aborted) throw new Error(TIMED_OUT);
      if (result.done) return { text, steps, finishedByTool: true };
    }
  }
  return { text, steps: budget };
}

/** A tool that fails does not end the loop: the model hears of it and decides. */
async function execute(
  request: ToolLoopRequest,
  call: ToolCall,
  signal: AbortSignal,
): Promise<ToolCallResult> {
  try {
    return await request.executeTool(call, signal);
  } catch (error) {
    return { content: `Tool error: ${errorText(error)}`, isError: true };
  }
}
