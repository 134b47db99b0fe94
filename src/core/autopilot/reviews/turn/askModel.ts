/*
 * Asks the model what should happen after an agent's turn and returns a verdict, an error, or
 * neither. askForVerdict builds one request and runs it as a tool loop, in which executeTool
 * stores the verdict in a shared Asked object. Only when the model does not support tools is the
 * same text sent once more as a plain completion. Both ways end in parseQuestionReply, and count
 * notes who replied and how long it took.
 */
import type { ToolCall, ToolCallResult, ToolSpec } from '../../../models/calls/records';
import { toolParameters } from '../../../models/calls/toolParameters';
import type { ReviewerReply } from '../../../terminals/autopilot/autopilotServices';
import { AUTOPILOT_SHARED_CONTEXT_TOOLS, executeSharedContextTool } from '../../asking/coordinationTools';
import { buildTriggerContextText, formatAgentsStatusForPrompt } from '../../context/promptBlocks';
import { asksPeer, FINISHED, unknownTool } from '../../operating/executeTerminalTool';
import { abort, refusal } from '../../operating/toolState';
import { turnPromptForLevel, turnToolPromptForLevel } from '../../prompts/turnPrompts';
import { parseQuestionReply, type QuestionVerdict } from '../../prompts/verdicts';
import { buildExcerpt, QUESTION_MAX_CHARS, QUESTION_MAX_ROWS } from '../../screen/excerpts';
import { recordGoalReviewerMetric } from '../../state/registry';
import { joinLines, promptHead, steeringRev } from '../../typing/hold';
import { reviewerOf } from '../review';
import { isCurrent, type TurnReview } from './turnReview';

const TIMEOUT_MS = 45_000;
const BEGINNING_LETTERS = 20;

/**
 * The shared context tools let the model act on the project during the loop, while
 * finish_turn_decision ends it. Its action values must agree with what parseQuestionReply accepts
 * and with the refusal text in executeTool.
 */
const AUTOPILOT_COORDINATOR_TOOLS: readonly ToolSpec[] = [
  ...AUTOPILOT_SHARED_CONTEXT_TOOLS,
  {
    name: 'finish_turn_decision',
    description: 'Conclude this end-of-turn / Goal review with the final coordination decision.',
    parameters: toolParameters(
      {
        action: {
          type: 'string',
          enum: ['answer', 'ask_user', 'wait', 'none'],
          description:
            'Use "answer" to send one concrete non-overlapping next step, "wait" while waiting on peer work or a pending clarification, "ask_user" only when a human decision is required, or "none" when complete/cancelled/no step needed.',
        },
        question: {
          type: 'string',
          description: 'Short summary of the agent question or decision point (at most 30 words).',
        },
        answer: {
          type: 'string',
          description: 'One-line instruction/reply to send (required when action is "answer").',
        },
        work_summary: {
          type: 'string',
          description:
            'Optional concise factual summary of what this agent is currently doing or just finished.',
        },
        reason: { type: 'string', description: 'Concise rationale (at most 25 words).' },
      },
      ['action', 'reason'],
    ),
  },
];

/** With neither, the model has answered something that is no verdict. */
interface Asked {
  verdict?: QuestionVerdict;
  error?: string;
}

/** With tools; a model that takes none is asked plainly. */
export async function askForVerdict(review: TurnReview): Promise<Asked> {
  const { services } = review.autopilot;
  const isIdleReview = review.trigger === 'periodic_check';
  const { tier } = services.getConfig();
  // Shared by both attempts, so the plain one gets the same text, time limit and abort signal;
  // only prompt, token limit and tools differ.
  const request = {
    tier,
    userText: userTextOf(review),
    wantsJson: true,
    timeoutMs: TIMEOUT_MS,
    whenSlow: 'wait',
    signal: review.s.lost,
  } as const;
  // Filled by executeTool while the loop runs, which is why it is created beforehand and passed
  // into the callback.
  const asked: Asked = {};
  const loop = await services.runToolLoop({
    ...request,
    systemPrompt: turnToolPromptForLevel(review.level, true, isIdleReview),
    tools: AUTOPILOT_COORDINATOR_TOOLS,
    maxSteps: 6,
    maxTokens: 550,
    executeTool: (call) => executeTool(review, asked, call),
  });
  count(review, loop);
  // A verdict given through the tool wins over the loop's own outcome, even if the loop then ended
  // with an error. Otherwise a successful loop has its closing text parsed, and any failure other
  // than missing tool support is returned without a second attempt.
  if (asked.verdict) return asked;
  if (loop.ok) return { verdict: parseQuestionReply(loop.text ?? '') };
  if (!loop.toolsUnsupported) return { error: loop.error || 'tool loop failed' };
  const reply = await services.complete({
    ...request,
    systemPrompt: turnPromptForLevel(review.level, true, isIdleReview),
    maxTokens: 400,
  });
  count(review, reply);
  return reply.ok && reply.text
    ? { verdict: parseQuestionReply(reply.text) }
    : { error: reply.error || 'empty reply' };
}

