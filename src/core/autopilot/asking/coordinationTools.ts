/*
 * Defines the tools with which a reviewer looks at the other agents of its project or asks one of
 * them something, and carries out their calls. The specs tell the model what it may send;
 * executeSharedContextTool reads the arguments leniently, hands the work to the context views,
 * askAgent or the local Git reader, and turns the outcome into text. A bad call comes back as a
 * result with isError, so the model can read what was wrong. Only asking can move the steering
 * revision, and its result says by how much.
 */
import { readLocalProjectGitStatus } from '../../git/local/localGit';
import { str } from '../../models/answers/text';
import type { ToolCall, ToolCallResult, ToolSpec } from '../../models/calls/records';
import { toolParameters } from '../../models/calls/toolParameters';
import { syncSession } from '../context/sharedContext';
import { getAgentsStatus, INSPECTED_ROWS, inspectAgent } from '../context/views';
import type { Autopilot, Terminal } from '../state/autopilot';
import { askAgent } from './askAgent';

const AGENT_OUTPUT_CHARS = 6000;
const PROJECT_OUTPUT_CHARS = 5000;

/** How a reviewer learns what the other agents of the project do. */
export const AUTOPILOT_SHARED_CONTEXT_TOOLS: readonly ToolSpec[] = [
  {
    name: 'agents_status',
    description:
      'Return a compact view of relevant coding agents in the same project (id, generation, agentType, cwd/worktree, execution status, current work summary with source/freshness, latest instruction, pending clarification, and latest result).',
    parameters: toolParameters({
      include_exited: {
        type: 'boolean',
        description: 'Whether to include recently exited agents in this project (default false).',
      },
    }),
  },
  {
    name: 'inspect_agent',
    description:
      'Inspect targeted details of one coding agent in the same project: recent instructions, recent results, pending clarification status, and recent terminal output rows.',
    parameters: toolParameters(
      {
        agent_id: { type: 'string', description: 'Session ID of the same-project coding agent to inspect.' },
        max_rows: {
          type: 'integer',
          minimum: INSPECTED_ROWS.least,
          maximum: INSPECTED_ROWS.most,
          description: 'Maximum recent terminal rows to read (default 50).',
        },
      },
      ['agent_id'],
    ),
  },
  {
    name: 'ask_agent',
    description:
      'Send a focused information-only clarification question to another coding agent in the same project (or queue it safely if busy/drafting) before assigning potentially overlapping work.',
    parameters: toolParameters(
      {
        agent_id: {
          type: 'string',
          description: 'Session ID of the target coding agent in the same project.',
        },
        question: {
          type: 'string',
          description:
            'Focused factual question (e.g. "Are you already implementing login tests? What remains in your current work?"). Framed as information-only.',
        },
        reason: { type: 'string', description: 'Short explanation of what uncertainty this clarifies.' },
      },
      ['agent_id', 'question'],
    ),
  },
  {
    name: 'project_status',
    description:
      'Inspect local Git branch, worktrees, uncommitted changes, and recent local commits for this project (never accesses GitHub or network; Git state does not establish task ownership or Goal completion).',
    parameters: toolParameters({}),
  },
];

export interface CoordinationResult extends ToolCallResult {
  /** How far the call itself has moved the run's steering revision: that does not make the review stale. */
  steeringRevDelta?: number;
}

/** Answers nothing for a tool that is none of these. */
export async function executeSharedContextTool(
  autopilot: Autopilot,
  session: Terminal,
  projectKey: string,
  { name, arguments: given = {} }: Pick<ToolCall, 'name'> & Partial<ToolCall>,
): Promise<CoordinationResult | undefined> {
  // Both spellings are read, since a model does not always keep to the spec. An empty id is
  // refused below for inspect_agent and passed on to askAgent for ask_agent.
  const targetId = str(given.agent_id, 200) || str(given.agentId, 200);
  // Accepts inspect-agent for inspect_agent. Only the first hyphen is replaced, which is enough
  // because each of these names has a single underscore.
  switch (name.replace('-', '_')) {
    case 'agents_status': {
      // Comes before the view is built, so that the view already includes the caller's own synced
      // state.
      syncSession(autopilot, session);
      // Only the boolean true counts; the string "true" leaves exited agents out.
      const agents = getAgentsStatus(autopilot, projectKey, { includeExited: given.include_exited === true });
      return { content: jsonOf({ projectKey, agents }, AGENT_OUTPUT_CHARS) };
    }
    case 'inspect_agent': {
      if (!targetId) return { content: 'inspect_agent requires agent_id.', isError: true };
      // A missing or null max_rows becomes NaN and is passed on as undefined, which leaves the
      // number to inspectAgent. The string "30" is taken as 30, and "many" is treated like a
      // missing value.
      const rows = Number(given.max_rows ?? Number.NaN);
      const inspection = inspectAgent(
        autopilot,
        targetId,
        projectKey,
        Number.isFinite(rows) ? rows : undefined,
      );
      return { content: jsonOf(inspection, AGENT_OUTPUT_CHARS), isError: !inspection.ok };
    }
    case 'ask_agent': {
      // A function, because the run and its revision must be looked up again after the question:
      // delivery may have moved the revision in between.
      const revision = () => autopilot.getGoalSteeringRev(autopilot.runs.getActiveGoalForSession(session.id));
      const before = revision();
      const result = askAgent(
        autopilot,
        session.id,
        targetId,
        str(given.question, 500),
        str(given.reason, 200),
      );
      // With revision 4 before and 5 after, the delta is 1, and the caller can discount that step
      // when it checks whether its review is stale. A refused or repeated question reports 0, so
      // that a change made by others is not taken for its own.
      const steeringRevDelta = result.ok && !result.deduplicated ? revision() - before : 0;
      // Not shortened, unlike the other tools' output, so the status and any error reach the model
      // whole.
      return { content: JSON.stringify(result), isError: !result.ok, steeringRevDelta };
    }
    case 'project_status':
      return { content: jsonOf(await readLocalProjectGitStatus(session.cwd), PROJECT_OUTPUT_CHARS) };
    default:
      // Lets the caller tell a foreign tool name from a call that has failed, and try its other
      // tools.
      return undefined;
  }
}

/**
 * Counts characters and may cut inside a value, so the result is for a model to read and not for
 * parsing. For example, { a: 1 } takes 12 characters when indented; with maxChars 10 the last line
 * break and the closing brace are gone.
 */
export function jsonOf(value: object, maxChars: number): string {
  return JSON.stringify(value, null, 2).slice(0, maxChars);
}
