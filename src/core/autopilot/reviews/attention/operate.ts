/*
 * Puts the captured screen before a model and leaves what came of it in `review.tools`. The first
 * try is a tool loop, in which the model acts through calls while it reads. A model that cannot
 * call tools is asked once more for a single JSON object, and `carryOut` turns that verdict into
 * keys or text. The caller learns only whether there is something to judge, and finds the input
 * sent, the decision and the reviewer on the review itself.
 */
import { AUTOPILOT_SHARED_CONTEXT_TOOLS } from '../../asking/coordinationTools';
import { buildTriggerContextText, formatAgentsStatusForPrompt } from '../../context/promptBlocks';
import { executeTerminalTool } from '../../operating/executeTerminalTool';
import { sendKeys } from '../../operating/keys';
import type { FinishDecision } from '../../operating/toolState';
import { AUTOPILOT_TERMINAL_TOOLS } from '../../operating/toolTable';
import { typeTextTool } from '../../operating/typeText';
import { attentionPromptForLevel } from '../../prompts/operatorPrompts';
import { formatSnapshotForTool } from '../../prompts/snapshot';
import { type AttentionVerdict, parseAttentionReply } from '../../prompts/verdicts';
import { isSameSignature } from '../../screen/signature';
import { recordGoalReviewerMetric } from '../../state/registry';
import { joinLines, promptHead, screenSignature, stillHolds } from '../../typing/hold';
import { outcomeWithoutAction, reviewerOf } from '../review';
import type { AttentionReview } from './attentionReview';

/**
 * Goes behind the same system prompt. The action names here must stay those that `carryOut` has a
 * case for.
 */
const WITHOUT_TOOLS = [
  'Tool calling is unavailable on this model. Reply with one JSON object and nothing else:',
  '{"question":"<short prompt summary>","action":"send_keys"|"type_text"|"ask_user"|"none","keys":["Enter"],"text":"","reason":"<at most 20 words>"}',
];

/** Lets the model act; what it has done is in `review.tools`. False when it has given nothing to go by. */
export async function operate(review: AttentionReview): Promise<boolean> {
  const { autopilot, session, s, tools } = review;
  const { services } = autopilot;
  const systemPrompt = attentionPromptForLevel(review.level, true);
  const { tier } = services.getConfig();
  // The signal is taken once, so both model calls and the checks for an abort below look at the
  // same one, even should `s.lost` be replaced meanwhile.
  const request = { tier, userText: userTextOf(review), whenSlow: 'wait', signal: s.lost } as const;
  const loop = await services.runToolLoop({
    ...request,
    systemPrompt,
    tools: [...AUTOPILOT_TERMINAL_TOOLS, ...AUTOPILOT_SHARED_CONTEXT_TOOLS],
    maxSteps: 5,
    maxTokens: 500,
    timeoutMs: 45_000,
    executeTool: (call) => executeTerminalTool(review, tools, call),
  });
  review.by = reviewerOf(loop);
  recordGoalReviewerMetric(review.run, loop.latencyMs);
  // Only missing tool support leads on to the second request. A loop that failed after it had sent
  // input still counts as having acted, so that the input gets recorded; one that failed with
  // nothing sent gives false.
  if (loop.ok || !loop.toolsUnsupported) {
    if (!request.signal.aborted) autopilot.runs.setReviewerFailure(review.run, loop.error);
    return loop.ok || tools.sentInput;
  }

  const reply = await services.complete({
    ...request,
    systemPrompt: joinLines(systemPrompt, ...WITHOUT_TOOLS),
    wantsJson: true,
    maxTokens: 350,
    timeoutMs: 35_000,
  });
  review.by = reviewerOf(reply);
  if (!request.signal.aborted) autopilot.runs.setReviewerFailure(review.run, reply.error);
  const verdict = reply.ok ? parseAttentionReply(reply.text ?? '') : undefined;
  // Flushed before the comparison, which must read the screen as it stands after the wait for the
  // model.
  await session.flush();
  // Its keys were meant for the screen that it was shown.
  const isSameScreen =
    session.status() === 'needs_attention' && isSameSignature(screenSignature(session), review.screenSig);
  if (!reply.ok || !isSameScreen || !stillHolds(review)) return false;
  // A reply that cannot be parsed has no verdict: nothing is sent, the decision stays undefined,
  // and `recordOutcome` still gets to see the review.
  const decision = verdict && (await carryOut(review, verdict));
  const asked = verdict?.question || review.snippet || 'Interactive terminal prompt';
  tools.finishDecision = decision && { ...decision, request: asked };
  return true;
}

/**
 * The snapshot is the one that `screenSig` was made from, so the later comparison tests the very
 * screen that the model has read.
 */
function userTextOf(review: AttentionReview): string {
  const { autopilot, session, s, snippet } = review;
  return joinLines(
    ...promptHead(review),
    buildTriggerContextText(autopilot, session, s, 'needs_attention', s.peerAnswers),
    formatAgentsStatusForPrompt(autopilot, review.context.projectKey, session.id),
    snippet && `Detected prompt summary: ${snippet}`,
    review.goalContext,
    'Current terminal snapshot:',
    formatSnapshotForTool(review.snapshot),
  );
}

/** Through the tools, and so past the same rules. */
async function carryOut(
  review: AttentionReview,
  { action, keys, text, reason }: AttentionVerdict,
): Promise<FinishDecision | undefined> {
  const { tools } = review;
  switch (action) {
    case 'send_keys':
      // When `sendKeys` answers something truthy, no answer is claimed here, and the decision that
      // `tools` holds is passed on.
      if (await sendKeys(review, tools, keys)) return tools.finishDecision;
      return {
        outcome: review.isTrustPrompt ? 'approved' : 'answered',
        answer: tools.actionSummary,
        reason: reason || 'Operated terminal menu',
      };
    // Whether the text went in is read from `sentInput`; without it there is no decision to
    // report.
    case 'type_text':
      await typeTextTool(review, tools, { text });
      return tools.sentInput
        ? { outcome: 'answered', answer: text, reason: reason || 'Typed reply' }
        : undefined;
    case 'ask_user':
      return { outcome: outcomeWithoutAction(review), reason: reason || 'Requires developer input' };
    case 'none':
      return { outcome: 'reviewed', reason: reason || 'No terminal input needed' };
  }
}
