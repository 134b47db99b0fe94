/*
 * Runs a tool loop in which a model inspects a worktree and then submits a plan. Tool calls are
 * looked up by name, run against the worktree root and noted for the plan's card. The submission
 * is caught in a local variable rather than read from the loop's result, and a JSON answer in
 * plain text serves when there was none. The plan is returned as received; its content is not
 * checked here.
 */
import { trimmed } from '../../shared/jsonValues';
import { readJsonAnswer } from '../models/answers/jsonAnswer';
import { truncateText } from '../models/answers/text';
import type { ToolCall, ToolCallResult } from '../models/calls/records';
import type { AutopilotServices } from '../terminals/autopilot/autopilotServices';
import type { Prompts } from './prompts';
import { executePlannerGitInspect } from './tools/gitInspect';
import { executePlannerSearchFiles } from './tools/searchFiles';
import { PLANNER_TOOLS } from './tools/toolTable';
import { executePlannerListDir, executePlannerReadFile, refusal } from './tools/worktreeFiles';

export const MAX_INSPECTED_TOOLS = 8;

export type PlannerModels = Pick<AutopilotServices, 'complete' | 'runToolLoop' | 'getConfig'>;

export interface PlannerAnswer {
  /** The plan as the model gave it. */
  parsed: Record<string, unknown> | undefined;
  /**
   * Passed through from the tool loop, as is `error`, whether or not a plan was found.
   */
  reviewer: string;
  error: string | undefined;
  inspectedTools: string[];
}

interface Inspection {
  /** What the plan's card shows of the call. */
  subject(args: ToolCall['arguments']): string;
  run(root: string, args: ToolCall['arguments']): Promise<ToolCallResult>;
}

/**
 * A map rather than a plain object, because the name comes from the model: "constructor" finds
 * nothing here, where an object would return an inherited member.
 */
const INSPECTIONS = new Map<string, Inspection>(
  Object.entries<Inspection>({
    list_dir: {
      // An empty path is shown as "." on the card, while the tool itself receives the empty
      // string.
      subject: ({ path }) => trimmed(path) || '.',
      run: (root, { path }) => executePlannerListDir(root, trimmed(path)),
    },
    read_file: {
      subject: ({ path }) => trimmed(path),
      run: (root, { path }) => executePlannerReadFile(root, trimmed(path)),
    },
    search_files: { subject: ({ query }) => trimmed(query), run: executePlannerSearchFiles },
    git_inspect: { subject: ({ operation }) => trimmed(operation), run: executePlannerGitInspect },
  }),
);

/** Lets the model look around in the worktree until it hands in a plan. */
export async function invokePlannerModel(
  models: PlannerModels,
  worktreeRoot: string,
  prompts: Prompts,
  signal?: AbortSignal,
): Promise<PlannerAnswer> {
  const inspected: string[] = [];
  let submitted: PlannerAnswer['parsed'];

  async function executeTool({ name, arguments: args }: ToolCall): Promise<ToolCallResult> {
    // Checked before each call, so a cancelled planning starts no further inspection; `done` tells
    // the loop to end.
    if (signal?.aborted) return { ...refusal('Cancelled.'), done: true };
    if (name === 'submit_plan') {
      // Should the model submit more than once, the last submission counts.
      submitted = args;
      return { content: 'Plan submitted.', done: true };
    }
    const inspection = INSPECTIONS.get(name);
    // Without `done`, so the model learns of its mistake and can go on with a known tool.
    if (!inspection) return refusal(`Unknown tool: ${name}`);
    const subject = inspection.subject(args);
    // Noted before the tool runs, so a failed inspection is listed too. A call without a subject
    // is not.
    if (subject) inspected.push(`${name}: ${truncateText(subject, 80)}`);
    return inspection.run(worktreeRoot, args);
  }

  const { ok, text, reviewer, error } = await models.runToolLoop({
    tier: models.getConfig().tier,
    ...prompts,
    tools: PLANNER_TOOLS,
    executeTool,
    maxSteps: 6,
    maxTokens: 1100,
    timeoutMs: 45_000,
    whenSlow: 'askAgain',
    signal,
  });
  // A submitted plan counts even if the loop then reports a failure; plain text is read only after
  // a success.
  const parsed = submitted ?? (ok && text ? readJsonAnswer(text) : undefined);
  // Duplicates go before the cut: ten calls with three repeats leave seven entries, all of which
  // fit.
  return { parsed, reviewer, error, inspectedTools: [...new Set(inspected)].slice(0, MAX_INSPECTED_TOOLS) };
}