function userTextOf(review: TurnReview): string {
  const { autopilot, session, s, trigger, peerAnswers } = review;
  return joinLines(
    ...promptHead(review),
    buildTriggerContextText(autopilot, session, s, trigger, peerAnswers),
    formatAgentsStatusForPrompt(autopilot, review.projectKey, session.id),
    review.goalContext,
    ...longReply(review),
    'End of the terminal after the agent finished its turn:',
    '<<<',
    buildExcerpt(review.rows, QUESTION_MAX_ROWS, QUESTION_MAX_CHARS),
    '>>>',
  );
}

/** The tools draw on a screen of their own, which shows only the end of a long reply. */
function longReply({ session, rows }: TurnReview): string[] {
  // An absent or empty reply adds no block: its letters are an empty string, which every text
  // includes, so it counts as in sight.
  const reply = session.toldReply() ?? '';
  // Compares letters and digits alone, so wrapping and markup do not matter. "## Done: fixed 3
  // tests in parser" is looked up as "Donefixed3testsinpar", and is found even where the screen
  // breaks the line after "tests". If the beginning is visible, the reply is not sent a second
  // time.
  const isInSight = lettersOf(rows.join('')).includes(lettersOf(reply).slice(0, BEGINNING_LETTERS));
  // Marked, no row of it can end its place and pass for what Pelm says there.
  const marked = reply.slice(0, QUESTION_MAX_CHARS).replace(/^/gm, '| ');
  return isInSight ? [] : ['Its whole last reply:', '<<<', marked, '>>>'];
}

/** The tools wrap a text, and draw what marks its headings and lists. */
const lettersOf = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '');

/**
 * The state is checked again before each tool call, because session or goal can change while the
 * model is thinking, and a stale review must not act on them.
 */
async function executeTool(review: TurnReview, asked: Asked, call: ToolCall): Promise<ToolCallResult> {
  if (!isCurrent(review)) return abort('Aborted: session or goal state changed.');
  if (call.name === 'finish_turn_decision') {
    // The arguments are turned back into JSON so that the parser for plain replies validates them
    // too. If it finds no verdict, the model gets a refusal naming the expected fields instead of
    // FINISHED.
    asked.verdict = parseQuestionReply(JSON.stringify(call.arguments));
    if (asked.verdict) return FINISHED;
    return refusal(
      'Invalid finish_turn_decision arguments. Expected action in ["answer","ask_user","wait","none"] (plus answer when action="answer") and reason.',
    );
  }
  // Applies to calls that ask a peer: such a question rests on the steering state the model was
  // shown, so a revision moved by someone else aborts it. Other tools run regardless.
  if (asksPeer(call) && steeringRev(review) !== review.expectedSteeringRev) {
    return abort('Aborted: peer context changed while deciding; stale review discarded.');
  }
  const result = await executeSharedContextTool(review.autopilot, review.session, review.projectKey, call);
  // Changes made by this review's own tools are added to the expectation, or they would look like
  // foreign ones. With 7 expected and a tool that raises the revision by 1, both sides stand at 8
  // and a later peer question still passes. No result means no tool took the call, and adds 0.
  review.expectedSteeringRev += result?.steeringRevDelta ?? 0;
  return result ?? unknownTool(call);
}

/**
 * Runs once per attempt. After a fallback, review.by names the replier of the plain completion,
 * while the latency of both attempts has been recorded. askPeer later copies review.by into its
 * goal command.
 */
function count(review: TurnReview, reply: ReviewerReply): void {
  review.by = reviewerOf(reply);
  recordGoalReviewerMetric(review.run, reply.latencyMs);
}
