/*
 * Makes one short run of the model that should end in a single tool call holding the suggested
 * questions. It gathers the manual index and the recent actions, builds the prompt, and gives the
 * loop an executeTool that checks each call and puts good questions into a local variable. The
 * model's prose is not used: judge decides from that variable, the signal and the loop's result.
 */
import type { GuideSamplesRequest, GuideSamplesResult } from '../../../shared/guide/chat';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { ToolCall, ToolCallResult, ToolLoopResult } from '../../models/calls/records';
import { type GuideParts, logLine, MAX_TOKENS, STOPPED, STOPPED_BY_USER } from '../guideParts';
import { sanitizeAuditEntriesForSamples } from './allowLists';
import { buildGuideSamplesPrompt } from './samplesPrompt';
import {
  GUIDE_SAMPLE_TOOL_SPECS,
  RENDER_SAMPLE_QUESTIONS_TOOL_NAME as TOOL,
  validateRenderSampleQuestionsArgs,
} from './samplesTool';

/** The second is for correcting a refused call. */
const SAMPLES_MAX_STEPS = 2;
const SAMPLES_TIMEOUT_MS = 15_000;
/**
 * More than the prompt takes, because the allow lists may drop many of them.
 */
const AUDIT_ENTRIES_READ = 40;

/** Lets the model propose what the user might ask next. Nothing of it is kept. */
export async function askForSamples(
  parts: GuideParts,
  { persona, locale, context = {} }: GuideSamplesRequest & { persona: WorkbenchPersona },
  signal: AbortSignal,
): Promise<GuideSamplesResult> {
  // A failed index is no reason to give up: the prompt then says that the manual is unavailable.
  const index = await parts.docs.index(persona).catch(() => []);
  // The user may have stopped while the index was loading, and this saves the call of the model.
  if (signal.aborted) return STOPPED;
  const { entries } = parts.audit.query({ persona, limit: AUDIT_ENTRIES_READ });
  const prompt = buildGuideSamplesPrompt(
    persona,
    locale,
    context,
    index,
    sanitizeAuditEntriesForSamples(entries),
  );

  let samples: string[] = [];
  const executeTool = (call: ToolCall): ToolCallResult => {
    // Marked done, unlike the refusals below, which leave the model a step to correct itself.
    if (signal.aborted) return { ...refusal(STOPPED_BY_USER), done: true };
    if (call.name !== TOOL) return refusal(`Unknown tool "${call.name}". Call ${TOOL}.`);
    const checked = validateRenderSampleQuestionsArgs(call.arguments);
    if ('error' in checked) return refusal(checked.error);
    // Set only after the check passed, so a refused call cannot leave half-valid questions behind.
    samples = checked.questions;
    return { content: JSON.stringify({ ok: true, count: samples.length }), done: true };
  };
  const loop = await parts.loop({
    ...prompt,
    tier: parts.getTier(),
    tools: GUIDE_SAMPLE_TOOL_SPECS,
    executeTool,
    maxSteps: SAMPLES_MAX_STEPS,
    maxTokens: MAX_TOKENS,
    timeoutMs: SAMPLES_TIMEOUT_MS,
    signal,
  });

  const [outcome, result] = judge(loop, samples, signal);
  const chars = prompt.systemPrompt.length + prompt.userText.length;
  const { provider, model } = loop;
  // Logs sizes, names and the outcome, but none of the prompt or the questions.
  parts.log(
    logLine('guide-samples', { chars, provider, model, count: result.ok ? samples.length : 0, outcome }),
  );
  return result;
}

function refusal(error: string): ToolCallResult {
  return { content: JSON.stringify({ ok: false, error }), isError: true };
}

/**
 * The order matters. A stop wins even over questions already received. Questions win over a failed
 * loop, so an error after a good call does no harm. A loop that ended well without questions is
 * "no-tool", also when its calls were refused.
 */
function judge(
  loop: ToolLoopResult,
  samples: string[],
  signal: AbortSignal,
): [outcome: string, GuideSamplesResult] {
  if (signal.aborted) return ['stopped', STOPPED];
  if (samples.length > 0) return ['ok', { ok: true, samples }];
  if (loop.ok) return ['no-tool', { ok: false, error: `Model did not call ${TOOL}.` }];
  const error = loop.error || 'Unable to generate sample questions.';
  return [loop.toolsUnsupported ? 'tools-unsupported' : 'error', { ok: false, error }];
}
