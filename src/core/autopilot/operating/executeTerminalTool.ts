/*
 * Carries out one tool call of the model on a held terminal and returns a result for it to read.
 * Each call first flushes the session and makes sure that the hold still stands. Names without a
 * case of their own go on to the coordination between agents. The tool state is shared by the
 * calls, and the finishing call falls back on it.
 */
import { str } from '../../models/answers/text';
import type { ToolCall, ToolCallResult } from '../../models/calls/records';
import { executeSharedContextTool } from '../asking/coordinationTools';
import { PERMISSION_MAX_ROWS } from '../screen/excerpts';
import { sessionProjectKey } from '../state/autopilot';
import { type Hold, stillHolds } from '../typing/hold';
import { respondPermission, sendKeys } from './keys';
import {
  abort,
  DECIDED_ELSEWHERE,
  discard,
  hasPeerMoved,
  isDecidedElsewhere,
  observe,
  PEER_MOVED,
  refusal,
  type TerminalToolState,
  TOOL_OBSERVE_MS,
} from './toolState';
import { KEYS_WAIT_MS, OBSERVE_WAIT_MS, OUTCOMES, READ_ROWS } from './toolTable';
import { typeTextTool } from './typeText';

const DEFAULT_OBSERVE_MS = 400;
const WRITING_TOOLS = ['respond_permission', 'send_keys', 'type_text'];

export const FINISHED: ToolCallResult = { content: '{"done":true}', done: true };

/** Trusts nothing that the model sends. A refusal is a result for the model to read. */
export async function executeTerminalTool(
  hold: Hold,
  state: TerminalToolState,
  call: ToolCall,
): Promise<ToolCallResult> {
  await hold.session.flush();
  if (!stillHolds(hold))
    return abort('Aborted: user took control, the agent exited, or Autopilot autonomy level changed.');
  // Reading and waiting stay possible after a decision elsewhere, because they put nothing into
  // the terminal.
  if (WRITING_TOOLS.includes(call.name) && isDecidedElsewhere(hold)) return discard(state, DECIDED_ELSEWHERE);
  const given = call.arguments;
  switch (call.name) {
    case 'read_terminal':
      return observe(hold, state, { rows: within(given.max_rows, READ_ROWS) ?? PERMISSION_MAX_ROWS });
    case 'wait_and_observe':
      return observe(hold, state, { afterMs: within(given.ms, OBSERVE_WAIT_MS) ?? DEFAULT_OBSERVE_MS });
    case 'respond_permission':
      // No result means that the key has gone out, and only then is the screen worth observing. A
      // refusal goes back at once.
      return respondPermission(hold, state, given) ?? observe(hold, state, { afterMs: TOOL_OBSERVE_MS });
    case 'send_keys': {
      const afterMs = within(given.wait_ms, KEYS_WAIT_MS) ?? TOOL_OBSERVE_MS;
      return (await sendKeys(hold, state, given.keys)) ?? observe(hold, state, { afterMs });
    }
    case 'type_text':
      return typeTextTool(hold, state, given);
    case 'finish_decision':
      // An unknown outcome is replaced by what really happened: answered if input was sent,
      // otherwise reviewed. Empty texts are left out, except for the reason, which gets a default.
      state.finishDecision = {
        outcome:
          OUTCOMES.find((known) => known === given.outcome) ?? (state.sentInput ? 'answered' : 'reviewed'),
        request: str(given.request, 300) || undefined,
        answer: str(given.answer, 500) || undefined,
        reason: str(given.reason, 200) || 'Completed terminal review',
      };
      return FINISHED;
    default:
      return coordinate(hold, state, call);
  }
}

export function asksPeer({ name }: ToolCall): boolean {
  return name === 'ask_agent' || name === 'ask-agent';
}

export function unknownTool({ name }: ToolCall): ToolCallResult {
  return refusal(`Unknown tool "${name}".`);
}

async function coordinate(hold: Hold, state: TerminalToolState, call: ToolCall): Promise<ToolCallResult> {
  const { autopilot, session } = hold;
  const { steering } = state;
  if (asksPeer(call) && hasPeerMoved(hold, state)) return discard(state, PEER_MOVED);
  const result = await executeSharedContextTool(
    autopilot,
    session,
    steering?.projectKey ?? sessionProjectKey(session),
    call,
  );
  if (!result) return unknownTool(call);
  // The call may have raised the steering revision itself. The expected one moves along, or this
  // change would look like somebody else's.
  if (steering) steering.expectedSteeringRev += result.steeringRevDelta ?? 0;
  if (asksPeer(call) && !result.isError) state.askedPeer = true;
  return result;
}

/**
 * Null would become 0 as a number, so it is turned into NaN first and the caller's default
 * applies, as it does for other unusable values. With limits of 10 and 200, "50.9" gives 50 and
 * 500 gives 200.
 */
function within(given: unknown, { minimum, maximum }: typeof READ_ROWS): number | undefined {
  const value = Number(given ?? Number.NaN);
  return Number.isFinite(value) ? Math.min(maximum, Math.max(minimum, Math.floor(value))) : undefined;
}
