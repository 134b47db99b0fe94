/*
 * Answers a question about a goal run by letting the model call tools, and keeps the conversation
 * in the run itself. `send` stores the question, asks the model, and then either adds the reply or
 * takes the question out again. While the model is asked, `inFlight` holds an AbortController for
 * the run: it makes `send` refuse a second question, and lets `stop` and `clear` end the first. A
 * model that cannot use tools gets the state as text in a second call. Changes to the chat go
 * through `editChat`, which limits its length and announces the change.
 */
import { randomUUID } from 'node:crypto';
import type { GoalChatSendResult } from '../../../shared/autopilot/answers';
import {
  type GoalChatMessage,
  type GoalChatSendRequest,
  MAX_GOAL_CHAT_CHARS,
  MAX_GOAL_CHAT_MESSAGES,
} from '../../../shared/autopilot/chat';
import type { AutopilotEntry, GoalRun } from '../../../shared/autopilot/goalRuns';
import { say } from '../../../shared/language';
import { str } from '../../models/answers/text';
import { assistantMessage, userMessage } from '../../models/calls/messages';
import { ABORTED, type ToolLoopResult } from '../../models/calls/records';
import type { ProviderManager } from '../../models/providerManager';
import type { Autopilot } from '../state/autopilot';
import { buildGoalChatSystemPrompt, snapshotQuestion, snapshotSystemPrompt } from './chatPrompts';
import { ChatTools } from './chatTools';
import { buildGoalStatePayload } from './digest';
import { GOAL_CHAT_READ_TOOLS, GOAL_CHAT_WRITE_PROPOSAL_TOOLS } from './toolTables';

/**
 * Counts questions and replies alike: 16 messages are eight exchanges. It limits what the model is
 * given, not what the chat keeps.
 */
const HISTORY_MESSAGES = 16;
const MAX_STEPS = 8;
const LIMITS = { maxTokens: 1100, timeoutMs: 60_000, whenSlow: 'wait' } as const;

export interface GoalChatParts {
  /** It knows all terminals as they are now. */
  getAutopilot(): Autopilot;
  /** The newest 80 of the report, newest first. */
  getRecentLogEntries(): AutopilotEntry[];
  models: Pick<ProviderManager, 'runToolLoop' | 'completeText'>;
}

/** Answers the user's questions about a goal run, one at a time for each run. */
export class AutopilotGoalChatService {
  /**
   * By goal run ID. An entry lives from just before the model is asked until that has ended, well
   * or badly.
   */
  private readonly inFlight = new Map<string, AbortController>();

  constructor(private readonly parts: GoalChatParts) {}

  /** The question shows in the chat at once, and goes again when it gets no answer. */
  async send(request: GoalChatSendRequest): Promise<GoalChatSendResult> {
    // The ID has no length limit, unlike the text: a shortened ID would find no run.
    const goalRunId = str(request.goalRunId, Number.POSITIVE_INFINITY);
    const text = str(request.text, MAX_GOAL_CHAT_CHARS);
    if (!goalRunId) return { ok: false, error: 'Goal Run ID is required.' };
    if (!text) return { ok: false, error: say('Enter a message first.') };
    const autopilot = this.parts.getAutopilot();
    const run = autopilot.runs.find(goalRunId);
    if (!run) return { ok: false, error: say('Autopilot Goal Run not found.') };
    // There is no await between this check and the `set` below, so two calls cannot both get past
    // it.
    if (this.inFlight.has(goalRunId)) {
      return { ok: false, error: say('A Goal Chat request is already in progress for this Goal.') };
    }

    // Taken before the question is added; otherwise the model would get the question twice, in the
    // history and as the user's text.
    const earlier = (run.chatMessages ?? []).slice(-HISTORY_MESSAGES);
    const question = newMessage({ role: 'user', text });
    editChat(autopilot, run, (messages) => [...messages, question]);
    const stop = new AbortController();
    this.inFlight.set(goalRunId, stop);
    // The `finally` removes the entry after a failure too. If it stayed, the run would refuse
    // every later question.
    const { answer, tools } = await this.ask(
      autopilot,
      run,
      { ...request, text },
      earlier,
      stop.signal,
    ).finally(() => this.inFlight.delete(goalRunId));

    // The signal is checked as well as the error, because an answer may still arrive after the
    // stop. It is dropped then.
    const stopped = stop.signal.aborted || answer.error === ABORTED;
    if (stopped || !answer.ok) {
      // Found by its ID, not its place, since the chat may have been cleared or shortened during
      // the wait.
      editChat(autopilot, run, (messages) => messages.filter(({ id }) => id !== question.id));
      if (stopped) return { ok: false, stopped, error: ABORTED };
      return { ok: false, error: answer.error || say('Goal Chat request failed.') };
    }
    const message = replyOf(answer, tools);
    // The chat gets its own copy, so a later change to a card in the chat does not reach the
    // message returned to the caller.
    editChat(autopilot, run, (messages) => [...messages, structuredClone(message)]);
    const facts = `steps=${answer.steps ?? 0} proposals=${tools.proposals.length} latency=${answer.latencyMs}ms`;
    console.log(`[AutopilotGoalChat] goal=${run.tag} reviewer=${message.reviewer} ${facts}`);
    return { ok: true, message, goalRun: autopilot.runs.getGoalRunById(goalRunId) };
  }

