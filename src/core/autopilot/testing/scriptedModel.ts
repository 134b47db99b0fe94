/*
 * Plays a language model whose answers a test scripts. Both entry points go through one reply
 * path, which records the request, waits, asks `answer`, and turns the result into a failure, a
 * text or a series of tool calls. Tools really run through the request's own `executeTool`, and
 * their results are kept for the test to look at.
 */
import type { CompleteTextRequest, ToolCallResult, ToolLoopRequest } from '../../models/calls/records';
import type { ReviewerReply, ToolLoopReply } from '../../terminals/autopilot/autopilotServices';

const REVIEWER = 'test/model';

export type ModelRequest = CompleteTextRequest & Partial<Pick<ToolLoopRequest, 'tools'>>;

/** A record is answered as JSON. A list is tool calls, one a step; an error is a call that fails. */
export type ModelAnswer = string | Record<string, unknown> | ScriptedCall[] | Error;
export type ScriptedCall = [name: string, given?: Record<string, unknown>];

/** Stands for the gateway. Every step of an answer takes `latencyMs` on the clock. */
export class ScriptedModel {
  readonly requests: ModelRequest[] = [];
  readonly toolResults: ToolCallResult[] = [];
  latencyMs = 1000;
  takesTools = true;
  /** Asked when the answer is due. Until a test says otherwise, the server is gone. */
  answer: (request: ModelRequest) => ModelAnswer = () => new Error('connection refused');

  complete(request: CompleteTextRequest): Promise<ReviewerReply> {
    // There are no tools to run here, so a list of calls comes out as an empty text.
    return this.reply(request, async () => ({ ok: true, text: '' }));
  }

  async runToolLoop(request: ToolLoopRequest): Promise<ToolLoopReply> {
    // Refused without a wait, and without a trace in `requests`.
    if (!this.takesTools) return { ok: false, toolsUnsupported: true, reviewer: REVIEWER, latencyMs: 0 };
    return this.reply(request, async (calls) => {
      const { signal } = new AbortController();
      for (const [step, [name, given = {}]] of calls.slice(0, request.maxSteps).entries()) {
        // The first call has had its wait in `reply`. Three calls at 1000 ms thus take 3000 ms in
        // all.
        if (step > 0) await this.think();
        const result = await request.executeTool({ id: `call-${step}`, name, arguments: given }, signal);
        this.toolResults.push(result);
        // A tool that reports `done` ends the loop; the scripted calls after it are not made.
        if (result.done) return { ok: true, text: '', steps: step + 1, finishedByTool: true };
      }
      return { ok: true, text: '', steps: calls.length };
    });
  }

  private async reply(
    request: ModelRequest,
    run: (calls: ScriptedCall[]) => Promise<Omit<ToolLoopReply, 'reviewer' | 'latencyMs'>>,
  ): Promise<ToolLoopReply> {
    // Recorded before the wait, so a test can see a request that is still in flight.
    this.requests.push(request);
    const facts = { reviewer: REVIEWER, latencyMs: this.latencyMs };
    await this.think(request.signal);
    // Asked after the wait, so a test may change `answer` while the request is under way. An
    // aborted request does not ask at all.
    const answer = request.signal?.aborted ? new Error('aborted') : this.answer(request);
    if (answer instanceof Error) return { ...facts, ok: false, error: answer.message };
    if (Array.isArray(answer)) return { ...facts, ...(await run(answer)) };
    return { ...facts, ok: true, text: typeof answer === 'string' ? answer : JSON.stringify(answer) };
  }

  /**
   * Ends at the timer or at the abort, whichever comes first; the second one changes nothing, as
   * the promise is already resolved. A signal that was aborted beforehand fires no event, so the
   * wait then takes its full time.
   */
  private think(signal?: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        signal?.removeEventListener('abort', end);
        resolve();
      };
      setTimeout(end, this.latencyMs);
      signal?.addEventListener('abort', end);
    });
  }
}
