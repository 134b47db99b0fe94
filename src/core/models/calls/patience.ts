import type { ModelTarget } from './modelRoutes';
import type { ToolLoopRequest } from './records';

/** A local model may take a minute and more for each answer. */
const SLOW_ANSWER_MS = 180_000;
/** One that was only out of reach for a while must not keep everybody waiting for good. */
const REMEMBERED_MS = 3_600_000;
/** Who has needed all but this of its time was slow, too; and a timer may fire a little early. */
const NARROWLY = 0.95;

type Limits = Pick<ToolLoopRequest, 'stepTimeoutMs' | 'maxSteps' | 'whenSlow' | 'signal'> & {
  timeoutMs: number;
};

/** Remembers which models have let a question run out of time, and gives them more for the next. */
export class Patience {
  /** By model, when it was last found slow, and whether it has answered then. */
  readonly #slow = new Map<string, { at: number; hasAnswered: boolean }>();

  async ask<Request extends Limits, Answer extends { ok: boolean; latencyMs?: number }>(
    target: ModelTarget,
    request: Request,
    ask: (request: Request) => Promise<Answer>,
  ): Promise<Answer> {
    const { timeoutMs, maxSteps = 1, whenSlow, signal } = request;
    const model = JSON.stringify([target.provider, target.model, target.baseUrl]);
    const slow = this.#slow.get(model);
    const isSlow = slow !== undefined && Date.now() - slow.at < REMEMBERED_MS;
    const hasMoreTime = isSlow && whenSlow && (whenSlow !== 'waitIfAnswering' || slow.hasAnswered);
    const longer = { timeoutMs: maxSteps * SLOW_ANSWER_MS, stepTimeoutMs: SLOW_ANSWER_MS };
    const answer = await ask(hasMoreTime ? { ...request, ...longer } : request);
    if ((answer.latencyMs ?? 0) < timeoutMs * NARROWLY || signal?.aborted) return answer;
    this.#slow.set(model, { at: Date.now(), hasAnswered: answer.ok });
    const isAskedAgain = whenSlow === 'askAgain' && !isSlow && !answer.ok;
    return isAskedAgain ? this.ask(target, request, ask) : answer;
  }
}