  stop(goalRunId: string): void {
    // It only gives the signal. The waiting `send` takes the question out and frees the run;
    // without a question under way nothing happens.
    this.inFlight.get(goalRunId)?.abort();
  }

  /** False when there is no such run. */
  clear(goalRunId: string): boolean {
    // Without this, an answer still under way would be added to the emptied chat.
    this.stop(goalRunId);
    const autopilot = this.parts.getAutopilot();
    const run = autopilot.runs.find(goalRunId);
    if (run) editChat(autopilot, run, () => []);
    return run !== undefined;
  }

  private async ask(
    autopilot: Autopilot,
    run: GoalRun,
    { text, locale }: GoalChatSendRequest,
    earlier: GoalChatMessage[],
    signal: AbortSignal,
  ): Promise<{ answer: ToolLoopResult; tools: ChatTools }> {
    const { models, getRecentLogEntries } = this.parts;
    // A function, so that each use builds the state as it is at that moment. The second call below
    // may come some time after the first.
    const goalState = () => buildGoalStatePayload(autopilot, run, getRecentLogEntries());
    const tools = new ChatTools(autopilot, run.id, goalState, signal);
    const call = { ...LIMITS, tier: autopilot.services.getConfig().tier, signal };
    // A message whose time cannot be parsed goes without one, since NaN turns into undefined. The
    // proposal tools are offered only while the run is running.
    const answer = await models.runToolLoop({
      ...call,
      systemPrompt: buildGoalChatSystemPrompt(run, locale),
      userText: text,
      history: earlier.map(({ role, text, at }) =>
        (role === 'user' ? userMessage : assistantMessage)(text, Date.parse(at) || undefined),
      ),
      tools: [...GOAL_CHAT_READ_TOOLS, ...(run.status === 'running' ? GOAL_CHAT_WRITE_PROPOSAL_TOOLS : [])],
      executeTool: tools.executeTool,
      maxSteps: MAX_STEPS,
    });
    // Only a refusal of tools leads to the second call. Any other failure, or a stop, is handed
    // back as it is.
    if (answer.ok || !answer.toolsUnsupported || signal.aborted) return { answer, tools };

    // No history is passed here, so `snapshotQuestion` takes the earlier messages along with the
    // state and the question.
    const plain = await models.completeText({
      ...call,
      systemPrompt: snapshotSystemPrompt(run, locale),
      userText: snapshotQuestion(goalState(), earlier, text),
    });
    // An answer of nothing but blanks counts as a failure, so the question is taken out instead of
    // getting an empty reply.
    const ok = plain.ok && Boolean(plain.text?.trim());
    const error = ok ? undefined : plain.error || say('Unable to reach the configured model.');
    // The order matters: the second call's fields replace those of the refused one, and `ok` and
    // `error` as judged here replace both.
    return { answer: { ...answer, ...plain, ok, error }, tools };
  }
}

function editChat(
  autopilot: Autopilot,
  run: GoalRun,
  edit: (messages: GoalChatMessage[]) => GoalChatMessage[],
): void {
  // The history may have been cleared while the model thought.
  if (!autopilot.runs.find(run.id)) return;
  // A run without a chat starts from an empty list. Beyond the limit the oldest messages drop out.
  run.chatMessages = edit(run.chatMessages ?? []).slice(-MAX_GOAL_CHAT_MESSAGES);
  autopilot.runs.emitGoalRunsChanged(run);
}

function replyOf({ text, provider, model, latencyMs }: ToolLoopResult, { activities, proposals }: ChatTools) {
  // Used when the model ends without text, which can happen after it has only called tools.
  const withoutWords =
    proposals.length > 0 ? 'I prepared the proposed action below for your confirmation.' : '(empty reply)';
  // Spreading `false` adds nothing, so empty lists leave no key behind in the stored message.
  return newMessage({
    role: 'assistant',
    text: text?.trim() || withoutWords,
    ...(activities.length > 0 && { activities }),
    ...(proposals.length > 0 && { proposals }),
    reviewer: `${provider}/${model}`,
    latencyMs,
  });
}

function newMessage(content: Omit<GoalChatMessage, 'id' | 'at'>): GoalChatMessage {
  return { id: randomUUID(), at: new Date().toISOString(), ...content };
}
