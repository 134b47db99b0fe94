/*
 * Puts a question or a tool loop to the model of a tier and turns the outcome into a result with
 * ok, text or error. Both kinds take the same path: #inTime sets the time limit and hands the
 * request to the patience, which runs the actual work; #withModel then checks, connects, calls and
 * catches. Errors are thrown freely inside and become text in one place.
 */
import { isValidModelId } from '../../../shared/agents/modelTiers';
import { errorText } from '../../../shared/errorText';
import { INVALID_MODEL_ID, type Tiers } from '../tiers';
import { failureOf, textOfAnswer, userMessage } from './messages';
import type { ModelRoutes, ModelTarget, Obstacle } from './modelRoutes';
import type { Patience } from './patience';
import {
  ABORTED,
  type CompleteTextRequest,
  type CompleteTextResult,
  type ModelCall,
  type ToolLoopRequest,
  type ToolLoopResult,
} from './records';
import { unlessAborted, withSignal } from './signals';
import { converse, ToolsUnsupported } from './toolLoop';

/**
 * As a Record over Obstacle, it fails to compile when a new obstacle has no message.
 */
const OBSTACLES: Record<Obstacle, (provider: string) => string> = {
  signIn: () => 'Not signed in to OpenAI Codex subscription.',
  baseUrl: () => 'OpenAI-compatible Base URL is not configured.',
  key: (provider) => `No API key is configured for ${provider}.`,
};

/** Questions to the model of a tier. None of them throws: whatever goes wrong is an answer. */
export class ModelCalls {
  constructor(
    private readonly tiers: Pick<Tiers, 'targetOfTier'>,
    private readonly routes: Pick<ModelRoutes, 'obstacleTo' | 'connectForAnswers'>,
    private readonly patience: Patience,
  ) {}

  completeText(request: CompleteTextRequest): Promise<CompleteTextResult> {
    return this.#inTime(request, 20_000, (it) => this.#completeText(it));
  }

  runToolLoop(request: ToolLoopRequest): Promise<ToolLoopResult> {
    return this.#inTime(request, 45_000, (it) => this.#runToolLoop(it));
  }

  #inTime<Request extends CompleteTextRequest, Result extends CompleteTextResult>(
    request: Request,
    usualMs: number,
    ask: (request: Request) => Promise<Result>,
  ): Promise<Result> {
    // An empty tier means medium too. #withModel looks the target up again whenever the work runs.
    const target = this.tiers.targetOfTier(request.tier || 'medium');
    return this.patience.ask(target, { ...request, timeoutMs: request.timeoutMs ?? usualMs }, ask);
  }

  #completeText(request: CompleteTextRequest): Promise<CompleteTextResult> {
    const { systemPrompt, userText, wantsJson, maxTokens = 256 } = request;
    return this.#withModel(request, async (call, signal) => {
      const asked = call(
        { systemPrompt, messages: [userMessage(userText)] },
        { signal, maxTokens, wantsJson },
      );
      const answer = await unlessAborted(asked, request.signal);
      // A failed call can arrive as an ordinary answer with a stopReason, so without this check it
      // would pass for a success with little or no text.
      const failure = failureOf(answer);
      if (failure) throw new Error(failure);
      return { text: textOfAnswer(answer) };
    });
  }

  async #runToolLoop(request: ToolLoopRequest): Promise<ToolLoopResult> {
    const { history = [], userText } = request;
    // A new array, so the caller's history is not changed. The loop adds to it as it goes, and it
    // is returned after a failure as well, with whatever was done until then.
    const messages = [...history, userMessage(userText)];
    // Kept outside because #withModel reduces the error to its text, and its class would be lost.
    let toolsUnsupported = false;
    const result = await this.#withModel(request, (call, signal) =>
      converse(call, request, messages, signal).catch((error) => {
        toolsUnsupported = error instanceof ToolsUnsupported;
        throw error;
      }),
    );
    return result.ok ? { ...result, messages } : { ...result, messages, toolsUnsupported };
  }

  async #withModel(
    request: CompleteTextRequest,
    work: (call: ModelCall, signal: AbortSignal) => Promise<{ text: string }>,
  ): Promise<CompleteTextResult> {
    const startedAt = Date.now();
    const target = this.tiers.targetOfTier(request.tier || 'medium');
    const { provider, model } = target;
    // A function, so that the latency is taken at the end and not here.
    const facts = () => ({ provider, model, latencyMs: Date.now() - startedAt });
    try {
      if (request.expectedModelKey && request.expectedModelKey !== `${provider}/${model}`) {
        throw new Error('The application model changed.');
      }
      request.signal?.throwIfAborted();
      const outcome = await withSignal(request, async (signal) =>
        work(await unlessAborted(this.#connect(target), signal), signal),
      );
      // An outcome that arrives after the caller's stop is dropped.
      request.signal?.throwIfAborted();
      return { ok: true, ...facts(), ...outcome };
    } catch (error) {
      // The caller's stop outranks whatever error it caused; a time-out leaves request.signal
      // alone and keeps its own text.
      return { ok: false, ...facts(), error: request.signal?.aborted ? ABORTED : errorText(error) };
    }
  }

  async #connect(target: ModelTarget): Promise<ModelCall> {
    // Comes before the catalog, so a missing key is reported even for an unknown model.
    const obstacle = this.routes.obstacleTo(target);
    if (obstacle) throw new Error(OBSTACLES[obstacle](target.provider));
    if (!isValidModelId(target.model)) throw new Error(INVALID_MODEL_ID);
    const call = await this.routes.connectForAnswers(target);
    if (!call) throw new Error(`Model "${target.model}" is not in the ${target.provider} catalog.`);
    return call;
  }
}
